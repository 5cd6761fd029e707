import type { EditorStart } from './types.ts';

/**
 * Name among the presets that marks them as values from a document. The component that has opened the editor with them
 * links the document to the saved transaction.
 */
const documentMark = '@fromAng';
export const isFromDocument = ({ presets }: EditorStart): boolean => presets?.[documentMark] === 'true';

/** The component puts its function on the window while it waits for the transaction. */
const page = window as { tarvexAng?: { addNewTranfeed(tranId: string): void } };

/** Reports to the component that its transaction was saved. The id is empty if the transaction waits on the device. */
export function reportSavedTransaction(start: EditorStart, tranId: string): void {
  if (isFromDocument(start)) page.tarvexAng?.addNewTranfeed(tranId);
}
export function forgetComponent(start: EditorStart): void {
  if (isFromDocument(start)) delete page.tarvexAng;
}
