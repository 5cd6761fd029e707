export * from './container.ts';
export * from './popup-container.ts';
export type * from './session.ts';
