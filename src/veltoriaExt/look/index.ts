export * from './module-class.ts';
export * from './pictures.ts';
