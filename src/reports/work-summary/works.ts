import { debugLog, messageOf } from '../../base/index.ts';
import { readTransaction } from '../../contract/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { joinForms, listKept, offlineNews, readKeptForms, visitObject } from '../../offline/index.ts';
import { userWork } from '../../storage/index.ts';
import type { DayWork } from './summaries.ts';

/** Reports of days that were entered on this device, by their offline ids: a report may get another date. */
type KeptDays = Record<string, { savedAt: number; xml: string }>;

const storedDays = () => userWork(cacheKey('WORK_OF_DAYS'));
/** Time that days are kept: longer than any month of a summary. */
const keepingTime = 40 * 24 * 3_600_000;

const dateOf = (xml: string): string => {
  const head = readTransaction(xml).rows.find(({ formNo }) => formNo === 1);
  return (head?.values.event_date ?? '').trim().toUpperCase();
};

const readDays = (): Promise<KeptDays> => storedDays().readJson<KeptDays>({});

let last: Promise<void> = Promise.resolve();
let changes = 0;

/** Number of changes so far. Summaries must be drawn again when it has changed. */
export const countChanges = (): number => changes;

/** Notes that a day was saved on the device ("A") or deleted ("D"). A day that was sent still counts as saved. */
async function note({ offlineId, xml, mode }: { offlineId: string; xml: string; mode: 'A' | 'D' }): Promise<void> {
  const days = await readDays();
  delete days[offlineId];
  if (mode === 'A') days[offlineId] = { savedAt: Date.now(), xml };
  const isNeeded = ([, { savedAt }]: [string, KeptDays[string]]) => Date.now() - savedAt < keepingTime;
  await storedDays().save(JSON.stringify(Object.fromEntries(Object.entries(days).filter(isNeeded))));
}

let isFollowing = false;
export function followWork(): void {
  if (isFollowing) return;
  isFollowing = true;
  offlineNews.on('today', (news) => {
    changes++;
    last = last.then(() => note(news)).catch((error) => debugLog(`Today's work is not counted: ${messageOf(error)}`));
  });
}

export async function readWorks(): Promise<DayWork[]> {
  followWork();
  await last;
  const saved = Object.values(await readDays()).sort((one, other) => one.savedAt - other.savedAt);
  const works = saved.map(({ savedAt, xml }) => ({ date: dateOf(xml), savedAt, rows: readTransaction(xml).rows }));
  // The last report of a day counts.
  return [...new Map(works.map((work) => [work.date, work])).values()];
}

/** Dates of the days that still wait on the device. */
export async function listWaitingDays(): Promise<string[]> {
  const waiting = (await listKept()).filter(({ objName }) => objName === visitObject);
  return Promise.all(waiting.map(async (kept) => dateOf(joinForms(await readKeptForms(kept)))));
}
