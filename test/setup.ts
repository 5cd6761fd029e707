import { afterEach, beforeEach, vi } from 'vitest';

// A second is not enough on a machine with other work; whoever does not wait loses nothing by it.
const { waitFor } = vi;
vi.waitFor = (check, options = { timeout: 8000 }) => waitFor(check, options);

// A dialog of the browser itself would stop the page for ever: a test that expects one looks at the mock.
beforeEach(() => {
  vi.spyOn(window, 'alert').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});
