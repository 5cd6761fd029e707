/**
 * Exports nothing; the statement merely makes the file a module.
 */
export {};
