export * from './enums.ts';
export * from './errors.ts';
export * from './options.ts';
export * from './values.ts';
