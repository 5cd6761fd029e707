import { documentServlet } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';

/** A document of the suite that a component shows. */
export interface ShownDocument {
  id: string;
  name: string;
  /** The name's extension. */
  type: string;
}

const imageTypes = ['PNG', 'JPG', 'JPEG', 'GIF', 'BMP'];

/** How an attachment is shown, by its type in any letter case. */
export function kindOfAttachment(type: string): 'image' | 'pdf' | 'other' {
  const name = type.trim().toUpperCase();
  if (imageTypes.includes(name)) return 'image';
  return name === 'PDF' ? 'pdf' : 'other';
}

export const typeOfName = (name: string): string => name.slice(name.lastIndexOf('.') + 1);

const parametersOf = ({ id, type }: ShownDocument) => ({ ACTION: 'GET_DOCUMENT', DOC_ID: id, DOC_TYPE: type.trim() });

export const addressOfDocument = (document: ShownDocument): string =>
  page.suiteAddress(documentServlet, parametersOf(document));

/** Rejects with words for the user. */
export const loadDocument = (document: ShownDocument): Promise<Blob> =>
  page.askFile({ servlet: documentServlet, parameters: parametersOf(document), quiet: true });

/** Gives a document to the user, under its name. */
export async function downloadDocument(document: ShownDocument): Promise<void> {
  const file = await loadDocument(document);
  await page.exportToFile({ data: file, filename: document.name, type: file.type });
}
