export * from './content-types.ts';
export * from './errors.ts';
export * from './options.ts';
export * from './picked-file.ts';
export * from './plugin.ts';
export * from './surroundings.ts';
export * from './uploader.ts';
export * from './uploads.ts';
