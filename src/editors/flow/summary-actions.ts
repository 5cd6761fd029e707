import { mdiDownload, mdiLightningBoltOutline, mdiPencil, mdiPlus, mdiTrashCanOutline } from '@mdi/js';
import { buildQueryString, dummyInt, equalsIgnoreCase } from '../../base/index.ts';
import type { ActionInfoBean } from '../../contract/index.ts';
import { getHostUrl } from '../../net/index.ts';
import type { EditorSession } from '../core/session.ts';

/** What a button does, with its picture where the server has none, and what the user is asked before. */
export const kinds = {
  begin: { picture: mdiPlus, question: 'Do you want to enter another one?' },
  open: { picture: mdiPencil, question: 'Do you want to open this one again?' },
  download: { picture: mdiDownload, question: 'Do you want to download this?' },
  remove: { picture: mdiTrashCanOutline, question: 'Are you sure want to delete this transaction?' },
  call: { picture: mdiLightningBoltOutline, question: '' },
};
export type Kind = keyof typeof kinds;

const letterOf = (text: string) => text.trim().toUpperCase();
const standardKinds: Partial<Record<string, Kind>> = { A: 'begin', N: 'begin', E: 'open' };

/** Null for an action that has nothing to do on a summary. */
function kindOf({ actionType, id, serviceHandler, title }: ActionInfoBean): Kind | null {
  const type = letterOf(actionType);
  if (type === 'S') return standardKinds[letterOf(id)] ?? null;
  if (type !== 'U' || !['1', '2', '3', '6'].includes(serviceHandler)) return null;
  if (serviceHandler === '1') return 'download';
  return equalsIgnoreCase(title.trim(), 'Delete') ? 'remove' : 'call';
}

/** The summary's actions and links are those of the form behind the last one. */
export const getSummaryForm = ({ details }: EditorSession): number => details.forms.length + 1;

/** So many have room beside Close. */
const mostButtons = 5;

export function getSummaryActions(session: EditorSession, isWaiting: boolean): [ActionInfoBean, Kind][] {
  const found: [ActionInfoBean, Kind][] = [];
  for (const action of session.details.getActions(getSummaryForm(session))) {
    const kind = kindOf(action);
    // The server can do nothing with what it does not know yet.
    const isPossible = !isWaiting || kind === 'begin' || kind === 'remove';
    const isRefused = kind === 'begin' && letterOf(action.id) === 'N' && session.offline?.isInOfflineEdit;
    if (kind && isPossible && !isRefused) found.push([action, kind]);
  }
  // One without a title takes up a place all the same.
  return found.slice(0, mostButtons).filter(([{ title }]) => title.trim());
}

const downloads: Partial<Record<string, string>> = { X: 'DOWNLOAD_XML', T: 'DOWNLOAD_XLS', B: 'BROWDATA_XLS' };

/** Address under which the server gives a record as a file. */
export function getDownloadUrl(objName: string, key: string, { serviceCodeCData: page, id }: ActionInfoBean): string {
  const what = downloads[letterOf(id)];
  const query = buildQueryString([
    ['OBJ_NAME', objName],
    ['REF_ID', key],
    ...(what ? [['ACTION', what] as [string, string]] : []),
    ['FILTERQUERY', ''],
    ['dummyInt', dummyInt()],
  ]);
  return new URL(`${page}${page.includes('?') ? '&' : '?'}${query}`, `${getHostUrl()}/tarvex/`).href;
}
