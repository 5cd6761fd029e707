import { afterEach, beforeEach, vi } from 'vitest';
import { doubleTap } from '../src/kit/double-tap.ts';

// Test files that run one after another in the same browser find what the one before has stored.
localStorage.clear();
for (const { name } of await indexedDB.databases())
  await new Promise((done) => {
    const deleting = indexedDB.deleteDatabase(name!);
    deleting.onsuccess = deleting.onerror = deleting.onblocked = done;
  });

// `waitFor` tries for 30 seconds: its own limit of one second is too short on a busy machine.
const { waitFor } = vi;
vi.waitFor = (check, options = { timeout: 30_000 }) => waitFor(check, options);

// A dialog of the browser itself stops its page and takes the clicks of all others, even after the test has ended.
window.alert = window.print = () => {};
window.confirm = () => false;
window.prompt = () => null;
// A test that expects an alert looks at this mock.
beforeEach(() => {
  vi.spyOn(window, 'alert').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

// The app ignores the second click of a double tap. The first click of a test would count as one if it came soon after
// the last click of the test before, at the same place. Clicks that scripts or keys cause have a `detail` of 0.
const { setTimeout } = window; // the browser's own, also while a test has another clock
let endOfDoubleTap: Promise<unknown> | undefined;
const onClick = ({ detail }: MouseEvent) => {
  if (detail) endOfDoubleTap = new Promise((done) => setTimeout(done, doubleTap));
};
addEventListener('click', onClick, true);
afterEach(() => endOfDoubleTap);
