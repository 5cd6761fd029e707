import { checkNull, debugLog, formatDate, messageOf, parseDate, VeltoConstants } from '../base/index.ts';
import { deviceValue, type DeviceValue } from '../storage/index.ts';
import { cachedAttachments } from './attachments.ts';
import { getOfflineKey, keep, listKept, openedType, type KeptTransaction, type Saved } from './kept.ts';
import { offlineNews } from './news.ts';
import { findForm, findObject } from './object-details.ts';
import { joinForms, type FormTexts, type MVeltoOffline } from './transaction.ts';

/** Visits entered on the way; today's work summaries count them before the server does. */
export const visitObject = 'strg_meet_dcr_realtime_wiz';

export function syncTodaysDashboard(
  { objName, offlineId }: Pick<KeptTransaction, 'objName' | 'offlineId'>,
  forms: FormTexts,
  mode: 'A' | 'D',
): void {
  if (objName === visitObject) offlineNews.emit('today', { offlineId, xml: joinForms(forms), mode });
}

/** Ids stand in lists, where commas and semicolons part them. */
const inList = (text: string) => text.trim().replace(/[,;]|~SEP~/g, ' ');

/**
 * Local id of a transaction: the caller's id, the date of the first form, its key, or the time at which the editor was
 * opened.
 */
function localIdOf(transaction: MVeltoOffline, givenId: string | null): string {
  const [first] = transaction.getRows(1);
  return inList(givenId || first?.values.event_date || first?.dbId || String(transaction.openedAt));
}

/** Describes a transaction for the sync run, without its forms. */
export function describe(transaction: MVeltoOffline, givenId: string | null = null): Saved {
  const { objName, offlineId, editorId } = transaction;
  const dataKey = objName + editorId;
  const localId = localIdOf(transaction, givenId);
  const fileId = `${objName}@${localId}~SEP~${dataKey}`;
  const objType = openedType(objName);
  return { objName, objType, dataKey, localId, fileId, attachments: cachedAttachments(dataKey), offlineId };
}

/** Keeps a transaction for the sync run. It is safe once this has resolved; a rejection has kept nothing. */
export async function writeOfflineDataToFile(
  transaction: MVeltoOffline,
  title = '',
  givenId: string | null = null,
): Promise<KeptTransaction> {
  const { objName, forms, isKept } = transaction;
  // A second save that comes while this one runs replaces it.
  transaction.isKept = true;
  const kept = await keep(describe(transaction, givenId), forms, isKept).catch((error) => {
    transaction.isKept = isKept;
    throw error;
  });
  syncTodaysDashboard(kept, forms, 'A');
  updateCacheOfflineIds(objName, title);
  return kept;
}

/** Notes the title and the images of an object's last save, and the template that names its rows. */
export function updateCacheOfflineIds(objName: string, title: string): void {
  const key = getOfflineKey(objName);
  const [captured, uploads] = [deviceValue(`${objName}_temp_images_url`), deviceValue(`${key}_upload_images_url`)];
  const note = (value: DeviceValue, text: string) => void (value.text === text || value.keep(text));
  note(deviceValue(`${key}_title`), title);
  const template = findForm(objName, 1)?.dispMetadata;
  if (template) note(deviceValue(`${objName}_OFFLINE-DISPMETADATA`), template);
  const urls = checkNull(uploads.text);
  note(uploads, urls + (urls && !urls.endsWith('~~') ? '~~' : '') + captured.text);
  void captured.remove();
}

/** The transaction that waits under a date or key. */
export async function findKept(objName: string, keyValue: string): Promise<KeptTransaction | undefined> {
  const localId = inList(keyValue);
  return (await listKept()).find((kept) => kept.objName === objName && kept.localId === localId);
}

/** Dates as the visit entry keeps and compares them. */
const standardDate = 'yyyy-MM-dd';

/** Notes the date of a visit that was saved on the device, and how far ahead the next may lie. */
export function setLastDCRDate(transaction: MVeltoOffline): void {
  const { objName } = transaction;
  const day = transaction.getRows(1)[0]?.values.event_date;
  if (!day) return;
  try {
    const { applDateFormat, displayDateFormat } = VeltoConstants;
    const date = parseDate(day, applDateFormat);
    const standard = formatDate(date, standardDate);
    debugLog(`StndDateFrmt currentDCRDate[${standard}]`);
    const noted = (name: string) => deviceValue(`${objName}_${name}`);
    if (!noted('LAST_DCR_DATE').text) {
      const span = Number(findObject(objName)?.object.daySpan) || 0;
      const last = date.getDate() + Math.max(span - 1, 0);
      void noted('MAX_DCR_DATE').keep(formatDate(new Date(new Date(date).setDate(last)), standardDate));
    }
    const saved = noted('SAVED_DCR_DATE').text.split(';').filter(Boolean);
    if (saved.includes(standard)) return;
    void noted('SAVED_DCR_DATE').keep([...saved, standard].join(';'));
    void noted('LAST_DCR_DATE').keep(standard);
    void noted('LAST_DCR_DATE_DISP').keep(formatDate(date, displayDateFormat || applDateFormat));
  } catch (error) {
    debugLog(`Exception on setlastDCR date [${messageOf(error)}]`);
  }
}
