import type { PopupOptions } from '../kit/index.ts';
import { choicesOf, type RecordAtHand, type RecordChoice } from '../objects/index.ts';
import { offerOptions } from './offer-options.ts';

/** Kinds of actions that only lists and editors offer. */
const listAndEditorKinds: readonly RecordChoice['kind'][] = ['begin', 'flow', 'feature', 'furtherFeature'];

/** Opens the menu of a record that is shown outside of lists and editors, at a point of the window. */
export function showRecordMenu(record: RecordAtHand, left: number, top: number): PopupOptions {
  const choices = choicesOf([record]).filter(({ kind }) => !listAndEditorKinds.includes(kind));
  const popup = offerOptions({ left, top }, choices, choices.length ? '' : 'There is nothing to do here.');
  popup.element.id = 'slidePopupPanel';
  return popup;
}
