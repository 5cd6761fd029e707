import { messageOf, openScreen, whileBusy, writeLog } from '../../base/index.ts';
import type { LinkRequest } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findEntry, isObjOfflineEnabled } from '../../objects/index.ts';

/** A dashboard's row as it travels in a link, "order_no:SO-1,amount:12", by column. */
export function getRowFeedData(text: string): Record<string, string> {
  const pairs = text.split(',').map((pair) => pair.split(':').map((part) => part.trim()));
  return Object.fromEntries(pairs.filter(([column]) => column).map(([column, value = '']) => [column!, value]));
}

/** How a record opens, by the kind of the link; all others only show it. */
const modes: Record<string, 'A' | 'E' | 'V'> = { 2: 'E', 4: 'A' };

async function open({ linkInfo, pkFieldValue, feedData }: LinkRequest): Promise<void> {
  const { TargetObject, LinkTitle, LinkType, LinkForm } = linkInfo;
  if (LinkForm === 'DASHBOARD') {
    await openScreen('componentDashboard', { name: TargetObject, title: LinkTitle });
    return;
  }
  const entry = await findEntry(TargetObject);
  const mode = modes[String(LinkType)] ?? 'V';
  const isRecord = 'TWZP'.includes(entry.objType.trim().toUpperCase()) && (pkFieldValue || mode === 'A');
  const presets = getRowFeedData(feedData);
  if (!isRecord) await openScreen('object', entry, { presets });
  else {
    const isOfflineEnabled = String(isObjOfflineEnabled(TargetObject));
    const start = mode === 'A' ? { mode, presets } : { mode, keyValues: pkFieldValue };
    await openScreen('editor', { ...entry, editMode: mode, isOfflineEnabled }, start);
  }
}

let opening = false;

/** Opens what a dashboard's link leads to. A second tap on it opens nothing more. */
export async function invokeDashboardLink(request: LinkRequest): Promise<void> {
  if (opening) return;
  opening = true;
  try {
    await whileBusy(() => open(request));
  } catch (error) {
    writeLog(`The link to ${request.linkInfo.TargetObject} leads nowhere: ${messageOf(error)}`);
    tellFailure(error);
  } finally {
    opening = false;
  }
}
