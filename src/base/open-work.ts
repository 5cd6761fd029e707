/**
 * Names of the unsaved work that this page of the app has open, an editor's id for instance, with the functions that
 * release it. Two pages must not have the same work open, because each would overwrite what the other has stored.
 *
 * Browser locks show the names to the other pages, and end with the page. Browsers have locks on pages with https only;
 * elsewhere the pages ask each other.
 */
const openNames = new Map<string, () => void>();
const lockOf = (name: string) => `Velto work ${name}`;

/** A question whether a page has the work open, or the answer of the page that does. */
interface PageMessage {
  name: string;
  isHeld: boolean;
}
/** Milliseconds that a page has for its answer. */
const answerTime = 400;

let pages: BroadcastChannel | undefined;

/** Connects this page with the others, and answers their questions from now on. */
function connectPages(): BroadcastChannel {
  if (pages) return pages;
  const channel = (pages = new BroadcastChannel('velto-work'));
  channel.addEventListener('message', ({ data: { name, isHeld } }: MessageEvent<PageMessage>) => {
    if (!isHeld && openNames.has(name)) channel.postMessage({ name, isHeld: true });
  });
  return channel;
}

function askPages(name: string): Promise<boolean> {
  const channel = connectPages();
  return new Promise((resolve) => {
    const read = ({ data }: MessageEvent<PageMessage>) => data.name === name && data.isHeld && end(true);
    const timer = setTimeout(() => end(false), answerTime);
    const end = (isHeld: boolean) => {
      clearTimeout(timer);
      channel.removeEventListener('message', read);
      resolve(isHeld);
    };
    channel.addEventListener('message', read);
    channel.postMessage({ name, isHeld: false });
  });
}

export function markWorkOpen(name: string): void {
  if (openNames.has(name)) return;
  openNames.set(name, () => {});
  if (!navigator.locks) return void connectPages();
  void navigator.locks.request(
    lockOf(name),
    // The lock is released when this promise resolves: at once if the work was closed before the lock came.
    () => new Promise<void>((end) => (openNames.has(name) ? void openNames.set(name, end) : end())),
  );
}

export function markWorkClosed(name: string): void {
  openNames.get(name)?.();
  openNames.delete(name);
}

export const isOpenHere = (name: string): boolean => openNames.has(name);

/** Whether another page of the app has the work open. */
export async function isOpenElsewhere(name: string): Promise<boolean> {
  if (openNames.has(name)) return false;
  if (!navigator.locks) return askPages(name);
  const { held: heldLocks = [] } = await navigator.locks.query();
  return heldLocks.some((lock) => lock.name === lockOf(name));
}
