// Expressions load when a page script first filters with one. The start does without them.
export { filterRows } from '../base/index.ts';
