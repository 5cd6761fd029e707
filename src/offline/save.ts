import { checkNull, debugLog, formatDate, messageOf, parseDate, VeltoConstants } from '../base/index.ts';
import { deviceValue, type DeviceValue } from '../storage/index.ts';
import { cachedAttachments } from './attachments.ts';
import {
  getOfflineKey,
  storeTransaction,
  listWaiting,
  openedType,
  type WaitingTransaction,
  type Saved,
} from './waiting.ts';
import { offlineNews } from './news.ts';
import { findForm, findObject } from './object-details.ts';
import { joinForms, type FormTexts, type MVeltoOffline } from './transaction.ts';

/** Object of the visits that a user enters on his way. Today's work summaries count them before the server has them. */
export const visitObject = 'strg_meet_dcr_realtime_wiz';

export function syncTodaysDashboard(
  { objName, offlineId }: Pick<WaitingTransaction, 'objName' | 'offlineId'>,
  forms: FormTexts,
  mode: 'A' | 'D',
): void {
  if (objName === visitObject) offlineNews.emit('today', { offlineId, xml: joinForms(forms), mode });
}

/** Ids stand in lists, so they must not contain the lists' separators. */
const withoutSeparators = (text: string) => text.trim().replace(/[,;]|~SEP~/g, ' ');

/**
 * Local id of a transaction: the caller's id, the date of the first form, its key, or the time at which the editor was
 * opened.
 */
function localIdOf(transaction: MVeltoOffline, callerId: string | null): string {
  const [first] = transaction.getRows(1);
  return withoutSeparators(callerId || first?.values.event_date || first?.dbId || String(transaction.openedAt));
}

/** Caching ids of all files of a transaction. If the app was killed, web storage may have lost the last ones. */
function listAttachments({ attachments, cachingId, editorId, isUnfinished, objName }: MVeltoOffline): string[] {
  const lost = isUnfinished ? [cachingId] : [];
  return [...new Set([...(attachments ?? []), ...cachedAttachments(objName + editorId), ...lost])];
}

/** Describes a transaction for the sync run, without its forms. */
export function descriptionOf(transaction: MVeltoOffline, callerId: string | null = null): Saved {
  const { objName, offlineId, editorId } = transaction;
  const dataKey = objName + editorId;
  const localId = localIdOf(transaction, callerId);
  const fileId = `${objName}@${localId}~SEP~${dataKey}`;
  const objType = openedType(objName);
  return { objName, objType, dataKey, localId, fileId, attachments: listAttachments(transaction), offlineId };
}

/** Saves a transaction for the next sync. It is on the disk once this has resolved. A rejection has saved nothing. */
export async function writeOfflineDataToFile(
  transaction: MVeltoOffline,
  title = '',
  callerId: string | null = null,
): Promise<WaitingTransaction> {
  const { objName, forms, isStored, version } = transaction;
  // A second save that comes while this one runs replaces it.
  transaction.version++;
  const waiting = await storeTransaction(descriptionOf(transaction, callerId), forms, isStored).catch((error) => {
    transaction.version = version;
    throw error;
  });
  transaction.version = waiting.version;
  transaction.attachments = waiting.attachments;
  syncTodaysDashboard(waiting, forms, 'A');
  updateCacheOfflineIds(objName, title);
  return waiting;
}

/** Notes the title and the images of an object's last save, and the template that names its rows. */
export function updateCacheOfflineIds(objName: string, title: string): void {
  const key = getOfflineKey(objName);
  const [captured, uploads] = [deviceValue(`${objName}_temp_images_url`), deviceValue(`${key}_upload_images_url`)];
  const saveIfNew = (value: DeviceValue, text: string) => void (value.text === text || value.keep(text));
  saveIfNew(deviceValue(`${key}_title`), title);
  const template = findForm(objName, 1)?.dispMetadata;
  if (template) saveIfNew(deviceValue(`${objName}_OFFLINE-DISPMETADATA`), template);
  const urls = checkNull(uploads.text);
  saveIfNew(uploads, urls + (urls && !urls.endsWith('~~') ? '~~' : '') + captured.text);
  void captured.remove();
}

/** Finds the waiting transaction with a date or key. */
export async function findWaiting(objName: string, keyValue: string): Promise<WaitingTransaction | undefined> {
  const localId = withoutSeparators(keyValue);
  return (await listWaiting()).find((waiting) => waiting.objName === objName && waiting.localId === localId);
}

/** Pattern in which the visit entry stores and compares dates. */
const standardDate = 'yyyy-MM-dd';

/**
 * Notes the date of a visit report that was saved on the device, and the last date that a further one may have. In the
 * keys, "DCR" stands for such a report.
 */
export function setLastDCRDate(transaction: MVeltoOffline): void {
  const { objName } = transaction;
  const day = transaction.getRows(1)[0]?.values.event_date;
  if (!day) return;
  try {
    const { applDateFormat, displayDateFormat } = VeltoConstants;
    const date = parseDate(day, applDateFormat);
    const standard = formatDate(date, standardDate);
    debugLog(`StndDateFrmt currentDCRDate[${standard}]`);
    const visitValue = (name: string) => deviceValue(`${objName}_${name}`);
    if (!visitValue('LAST_DCR_DATE').text) {
      const daySpan = Number(findObject(objName)?.object.daySpan) || 0;
      const last = date.getDate() + Math.max(daySpan - 1, 0);
      void visitValue('MAX_DCR_DATE').keep(formatDate(new Date(new Date(date).setDate(last)), standardDate));
    }
    const saved = visitValue('SAVED_DCR_DATE').text.split(';').filter(Boolean);
    if (saved.includes(standard)) return;
    void visitValue('SAVED_DCR_DATE').keep([...saved, standard].join(';'));
    void visitValue('LAST_DCR_DATE').keep(standard);
    void visitValue('LAST_DCR_DATE_DISP').keep(formatDate(date, displayDateFormat || applDateFormat));
  } catch (error) {
    debugLog(`Exception on setlastDCR date [${messageOf(error)}]`);
  }
}
