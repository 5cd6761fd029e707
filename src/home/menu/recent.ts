import { VeltoStorage } from '../../storage/index.ts';

const key = 'OPENED_LAST';
/** As many show on the start panel. */
export const recentCount = 8;

/** Ids of the menu entries that the user has opened, the last one first. */
export async function readOpened(): Promise<string[]> {
  const kept = await VeltoStorage.findItem(key);
  return kept ? (JSON.parse(kept) as string[]) : [];
}

export async function rememberOpened(id: string): Promise<void> {
  const others = (await readOpened()).filter((other) => other !== id);
  await VeltoStorage.keepCopy(key, JSON.stringify([id, ...others].slice(0, recentCount)));
}
