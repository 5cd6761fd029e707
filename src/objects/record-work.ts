import { dummyInt, equalsIgnoreCase, getRandomNumber, openScreen } from '../base/index.ts';
import { DeviceFileUtil, openInAppBrowser } from '../bridges/index.ts';
import {
  MenuEntry,
  readStatusChange,
  type ActionInfoBean,
  type LinkActionInfoBean,
  type ObjectRecord,
  type RowValues,
  type StatusChange,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { askFile, suiteAddress } from '../net/index.ts';
import { isObjOfflineEnabled, type ObjectStart } from './entries.ts';
import { loadMenuInfo } from './metadata.ts';
import { objectNews } from './news.ts';
import type { ObjDetails } from './obj-details.ts';
import { callServiceHandler } from './service-handlers.ts';
import { getStatus } from './status.ts';
import { userMenu } from './user-menu.ts';

/**
 * What an action does with a saved record: "begin" enters another one, "open" edits it, "view" shows it, "remove" and
 * "call" have the server do something.
 */
export type ActionKind = 'begin' | 'open' | 'view' | 'download' | 'remove' | 'call';

const letterOf = (text: string) => text.trim().toUpperCase();
const standardKinds: Partial<Record<string, ActionKind>> = { A: 'begin', N: 'begin', E: 'open', K: 'view', V: 'view' };

/** Kind of an action; null when it does not concern saved records. */
export function getActionKind({ actionType, id, serviceHandler, title }: ActionInfoBean): ActionKind | null {
  const type = letterOf(actionType);
  if (type === 'S') return standardKinds[letterOf(id)] ?? null;
  if (type !== 'U' || !['1', '2', '3', '6'].includes(serviceHandler)) return null;
  if (serviceHandler === '1') return 'download';
  return equalsIgnoreCase(title.trim(), 'Delete') ? 'remove' : 'call';
}

/** Whether a record is in a state for an action or a link. */
function suitsState(showConfirm: string, values: RowValues, object: ObjectRecord): boolean {
  if (!showConfirm.trim()) return true;
  const { flag = 'unConfirmedFlag' } = getStatus(values, object, () => null) ?? {};
  return equalsIgnoreCase(showConfirm.trim(), 'Y') === (flag !== 'unConfirmedFlag');
}

/** The actions that suit all of the records. */
export const findActions = (details: ObjDetails, records: readonly RowValues[], formNo = 1): ActionInfoBean[] =>
  details
    .getActions(formNo)
    .filter(
      (action) =>
        action.title.trim() &&
        getActionKind(action) !== null &&
        (records.length === 1 || action.multiRowOpt !== '0') &&
        records.every((values) => suitsState(action.showConfirm, values, details.object!)),
    );

/** The links that lead on from a record, without the one by which the user came to it. */
export const findLinks = (details: ObjDetails, values: RowValues, formNo = 1, cameBy = ''): LinkActionInfoBean[] =>
  details
    .getLinks(formNo)
    .filter(
      ({ title, linkID, linkRightChar, showConfirm }) =>
        title.trim() &&
        !(cameBy && linkID === cameBy) &&
        (!linkRightChar || details.may(linkRightChar)) &&
        suitsState(showConfirm, values, details.object!),
    );

/** A saved record, wherever it shows. */
export interface RecordAtHand {
  details: ObjDetails;
  /** Values of the key columns, joined by ":". */
  key: string;
  values: RowValues;
}

/**
 * Reads arguments such as "cust_code,site=site_code": pairs of a column of the linked object and the record's value for
 * it.
 */
function readLinkArguments({ linkArg }: LinkActionInfoBean, { details, values }: RecordAtHand): [string, string][] {
  const columns = linkArg.trim() ? linkArg.split(',') : details.keyFields;
  return columns.map((told) => {
    const [target = '', source = target] = told.split('=').map((name) => name.trim());
    return [target, values[source] ?? ''];
  });
}

const linkedTypes: Partial<Record<string, string>> = { 3: 'R', 6: 'P' };

/** Opens the target of a record's link. Rejects with errors that `tellFailure` can show. */
export async function performLinkAction(link: LinkActionInfoBean, record: RecordAtHand): Promise<void> {
  const { targetObj, linkID: cameBy, lilnkType: type, linkUri } = link;
  const given = readLinkArguments(link, record);
  if (!targetObj) {
    if (linkUri) openInAppBrowser(suiteAddress(linkUri, Object.fromEntries(given)), '');
    return;
  }
  const known = userMenu.find(targetObj);
  const { description = '', objType = 'T' } = known ? {} : await loadMenuInfo(targetObj).then((info) => info ?? {});
  const entry = MenuEntry.of({
    ...known,
    objName: targetObj,
    title: known?.title || description || link.title,
    objType: linkedTypes[type] ?? (known?.objType || objType),
    openKind: '',
    id: `ID001~${getRandomNumber()}`,
    isOfflineEnabled: String(isObjOfflineEnabled(targetObj)),
  });
  const presets = Object.fromEntries(given);
  const keyValues = given.map(([, value]) => `${value}:`).join('');
  const starts: Partial<Record<string, ObjectStart>> = {
    1: { mode: 'V', keyValues },
    2: { mode: 'E', keyValues },
    4: { mode: 'A', presets },
  };
  const start = starts[type];
  if (start?.keyValues && given.every(([, value]) => !value))
    throw new Error(`${link.title}: nothing is entered here.`);
  if (start) await openScreen('editor', entry, { ...start, cameBy });
  else await openScreen('object', entry, { presets, cameBy });
}

const downloads: Partial<Record<string, string>> = { X: 'DOWNLOAD_XML', T: 'DOWNLOAD_XLS', B: 'BROWDATA_XLS' };
/** Ending and content type of a download, by the type of the received file. */
const fileKinds: [type: RegExp, ending: string, contentType: string][] = [
  [/spreadsheetml/, 'xlsx', 'MS_EXCEL'],
  [/excel/, 'xls', 'MS_EXCEL'],
  [/pdf/, 'pdf', 'PDF'],
  [/xml/, 'xml', 'XML'],
  [/csv/, 'csv', 'TXT'],
];

/** Gives a record to the user as a file that the server makes of it. */
export async function downloadRecord(
  { serviceCodeCData, id }: ActionInfoBean,
  objName: string,
  key: string,
): Promise<void> {
  const parameters = {
    OBJ_NAME: objName,
    REF_ID: key,
    ACTION: downloads[letterOf(id)],
    FILTERQUERY: '',
    dummyInt: dummyInt(),
  };
  const file = await askFile({ servlet: serviceCodeCData, parameters });
  const [, ending = 'txt', contentType = 'TXT'] = fileKinds.find(([type]) => type.test(file.type)) ?? [];
  await DeviceFileUtil.handOut(file, `${objName}_${key.replace(/[^\w-]+/g, '_')}.${ending}`, contentType);
}

const states: Partial<Record<string, string>> = { CONFIRM: 'CONFIRM_COL', CANCEL: 'CANCEL_COL', CLOSE: 'CLOSE_COL' };

/** Reads the status change from the answer to an action. When the answer names none, the action's title does. */
export function readChange({ title }: ActionInfoBean, answer: string): StatusChange {
  const told = readStatusChange(answer);
  const column = states[letterOf(title)];
  return told.column || !column ? told : { column, value: 'Y' };
}

/**
 * Runs an action on one record, outside of its list. The user is asked first where something changes; false when he
 * doesn't want it.
 */
export async function performAction(action: ActionInfoBean, record: RecordAtHand): Promise<boolean> {
  const { details, key } = record;
  const { objName } = details;
  const kind = getActionKind(action);
  const title = action.title.trim();
  if (kind === 'download') {
    await downloadRecord(action, objName, key);
    return true;
  }
  if (kind === 'remove' || kind === 'call') {
    if (!(await VeltoAlertBox.getInstance().showConfirm(`${title} ${key}?`, '', title, 'Back'))) return false;
    await callServiceHandler(objName, action, details.keyFields.join(':'), key);
    objectNews.emit('saved', { objName, key, rows: [] });
    return true;
  }
  const { title: name = title, ...known } = userMenu.find(objName) ?? {};
  const entry = MenuEntry.of({
    ...known,
    title: details.object?.title || name,
    objName,
    objType: 'T',
    openKind: '',
    id: `ID001~${getRandomNumber()}`,
    isOfflineEnabled: String(isObjOfflineEnabled(objName)),
  });
  const mode = kind === 'begin' ? 'A' : kind === 'open' ? 'E' : 'V';
  await openScreen('editor', entry, { mode, keyValues: mode === 'A' ? '' : `${key}:` });
  return true;
}
