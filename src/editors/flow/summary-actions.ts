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

/** Picture of a button where the server has none, and the question that the user must confirm first. */
export const kinds: Record<ActionKind | 'link', { picture: string; question: string }> = {
  begin: { picture: mdiPlus, question: 'Do you want to enter another one?' },
  open: { picture: mdiPencil, question: 'Do you want to open this one again?' },
  view: { picture: mdiEyeOutline, question: '' },
  download: { picture: mdiDownload, question: 'Do you want to download this?' },
  remove: { picture: mdiTrashCanOutline, question: 'Are you sure want to delete this transaction?' },
  call: { picture: mdiLightningBoltOutline, question: '' },
  link: { picture: mdiLinkVariant, question: '' },
};

/** The summary's actions and links are those of the form behind the last one. */
export const getSummaryForm = ({ details }: OpenTransaction): number => details.forms.length + 1;

/** Buttons that have room beside Close. */
const mostButtons = 5;

export function getSummaryActions(transaction: OpenTransaction, isWaiting: boolean): [ActionInfoBean, ActionKind][] {
  const found: [ActionInfoBean, ActionKind][] = [];
  for (const action of transaction.details.getActions(getSummaryForm(transaction))) {
    const kind = getActionKind(action);
    // The server does not know a waiting transaction, so it cannot run actions on it.
    const isPossible = !isWaiting || kind === 'begin' || kind === 'remove';
    const isNew = action.id.trim().toUpperCase() === 'N';
    const isRefused = kind === 'begin' && isNew && transaction.offline?.isInOfflineEdit;
    if (kind && kind !== 'view' && isPossible && !isRefused) found.push([action, kind]);
  }
  // An action without a title has no button, but counts towards the limit.
  return found.slice(0, mostButtons).filter(([{ title }]) => title.trim());
}

/** Links of the summary, and those that lead on from the record's first form. */
export function getSummaryLinks(transaction: OpenTransaction, record: RecordAtHand): RecordChoice[] {
  const { cameBy } = transaction.start;
  const found = [getSummaryForm(transaction), 1]
    .flatMap((formNo) => choicesOf([record], { formNo, cameBy }))
    .filter(({ kind }) => kind === 'link');
  return found.filter(({ title }, at) => found.findIndex((other) => other.title === title) === at);
}
