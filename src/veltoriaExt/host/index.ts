export { ContentCache } from './content-cache.ts';
export { surroundingsFor } from './surroundings.ts';
