import { debugLog, messageOf } from '../../base/index.ts';
import { readTransaction } from '../../contract/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { joinForms, listWaiting, offlineNews, readWaitingForms, visitObject } from '../../offline/index.ts';
import { userWork } from '../../storage/index.ts';
import type { DayWork } from './summaries.ts';

/** Reports of days that were entered on this device. The keys are offline ids, because a report's date may change. */
type StoredDays = Record<string, { savedAt: number; xml: string }>;

const storedDays = () => userWork(cacheKey('WORK_OF_DAYS'));
/** Milliseconds after which a stored day is removed: longer than any month of a summary. */
const keepingTime = 40 * 24 * 3_600_000;

const dateOf = (xml: string): string => {
  const head = readTransaction(xml).rows.find(({ formNo }) => formNo === 1);
  return (head?.values.event_date ?? '').trim().toUpperCase();
};

const readDays = (): Promise<StoredDays> => storedDays().readJson<StoredDays>({});

let lastChange: Promise<void> = Promise.resolve();
let changeCount = 0;

/** Number of changes to the work on this device. Summaries must be drawn again when it has grown. */
export const getChangeCount = (): number => changeCount;

/** Stores a day's report that was saved on the device (mode "A"), or removes a deleted one ("D"). */
async function storeDay({ offlineId, xml, mode }: { offlineId: string; xml: string; mode: 'A' | 'D' }): Promise<void> {
  const days = await readDays();
  delete days[offlineId];
  if (mode === 'A') days[offlineId] = { savedAt: Date.now(), xml };
  const isNeeded = ([, { savedAt }]: [string, StoredDays[string]]) => Date.now() - savedAt < keepingTime;
  await storedDays().save(JSON.stringify(Object.fromEntries(Object.entries(days).filter(isNeeded))));
}

let isFollowing = false;
/** Stores the days that are saved from now on. They stay after they were sent, as the server may count them later. */
export function followWork(): void {
  if (isFollowing) return;
  isFollowing = true;
  offlineNews.on('today', (news) => {
    changeCount++;
    lastChange = lastChange
      .then(() => storeDay(news))
      .catch((error) => debugLog(`Today's work is not counted: ${messageOf(error)}`));
  });
}

/** The days of work that were entered on this device, the last saved report of each. */
export async function readWorks(): Promise<DayWork[]> {
  followWork();
  await lastChange;
  const saved = Object.values(await readDays()).sort((one, other) => one.savedAt - other.savedAt);
  const works = saved.map(({ savedAt, xml }) => ({ date: dateOf(xml), savedAt, rows: readTransaction(xml).rows }));
  // The last report of a day counts.
  return [...new Map(works.map((work) => [work.date, work])).values()];
}

/** Dates of the days that still wait on the device. */
export async function listWaitingDays(): Promise<string[]> {
  const waiting = (await listWaiting()).filter(({ objName }) => objName === visitObject);
  return Promise.all(waiting.map(async (transaction) => dateOf(joinForms(await readWaitingForms(transaction)))));
}
