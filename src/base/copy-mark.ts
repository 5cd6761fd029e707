/** A stored value that can be fetched again has a second item beside it: this and its key, with the hour of writing. */
export const copyMark = 'VeltoStorageCopy:';
