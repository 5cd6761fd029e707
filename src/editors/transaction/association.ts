import type { EditorStart } from './faces.ts';

/** Marks the values of a document that a component begins a transaction with. It wants to hear when that is saved. */
const mark = '@fromAng';
export const isFromDocument = ({ presets }: EditorStart): boolean => presets?.[mark] === 'true';

/** The function of the component that waits for the transaction. */
const page = window as { tarvexAng?: { addNewTranfeed(tranId: string): void } };

/** The id is empty while the transaction waits on the device. */
export function tellAssociation(start: EditorStart, tranId: string): void {
  if (isFromDocument(start)) page.tarvexAng?.addNewTranfeed(tranId);
}
export function leaveAssociation(start: EditorStart): void {
  if (isFromDocument(start)) delete page.tarvexAng;
}
