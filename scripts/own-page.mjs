/**
 * Builds a page of its own in place of the app's pages. The app's code is grouped for its own start, not for this one.
 */
export const ownPage = (page) => ({
  name: 'own-page',
  // An input in the options would only join the app's own pages.
  config({ build: { rolldownOptions } }) {
    rolldownOptions.input = page;
    rolldownOptions.output.codeSplitting = { groups: [] };
  },
});
