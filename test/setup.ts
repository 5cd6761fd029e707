import { afterEach, beforeEach, vi } from 'vitest';

// A dialog of the browser itself would stop the page for ever: a test that expects one looks at the mock.
beforeEach(() => {
  vi.spyOn(window, 'alert').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});
