/**
 * Marks a stored copy, which the server can tell again: a second item stands beside it, under this and its key, with
 * the hour of writing.
 */
export const copyMark = 'VeltoCopy:';
export const isCopyMark = (key: string): boolean => key.startsWith(copyMark);
