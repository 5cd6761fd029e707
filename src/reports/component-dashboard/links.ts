import { messageOf, openScreen, VeltoGlobal, whileBusy, writeLog } from '../../base/index.ts';
import { closeComponentPopups } from '../../bridges/bundle/index.ts';
import { keyColumnsOf, type LinkRequest } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findEntry, isObjOfflineEnabled } from '../../objects/index.ts';

/** A dashboard's row as it travels in a link, "order_no:SO-1,amount:12", by column. */
export function getRowFeedData(text: string): Record<string, string> {
  const pairs = text.split(',').map((pair) => pair.split(':').map((part) => part.trim()));
  return Object.fromEntries(pairs.filter(([column]) => column).map(([column, value = '']) => [column!, value]));
}

/** The row as reports know its columns: in small letters, where data sources have capitals. */
const readRow = (text: string): Record<string, string> =>
  Object.fromEntries(
    Object.entries(getRowFeedData(text)).flatMap(([column, value]) => [
      [column, value],
      [column.toLowerCase(), value],
    ]),
  );

/** The key's values by the columns of the linked object that take them: "C100:S1:" for "cust_code.1,site.2". */
function readKey({ linkInfo, pkFieldValue }: LinkRequest): Record<string, string> {
  if (!pkFieldValue) return {};
  const columns = keyColumnsOf(linkInfo);
  const key = pkFieldValue.replace(/:$/, '');
  const values = columns.length > 1 ? key.split(':') : [key];
  return Object.fromEntries(columns.map((column, index) => [column, values[index] ?? '']));
}

/** How a record opens, by the kind of the link; all others only show it. */
const modes: Record<string, 'A' | 'E' | 'V'> = { 2: 'E', 4: 'A' };

async function open(request: LinkRequest): Promise<void> {
  const { linkInfo, pkFieldValue, feedData } = request;
  const { TargetObject, LinkTitle, LinkType, LinkForm } = linkInfo;
  if (LinkForm === 'DASHBOARD') {
    await openScreen('componentDashboard', { name: TargetObject, title: LinkTitle, row: request.record });
    return;
  }
  const entry = await findEntry(TargetObject);
  const mode = modes[String(LinkType)] ?? 'V';
  const type = entry.objType.trim().toUpperCase();
  const isRecord = 'TWZP'.includes(type) && (pkFieldValue || mode === 'A');
  // A report picks its arguments from the row. A new record would take all of it for its own, the old number too.
  const presets = { ...('RG'.includes(type) ? readRow(feedData) : {}), ...readKey(request) };
  if (!isRecord) await openScreen('object', entry, { presets });
  else {
    const isOfflineEnabled = String(isObjOfflineEnabled(TargetObject));
    const start = mode === 'A' ? { mode, presets } : { mode, keyValues: pkFieldValue };
    await openScreen('editor', { ...entry, editMode: mode, isOfflineEnabled }, start);
  }
}

let opening = false;

/** Opens what a dashboard's link leads to. A second tap on it opens nothing more. */
export async function invokeDashboardLink(request: LinkRequest): Promise<boolean> {
  if (opening) return false;
  opening = true;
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
    opening = false;
  }
}
