export * from './frame/index.ts';
export * from './inputs/index.ts';
