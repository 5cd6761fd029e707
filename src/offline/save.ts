import {
  checkNull,
  debugLog,
  DynamicHashMap,
  formatDate,
  messageOf,
  parseDate,
  plainAlert,
  VeltoConstants,
} from '../base/index.ts';
import { rawStore } from '../storage/index.ts';
import { cachedAttachments } from './attachments.ts';
import { dataKeyOf, getOfflineKey, keep, listKept, tellWebStorage, type KeptTransaction, type Saved } from './kept.ts';
import { offlineNews } from './news.ts';
import { findForm, findObject } from './object-details.ts';
import { joinForms, type FormTexts, type MVeltoOffline } from './state.ts';

/** Visits entered on the way; today's work summaries count them before the server does. */
const visitObject = 'strg_meet_dcr_realtime_wiz';

export function syncTodaysDashboard(objName: string, forms: FormTexts, mode: 'A' | 'D'): void {
  if (objName === visitObject) offlineNews.emit('today', { xml: joinForms(forms), mode });
}

/** Ids stand in lists, where commas and semicolons part them. */
const inList = (text: string) => text.trim().replace(/[,;]|~SEP~/g, ' ');

/** Under an id of the caller, the date of the first form, its key, or the time at which the editor was opened. */
function localIdOf(state: MVeltoOffline, givenId: string | null): string {
  const [first] = state.getRows(1);
  return inList(givenId || first?.values.event_date || first?.dbId || String(state.openedAt));
}

/** What the run needs to know of a transaction beside its forms. */
export function describe(state: MVeltoOffline, givenId: string | null = null): Saved {
  const { objName, offlineId } = state;
  const dataKey = dataKeyOf(objName);
  const localId = localIdOf(state, givenId);
  const fileId = `${objName}@${localId}~SEP~${dataKey}`;
  return { objName, dataKey, localId, fileId, attachments: cachedAttachments(dataKey), offlineId };
}

/** Keeps a transaction for the sync run. It is safe once this has resolved; a rejection has kept nothing. */
export async function writeOfflineDataToFile(
  state: MVeltoOffline,
  title = '',
  givenId: string | null = null,
): Promise<KeptTransaction> {
  const { objName, forms, isKept } = state;
  // Saved twice at once, it still has one place.
  state.isKept = true;
  const kept = await keep(describe(state, givenId), forms, isKept).catch((error) => {
    state.isKept = isKept;
    throw error;
  });
  state.isHeld = false;
  syncTodaysDashboard(objName, forms, 'A');
  updateCacheOfflineIds(objName, title);
  return kept;
}

/** Notes the title and the images of an object's last save, and the template that names its rows. */
export function updateCacheOfflineIds(objName: string, title: string): void {
  const key = getOfflineKey(objName);
  const [captured, uploads] = [`${objName}_temp_images_url`, `${key}_upload_images_url`];
  tellWebStorage((store) => {
    const note = (at: string, text: string) => store.get(at) === text || store.set(at, text);
    note(`${key}_title`, title);
    const template = findForm(objName, 1)?.dispMetadata;
    if (template) note(`${objName}_OFFLINE-DISPMETADATA`, template);
    const urls = checkNull(store.get(uploads));
    note(uploads, urls + (urls && !urls.endsWith('~~') ? '~~' : '') + store.get(captured));
    store.remove(captured);
  });
}

/** The transaction that waits under a date or key. */
export async function findKept(objName: string, keyValue: string): Promise<KeptTransaction | undefined> {
  const localId = inList(keyValue);
  return (await listKept()).find((kept) => kept.objName === objName && kept.localId === localId);
}

export const getExistingOfflineFileId = async (objName: string, keyValue: string): Promise<string> =>
  (await findKept(objName, keyValue))?.fileId ?? '';

export const isSyncRequired = async (): Promise<boolean> => (await listKept()).length > 0;

/** Fields of the first form; a later row's value counts. */
export function getOfflineFormDataMap(state: MVeltoOffline): DynamicHashMap | null {
  try {
    return new DynamicHashMap(state.getRows(1).flatMap(({ values }) => Object.entries(values)));
  } catch (error) {
    plainAlert(`Exception in getOfflineFormDataMap :: ${messageOf(error)}`);
    return null;
  }
}

/** Dates as the visit entry keeps and compares them. */
const standardDate = 'yyyy-MM-dd';

/** Notes the date of a visit entry that was saved on the device, and how far ahead the next may lie. */
export function setLastDCRDate(state: MVeltoOffline): void {
  const { objName } = state;
  try {
    const shown = state.getRows(1)[0]?.values.event_date ?? '';
    const date = parseDate(shown, VeltoConstants.displayDateFormat);
    const standard = formatDate(date, standardDate);
    debugLog(`StndDateFrmt currentDCRDate[${standard}]`);
    if (!rawStore.get(`${objName}_LAST_DCR_DATE`)) {
      const span = Number(findObject(objName)?.object.daySpan) || 0;
      const last = date.getDate() + Math.max(span - 1, 0);
      rawStore.set(`${objName}_MAX_DCR_DATE`, formatDate(new Date(new Date(date).setDate(last)), standardDate));
    }
    const saved = rawStore.get(`${objName}_SAVED_DCR_DATE`).split(';').filter(Boolean);
    if (saved.includes(standard)) return;
    rawStore.set(`${objName}_SAVED_DCR_DATE`, [...saved, standard].join(';'));
    rawStore.set(`${objName}_LAST_DCR_DATE`, standard);
    rawStore.set(`${objName}_LAST_DCR_DATE_DISP`, shown);
  } catch (error) {
    debugLog(`Exception on setlastDCR date [${messageOf(error)}]`);
  }
}
