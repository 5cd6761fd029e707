export type { VeltoEditorContainer } from './container.ts';
export * from './open.ts';
export * from './popup-container.ts';
export type * from '../transaction/index.ts';
