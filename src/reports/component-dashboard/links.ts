import { messageOf, openScreen, VeltoGlobal, whileBusy, writeLog } from '../../base/index.ts';
import { closeComponentPopups } from '../../bridges/bundle/index.ts';
import { keyColumnsOf, MenuEntry, type LinkRequest } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findEntry, isObjOfflineEnabled } from '../../objects/index.ts';

/** A dashboard's row as it travels in a link, "order_no:SO-1,amount:12", by column. */
export function getRowFeedData(text: string): Record<string, string> {
  const pairs = text.split(',').map((pair) => pair.split(':').map((part) => part.trim()));
  return Object.fromEntries(pairs.filter(([column]) => column).map(([column, value = '']) => [column!, value]));
}

const textsOf = (row: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(Object.entries(row).map(([column, value]) => [column, String(value ?? '')]));

/** The row as objects know its columns: in small letters, where data sources have capitals. */
function readRow({ record, feedData }: LinkRequest): Record<string, string> {
  const row = textsOf(record ?? getRowFeedData(feedData));
  return { ...row, ...Object.fromEntries(Object.entries(row).map(([column, text]) => [column.toLowerCase(), text])) };
}

/** Member of a record that is true if the new transaction, which the link opens, gets all values of the record. */
const copiesAllValues = '@fromAng';

/**
 * The values of the key by the linked object's columns: "C100:S1:" for "cust_code.1,site.2" is cust_code C100, site S1.
 */
function readKey({ linkInfo, pkFieldValue }: LinkRequest): Record<string, string> {
  if (!pkFieldValue) return {};
  const columns = keyColumnsOf(linkInfo);
  const key = pkFieldValue.replace(/:$/, '');
  const values = columns.length > 1 ? key.split(':') : [key];
  return Object.fromEntries(columns.map((column, index) => [column, values[index] ?? '']));
}

/**
 * How a record opens, by the link's type: "E" edits it, "A" adds a new one. With other types it is only shown ("V").
 */
const modes: Record<string, 'A' | 'E' | 'V'> = { 2: 'E', 4: 'A' };

/** Opens a component or dashboard of the bundle, which gets the values of the row. */
async function openComponentLink(request: LinkRequest): Promise<void> {
  const { TargetObject: name, LinkTitle: title, LinkForm } = request.linkInfo;
  const row = request.record ?? getRowFeedData(request.feedData);
  if (LinkForm === 'DASHBOARD') await openScreen('componentDashboard', { name, title, row });
  // "A" is the object type of components.
  else await openScreen('component', MenuEntry.of({ objName: name, objType: 'A', title }), { presets: textsOf(row) });
}

async function open(request: LinkRequest): Promise<void> {
  const { linkInfo, pkFieldValue } = request;
  const { TargetObject, LinkType, LinkForm } = linkInfo;
  if (LinkForm === 'DASHBOARD' || LinkForm === 'LINK') return openComponentLink(request);
  const entry = await findEntry(TargetObject);
  const mode = modes[String(LinkType)] ?? 'V';
  const type = entry.objType.trim().toUpperCase();
  // Objects of these types have records, which open in the editor (see `objects/entries.ts`).
  const isRecord = 'TWZP'.includes(type) && (pkFieldValue || mode === 'A');
  // A report (type R or G) picks its arguments from the row. A new record would copy all values, even the old number.
  const takesAllValues = 'RG'.includes(type) || String(request.record?.[copiesAllValues]) === 'true';
  const presets = { ...(takesAllValues ? readRow(request) : {}), ...readKey(request) };
  if (!isRecord) await openScreen('object', entry, { presets });
  else {
    const isOfflineEnabled = String(isObjOfflineEnabled(TargetObject));
    const start = mode === 'A' ? { mode, presets } : { mode, keyValues: pkFieldValue };
    await openScreen('editor', { ...entry, editMode: mode, isOfflineEnabled }, start);
  }
}

let isOpening = false;

/** Opens the target of a dashboard's link, once at a time. */
export async function invokeDashboardLink(request: LinkRequest): Promise<boolean> {
  if (isOpening) return false;
  isOpening = true;
  try {
    const state = VeltoGlobal.getInstance();
    const { currentScreen } = state;
    await whileBusy(() => open(request));
    const hasOpened = state.currentScreen !== currentScreen;
    if (hasOpened) closeComponentPopups();
    return hasOpened;
  } catch (error) {
    writeLog(`The link to ${request.linkInfo.TargetObject} leads nowhere: ${messageOf(error)}`);
    tellFailure(error);
    return false;
  } finally {
    isOpening = false;
  }
}
