export { ContentCache } from './content-cache.ts';
export { surroundingsFor, tell } from './surroundings.ts';
