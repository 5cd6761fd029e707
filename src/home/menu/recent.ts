import { messageOf, writeLog } from '../../base/index.ts';
import { userWork } from '../../storage/index.ts';

const openedLast = userWork('OPENED_LAST');
/** Number of entries on the start panel. */
export const recentCount = 8;

/** Ids of the menu entries that the user has opened, the last one first. */
export async function readOpened(): Promise<string[]> {
  return openedLast.readJson<string[]>([]);
}

export async function rememberOpened(id: string): Promise<void> {
  const others = (await readOpened()).filter((other) => other !== id);
  await openedLast
    .save(JSON.stringify([id, ...others].slice(0, recentCount)))
    .catch((error) => writeLog(messageOf(error)));
}
