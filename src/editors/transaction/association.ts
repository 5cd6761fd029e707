import { plainAlert } from '../../base/index.ts';
import type { EditorStart } from './types.ts';

/**
 * Name among the presets that marks them as values from a document. The component that has opened the editor with them
 * links the document to the saved transaction.
 */
const documentMark = '@fromAng';
export const isFromDocument = ({ presets }: EditorStart): boolean => presets?.[documentMark] === 'true';

/** Returns the name of the document that a transaction was begun from, also if the app has ended since. */
export const documentNameOf = (start: EditorStart): string | undefined =>
  isFromDocument(start) ? start.presets?.docName : start.documentName;

/** The component puts its function on the window while it waits for the transaction. */
const pageWindow = window as { tarvexAng?: { addNewTranfeed(tranId: string): void } };

/**
 * Reports to the component that its transaction was saved. The id is empty if the transaction waits on the device.
 * Without the component, which ends with the app, the user learns that he has to link the document himself.
 */
export function reportSavedTransaction(start: EditorStart, tranId: string): void {
  const documentName = documentNameOf(start);
  if (isFromDocument(start) && pageWindow.tarvexAng) pageWindow.tarvexAng.addNewTranfeed(tranId);
  else if (documentName)
    plainAlert(
      `This transaction does not belong to the document "${documentName}" yet. Please associate it in the content library.`,
    );
}
export function forgetComponent(start: EditorStart): void {
  if (isFromDocument(start)) delete pageWindow.tarvexAng;
}
