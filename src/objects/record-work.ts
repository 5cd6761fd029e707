import { dummyInt, equalsIgnoreCase, getRandomNumber, openScreen, readText } from '../base/index.ts';
import { DeviceFileUtil, openInAppBrowser } from '../bridges/index.ts';
import {
  expectContent,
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
 * Kinds of actions on a saved record: "begin" enters another record, "open" edits this one, "view" shows it, "download"
 * saves it as a file, "remove" deletes it, and "call" runs a service on the server.
 */
export type ActionKind = 'begin' | 'open' | 'view' | 'download' | 'remove' | 'call';

/** Writes a code such as "a " as "A", because the suite is not strict about letter case and blanks. */
const toCode = (text: string) => text.trim().toUpperCase();
/** By the id of the action. */
const kindsOfStandardActions: Partial<Record<string, ActionKind>> = {
  A: 'begin',
  N: 'begin',
  E: 'open',
  K: 'view',
  V: 'view',
};

/** Kind of an action; null when it does not concern saved records. */
export function getActionKind({ actionType, id, serviceHandler, title }: ActionInfoBean): ActionKind | null {
  const type = toCode(actionType);
  if (type === 'S') return kindsOfStandardActions[toCode(id)] ?? null;
  if (type !== 'U' || !['1', '2', '3', '6'].includes(serviceHandler)) return null;
  if (serviceHandler === '1') return 'download';
  return equalsIgnoreCase(title.trim(), 'Delete') ? 'remove' : 'call';
}

/**
 * Whether a record's state suits an action or a link. `showConfirm` is "N" for one that needs an open record, "Y" for
 * one that needs a record which is no longer open, and empty if the state does not matter.
 */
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

/** The links that lead on from a record, without the one that opened it. */
export const findLinks = (
  details: ObjDetails,
  values: RowValues,
  formNo = 1,
  sourceLinkId = '',
): LinkActionInfoBean[] =>
  details
    .getLinks(formNo)
    .filter(
      ({ title, linkID, linkRightChar, showConfirm }) =>
        title.trim() &&
        !(sourceLinkId && linkID === sourceLinkId) &&
        (!linkRightChar || details.may(linkRightChar)) &&
        suitsState(showConfirm, values, details.object!),
    );

/** A saved record with its values, as lists, menus and summaries pass it to its actions. */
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
  return columns.map((pair) => {
    const [target = '', source = target] = pair.split('=').map((name) => name.trim());
    return [target, values[source] ?? ''];
  });
}

/** Object types of the links "3" (report) and "6" (process). Other links open their target by its own type. */
const typesByLinkType: Partial<Record<string, string>> = { 3: 'R', 6: 'P' };

/** Opens the target of a record's link. Rejects with errors that `tellFailure` can show. */
export async function performLinkAction(link: LinkActionInfoBean, record: RecordAtHand): Promise<void> {
  const { targetObj, linkID: sourceLinkId, lilnkType: type, linkUri } = link;
  const linkValues = readLinkArguments(link, record);
  if (!targetObj) {
    if (linkUri) openInAppBrowser(suiteAddress(linkUri, Object.fromEntries(linkValues)), '');
    return;
  }
  const menuEntry = userMenu.find(targetObj);
  const { description = '', objType = 'T' } = menuEntry ? {} : await loadMenuInfo(targetObj).then((info) => info ?? {});
  const entry = MenuEntry.of({
    ...menuEntry,
    objName: targetObj,
    title: menuEntry?.title || description || link.title,
    objType: typesByLinkType[type] ?? (menuEntry?.objType || objType),
    openKind: '',
    id: `ID001~${getRandomNumber()}`,
    isOfflineEnabled: String(isObjOfflineEnabled(targetObj)),
  });
  const presets = Object.fromEntries(linkValues);
  const keyValues = linkValues.map(([, value]) => `${value}:`).join('');
  // By link type. Links of other types open the target's own screen, a list or report for instance.
  const starts: Partial<Record<string, ObjectStart>> = {
    1: { mode: 'V', keyValues },
    2: { mode: 'E', keyValues },
    4: { mode: 'A', presets },
  };
  const start = starts[type];
  if (start?.keyValues && linkValues.every(([, value]) => !value))
    throw new Error(`${link.title}: nothing is entered here.`);
  if (start) await openScreen('editor', entry, { ...start, sourceLinkId });
  else await openScreen('object', entry, { presets, sourceLinkId });
}

/** Request for a download, by the id of its action. */
const downloadRequests: Partial<Record<string, string>> = { X: 'DOWNLOAD_XML', T: 'DOWNLOAD_XLS', B: 'BROWDATA_XLS' };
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
    ACTION: downloadRequests[toCode(id)],
    FILTERQUERY: '',
    dummyInt: dummyInt(),
  };
  const file = await askFile({ servlet: serviceCodeCData, parameters });
  // The server may say "false", or nothing, in place of the file.
  if (file.size < 10) expectContent(await readText(file));
  const [, ending = 'txt', contentType = 'TXT'] = fileKinds.find(([type]) => type.test(file.type)) ?? [];
  await DeviceFileUtil.saveForUser(file, `${objName}_${key.replace(/[^\w-]+/g, '_')}.${ending}`, contentType);
}

const statesByTitle: Partial<Record<string, string>> = {
  CONFIRM: 'CONFIRM_COL',
  CANCEL: 'CANCEL_COL',
  CLOSE: 'CLOSE_COL',
};

/** Reads the status change from the answer to an action. When the answer names none, the action's title does. */
export function readChange({ title }: ActionInfoBean, answer: string): StatusChange {
  const change = readStatusChange(answer);
  const column = statesByTitle[toCode(title)];
  return change.column || !column ? change : { column, value: 'Y' };
}

/**
 * Runs an action on one record, outside of its list. Before the server changes something, the user is asked. Resolves
 * to false when he says no.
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
  const { title: name = title, ...menuEntry } = userMenu.find(objName) ?? {};
  const entry = MenuEntry.of({
    ...menuEntry,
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
