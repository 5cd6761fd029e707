import { messageOf, writeLog } from '../../base/index.ts';
import { userWork } from '../../storage/index.ts';

const openedLast = userWork('OPENED_LAST');
/** Number of entries on the start panel. */
export const recentCount = 8;

/** Resolves when the entries that the user has opened so far are stored. */
let storing: Promise<void> = Promise.resolve();

/** Ids of the menu entries that the user has opened, the last one first. */
export async function readOpened(): Promise<string[]> {
  await storing;
  return openedLast.readJson<string[]>([]);
}

async function store(id: string): Promise<void> {
  const others = (await openedLast.readJson<string[]>([])).filter((other) => other !== id);
  await openedLast.save(JSON.stringify([id, ...others].slice(0, recentCount)));
}

/** Adds a menu entry to those that the user has opened. */
export function rememberOpened(id: string): Promise<void> {
  return (storing = storing.then(() => store(id)).catch((error) => writeLog(messageOf(error))));
}
