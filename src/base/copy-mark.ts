/**
 * Begins the keys of copy marks. Each stored copy of server data has a mark, whose key is this prefix and the copy's
 * key. It holds the time of writing in hours since 1970. When storage is full, the oldest copies are removed; values
 * without a mark are the user's work and stay.
 */
export const copyMarkPrefix = 'VeltoCopy:';
export const isCopyMark = (key: string): boolean => key.startsWith(copyMarkPrefix);
