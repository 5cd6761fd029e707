import { PopupOptions } from '../kit/index.ts';
import { tellFailure } from '../net/index.ts';
import {
  findActions,
  findLinks,
  getActionKind,
  performAction,
  performLinkAction,
  type RecordAtHand,
} from '../objects/index.ts';

/** Kinds of actions that begin something else than what the record is about. */
const isOfRecord = (kind: string | null) => kind !== null && kind !== 'begin';

/** Offers, at a place of the window, what can be done with a record that shows outside of its list. */
export function showRecordMenu(record: RecordAtHand, left: number, top: number): PopupOptions {
  const { details, values } = record;
  const choices = new Map<string, () => Promise<unknown>>();
  for (const action of findActions(details, [values]))
    if (isOfRecord(getActionKind(action))) choices.set(action.title, () => performAction(action, record));
  for (const link of findLinks(details, values)) choices.set(link.title, () => performLinkAction(link, record));
  const popup = new PopupOptions((title) => {
    popup.hide();
    choices.get(title)!().catch((error) => tellFailure(error));
  });
  popup.element.id = 'slidePopupPanel';
  popup.title = choices.size ? '' : 'There is nothing to do here.';
  popup.options = [...choices.keys()];
  popup.updateCont();
  popup.events.on('hide', () => popup.dispose());
  popup.placeAt(left, top);
  return popup;
}
