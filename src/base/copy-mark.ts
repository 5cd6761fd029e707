/**
 * Prefix of the keys of marks. A mark stands beside each stored copy of server data and holds the hour of writing; its
 * key is this prefix and the copy's key.
 */
export const copyMarkPrefix = 'VeltoCopy:';
export const isCopyMark = (key: string): boolean => key.startsWith(copyMarkPrefix);
