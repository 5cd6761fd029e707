import { documentRequest, documentServlet } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';

/** A document of the suite that a component shows. */
export interface ShownDocument {
  id: string;
  name: string;
  /** Extension of the file name, such as "pdf". */
  type: string;
}

const imageTypes = ['PNG', 'JPG', 'JPEG', 'GIF', 'BMP'];

/** Tells how an attachment is shown. `type` may have any letter case. */
export function kindOfAttachment(type: string): 'image' | 'pdf' | 'other' {
  const name = type.trim().toUpperCase();
  if (imageTypes.includes(name)) return 'image';
  return name === 'PDF' ? 'pdf' : 'other';
}

/** Returns the extension of a file name. */
export const typeOfName = (name: string): string => name.slice(name.lastIndexOf('.') + 1);

const parametersOf = ({ id, type }: ShownDocument) => documentRequest(id, type.trim());

export const addressOfDocument = (document: ShownDocument): string =>
  page.suiteAddress(documentServlet, parametersOf(document));

/** Loads the file of a document. Rejects with a message for the user. */
export const loadDocument = (document: ShownDocument): Promise<Blob> =>
  page.askFile({ servlet: documentServlet, parameters: parametersOf(document), quiet: true });

/** Saves a document among the device's downloads. */
export async function downloadDocument(document: ShownDocument): Promise<void> {
  const file = await loadDocument(document);
  await page.exportToFile({ data: file, filename: document.name, type: file.type });
}
