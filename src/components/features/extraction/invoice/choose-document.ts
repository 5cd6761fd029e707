import { messageOf, plainAlert } from '../../../../base/index.ts';
import type { LibraryDocument } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { chooseContents } from '../../content/choose-contents.ts';
import { typeOfName, type ShownDocument } from '../documents/shown-document.ts';

/** Lets the user choose a document of the content library. Undefined if he closes it without a choice. */
export async function chooseDocument(): Promise<ShownDocument | undefined> {
  const [chosen] = (await chooseContents({ title: 'Choose a document', isSingle: true })) ?? [];
  return chosen && { id: chosen.docId, name: chosen.docName, type: typeOfName(chosen.docName) };
}

export const shownDocumentOf = ({ DOC_ID, FILE_NAME, FILE_TYPE }: LibraryDocument): ShownDocument => ({
  id: DOC_ID,
  name: FILE_NAME,
  type: FILE_TYPE || typeOfName(FILE_NAME),
});

/** Lets the user add a document to the content library. `onAdded` is called when the server has it. */
export async function addDocument(
  onAdded: (document: ShownDocument) => void,
  configuration?: Parameters<typeof page.saveDocInContentLibrary>[2],
): Promise<void> {
  const caller = { attachedCallback: (document: LibraryDocument) => onAdded(shownDocumentOf(document)) };
  await page
    .saveDocInContentLibrary(caller, 'attachedCallback', configuration)
    .catch((error: unknown) => plainAlert(messageOf(error)));
}
