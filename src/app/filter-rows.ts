// This is a file of its own, so that the code for filter expressions loads only when a page script first uses one.
export { filterRows } from '../base/index.ts';
