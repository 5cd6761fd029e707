import { whileBusy } from '../../base/index.ts';
import { blankDocument, type Brand } from '../../contract/index.ts';
import { RecordDocuments } from '../../plugins/documents/index.ts';
import { copyToDevice } from '../../plugins/downloads/index.ts';
import { extensionOf } from '../../plugins/index.ts';

/** Copies a brand's presentation to the device, if it is not there yet, and returns its address. */
export const bringToDevice = ({ brand_doc_id: id, file_name: name }: Brand): Promise<string> =>
  copyToDevice({ id, type: extensionOf(name) });

/** The same for a page without a native shell: the viewer of documents finds its copies by itself. */
export async function keepCopy({ brand_doc_id: id, file_name: name }: Brand): Promise<void> {
  const documents = new RecordDocuments({ VIEW_ONLY: true });
  await whileBusy(() => documents.read({ ...blankDocument, id, name, fileType: extensionOf(name) }));
}
