import { whileBusy } from '../../base/index.ts';
import { blankDocument, type Brand } from '../../contract/index.ts';
import { RecordDocuments } from '../../plugins/documents/index.ts';
import { copyToDevice } from '../../plugins/downloads/index.ts';
import { extensionOf } from '../../plugins/index.ts';

/** Copies a brand's presentation to the device, unless it is there already. Returns the address of the copy. */
export const bringToDevice = ({ brand_doc_id: id, file_name: name }: Brand): Promise<string> =>
  copyToDevice({ id, type: extensionOf(name) });

/** Keeps a copy of a brand's presentation in a page without a native shell. The document viewer finds it by itself. */
export async function keepCopy({ brand_doc_id: id, file_name: name }: Brand): Promise<void> {
  const documents = new RecordDocuments({ VIEW_ONLY: true });
  await whileBusy(() => documents.read({ ...blankDocument, id, name, fileType: extensionOf(name) }));
}
