export type { VeltoEditorContainer } from './container.ts';
export * from './open.ts';
export * from './popup-container.ts';
export type * from '../session/index.ts';
