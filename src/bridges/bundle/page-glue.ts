/** What the bundle calls on the page. A higher floor says where it is; it loads with the bundle. */
export const pageGlue = { load: async (): Promise<void> => {} };
