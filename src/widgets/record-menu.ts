import type { PopupOptions } from '../kit/index.ts';
import { choicesOf, type RecordAtHand, type RecordChoice } from '../objects/index.ts';
import { offerOptions } from './offer-options.ts';

/** Kinds that belong to lists and editors. */
const others: readonly RecordChoice['kind'][] = ['begin', 'flow', 'feature', 'furtherFeature'];

/** Offers, at a place of the window, what can be done with a record that shows outside of its list. */
export function showRecordMenu(record: RecordAtHand, left: number, top: number): PopupOptions {
  const choices = choicesOf([record]).filter(({ kind }) => !others.includes(kind));
  const popup = offerOptions({ left, top }, choices, choices.length ? '' : 'There is nothing to do here.');
  popup.element.id = 'slidePopupPanel';
  return popup;
}
