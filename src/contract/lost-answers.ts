import { perSession } from '../base/index.ts';
import { SuiteFailure } from './failure.ts';

/**
 * The way in which the app finds out whether a change was made whose answer got lost. Every change names one:
 *
 * - A function loads what holds now, so that the screen shows it, and tells whether the change was made. Null: it
 *   cannot tell. It runs after the loss, when the network returns, and before the same change is sent again.
 * - "repeat": the change leads to the same if it is made twice, so it is sent again.
 * - "unknown": nothing tells whether it was made, so the user is asked to look before he tries again.
 */
export type AfterLoss = (() => Promise<boolean | null>) | 'repeat' | 'unknown';

const isUnclear = (error: unknown): boolean => (error as Partial<SuiteFailure> | null)?.reason === 'unclear';

/** Changes of which nobody knows yet whether they were made, with the functions that look for them. */
const unclearChanges = perSession(() => new Map<string, Exclude<AfterLoss, string>>());

/** Looks again when the network returns: right after the loss, it is mostly still gone. */
function lookLater(key: string, look: Exclude<AfterLoss, string>): void {
  const changes = unclearChanges();
  globalThis.addEventListener?.(
    'online',
    () => {
      if (changes !== unclearChanges() || changes.get(key) !== look) return;
      void look()
        .then((isMade) => isMade && changes.delete(key))
        .catch(() => null);
    },
    { once: true },
  );
}

/**
 * Sends a change, and finds out after a lost answer whether it was made. Resolves to the server's answer. It is empty
 * if the answer got lost and the change was made all the same. `key` tells whether the same change is sent again.
 */
export async function sendChangeOnce(key: string, send: () => Promise<string>, afterLoss: AfterLoss): Promise<string> {
  const changes = unclearChanges();
  // The function of the first try knows what there was before.
  const earlierLook = changes.get(key);
  changes.delete(key);
  if (await earlierLook?.().catch(() => null)) return '';
  const look = earlierLook ?? (typeof afterLoss === 'function' ? afterLoss : null);
  try {
    return await send();
  } catch (error) {
    if (!isUnclear(error)) throw error;
    if (afterLoss === 'repeat') return send();
    if (!look) throw error;
    const isMade = await look().catch(() => null);
    if (isMade) return '';
    changes.set(key, look);
    if (isMade === null) lookLater(key, look);
    else throw new SuiteFailure('unclear', { words: 'The server has not made this change. Please try again.' });
    throw error;
  }
}
