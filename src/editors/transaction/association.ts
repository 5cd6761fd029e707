import type { EditorStart } from './faces.ts';

/**
 * Name that marks values from a document. The component that has sent them wants to hear when the transaction is saved.
 */
const mark = '@fromAng';
export const isFromDocument = ({ presets }: EditorStart): boolean => presets?.[mark] === 'true';

/** The function of the component that waits for the transaction. */
const page = window as { tarvexAng?: { addNewTranfeed(tranId: string): void } };

/** Tells the component that its transaction was saved. The id is empty while that waits on the device. */
export function tellAssociation(start: EditorStart, tranId: string): void {
  if (isFromDocument(start)) page.tarvexAng?.addNewTranfeed(tranId);
}
export function leaveAssociation(start: EditorStart): void {
  if (isFromDocument(start)) delete page.tarvexAng;
}
