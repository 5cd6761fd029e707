import {
  mdiDownload,
  mdiEyeOutline,
  mdiLightningBoltOutline,
  mdiLinkVariant,
  mdiPencil,
  mdiPlus,
  mdiTrashCanOutline,
} from '@mdi/js';
import type { ActionInfoBean } from '../../contract/index.ts';
import {
  choicesOf,
  getActionKind,
  type ActionKind,
  type RecordAtHand,
  type RecordChoice,
} from '../../objects/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** By kind of action, the button's picture if the server has none, and the question that the user must confirm. */
export const buttonsByKind: Record<ActionKind | 'link', { picture: string; question: string }> = {
  begin: { picture: mdiPlus, question: 'Do you want to enter another one?' },
  open: { picture: mdiPencil, question: 'Do you want to open this one again?' },
  view: { picture: mdiEyeOutline, question: '' },
  download: { picture: mdiDownload, question: 'Do you want to download this?' },
  remove: { picture: mdiTrashCanOutline, question: 'Are you sure want to delete this transaction?' },
  call: { picture: mdiLightningBoltOutline, question: '' },
  link: { picture: mdiLinkVariant, question: '' },
};

/** Number under which the metadata has the summary's actions and links: it follows that of the last form. */
export const getSummaryForm = ({ details }: OpenTransaction): number => details.forms.length + 1;

/** Largest number of buttons that have room beside Close. */
const mostButtons = 5;

/** The actions that have a button in the summary, each with its kind. Those that only show the record have none. */
export function getSummaryActions(transaction: OpenTransaction, isWaiting: boolean): [ActionInfoBean, ActionKind][] {
  const actions: [ActionInfoBean, ActionKind][] = [];
  for (const action of transaction.details.getActions(getSummaryForm(transaction))) {
    const kind = getActionKind(action);
    // The server does not know a waiting transaction, so it cannot run actions on it.
    const isPossible = !isWaiting || kind === 'begin' || kind === 'remove';
    // While a waiting transaction is changed, the action "N" for a new one is not offered.
    const isNew = action.id.trim().toUpperCase() === 'N';
    const isRefused = kind === 'begin' && isNew && transaction.offline?.isInOfflineEdit;
    if (kind && kind !== 'view' && isPossible && !isRefused) actions.push([action, kind]);
  }
  // An action without a title has no button, but counts towards the limit.
  return actions.slice(0, mostButtons).filter(([{ title }]) => title.trim());
}

/** Links of the summary and of the record's first form, each title once, as far as `actionCount` actions leave room. */
export function getSummaryLinks(
  transaction: OpenTransaction,
  record: RecordAtHand,
  actionCount: number,
): RecordChoice[] {
  const { sourceLinkId } = transaction.start;
  const links = [getSummaryForm(transaction), 1]
    .flatMap((formNo) => choicesOf([record], { formNo, sourceLinkId }))
    .filter(({ kind }) => kind === 'link');
  return links
    .filter(({ title }, index) => links.findIndex((other) => other.title === title) === index)
    .slice(0, mostButtons - actionCount);
}
