export * from './map-face.ts';
export * from './place-field.ts';
export * from './search.ts';
