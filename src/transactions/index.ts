export * from './activities.ts';
export * from './item-changes.ts';
export * from './worth.ts';
