export * from './mark.ts';
export * from './pictures.ts';
