/**
 * Loads the functions of the page that the bundle calls. A higher floor sets `load`, which runs when the bundle loads.
 */
export const pageGlue = { load: async (): Promise<void> => {} };
