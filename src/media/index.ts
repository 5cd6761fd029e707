export * from './charts/index.ts';
export * from './country-map/index.ts';
export * from './maps/index.ts';
export * from './pdf/index.ts';
export * from './pdf/page-pictures.ts';
export * from './spreadsheet/index.ts';
export * from './whole-figures.ts';
export * from './zoom.ts';
