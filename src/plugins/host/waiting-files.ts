import { messageOf } from '../../base/index.ts';
import { SuiteFailure } from '../../contract/index.ts';
import { looseAttachmentsKey, type RefusedFile } from '../../offline/uploader/index.ts';
import { deviceValue } from '../../storage/index.ts';
import {
  FileUploader,
  PickedFile,
  readNewDocument,
  wrapFile,
  type FileWrapper,
  type UploadHandlers,
} from '../core/index.ts';
import { ContentCache, type CachedDocument } from './content-cache.ts';
import { appSurroundings } from './surroundings.ts';

async function wrapWaiting(document: CachedDocument): Promise<FileWrapper> {
  const file = await PickedFile.fromDevice(document.full_path, { name: document.org_file_name });
  const place = { objName: document.obj_name, refSeries: document.ref_ser, refId: document.ref_id };
  return wrapFile(file, document.local_id, place, document.details);
}

/** In an automatic sync no user can decide about a warning, so the file counts as refused. */
const refuseWarnings: UploadHandlers = { confirmWarning: async () => false };

async function sendDocument(document: CachedDocument, isAsked: boolean): Promise<void> {
  const cache = ContentCache.getInstance();
  const uploader = new FileUploader(appSurroundings, {
    done: (_, answer) => cache.markSent(document, readNewDocument(answer).id),
    ...(isAsked ? {} : refuseWarnings),
  });
  const { failed } = await uploader.run([await wrapWaiting(document)]);
  if (failed[0]) throw failed[0].cause;
}

/**
 * Sends documents one after the other. If the server refuses a document or does not answer, the document goes on
 * waiting without its transaction, and the next ones are sent. Rejects at once without a network or a session, and at
 * the end if an answer was missing. `isAsked`: the user waits for it, and can decide about warnings.
 */
async function sendAll(documents: CachedDocument[], isAsked: boolean, recordKey?: string): Promise<void> {
  const cache = ContentCache.getInstance();
  let unanswered: SuiteFailure | undefined;
  for (const document of documents)
    try {
      await sendDocument(document, isAsked);
    } catch (error) {
      const isRefused = !(error instanceof SuiteFailure) || error.reason === 'errors';
      if (!isRefused && error.reason !== 'answer') throw error;
      if (!isRefused) unanswered = error;
      await cache.release(document.local_id, isRefused ? messageOf(error) : '', recordKey);
    }
  if (unanswered) throw unanswered;
}

/**
 * Sends the files of a transaction that the server has stored as the record `recordKey`. No file waits with it then.
 */
export async function syncLocalIds(cachingIds: string[], isAsked = true, recordKey = ''): Promise<void> {
  const documents = await ContentCache.getInstance().listForTransactions(cachingIds);
  await sendAll(documents, isAsked, recordKey).catch((error) => {
    if (!(error instanceof SuiteFailure && error.reason === 'answer')) throw error;
  });
}

/** Earlier versions of the app listed loose files in web storage. Marks these files as loose, and deletes the list. */
async function convertStoredList(): Promise<void> {
  const storedList = deviceValue(looseAttachmentsKey());
  if (!storedList.text) return;
  const cache = ContentCache.getInstance();
  for (const { local_id: id } of await cache.listForTransactions(storedList.list)) await cache.release(id);
  await storedList.remove();
}

const listLoose = async () => (await ContentCache.getInstance().listOwn()).filter(({ caching_key: key }) => !key);

/** Sends loose files, which wait without a transaction. Refused files are sent again only when the user asks for it. */
export async function syncLoose(isAsked: boolean): Promise<void> {
  await convertStoredList();
  const loose = await listLoose();
  await sendAll(
    loose.filter(({ failure }) => isAsked || !failure),
    isAsked,
  );
}

export const listRefused = async (): Promise<RefusedFile[]> =>
  (await listLoose()).flatMap(({ local_id: id, org_file_name: name, obj_name: objName, record_key, failure }) =>
    failure ? { id, name, objName, recordKey: record_key ?? '', failure } : [],
  );

/** Sends the files of one record, also those that wait with a transaction. Rejects if one of them is not accepted. */
export async function sendFilesOf(objName: string, refId: string): Promise<void> {
  for (const document of await ContentCache.getInstance().listForRecord({ objName, refId, refSeries: '' }))
    await sendDocument(document, true).catch((error) => {
      if (error instanceof SuiteFailure && error.reason !== 'errors') throw error;
      throw new Error(`${document.org_file_name}: ${messageOf(error)}`, { cause: error });
    });
}

export const removeFile = (id: string): Promise<boolean> => ContentCache.getInstance().remove(id);

/** Deletes the files of transactions that the user has given up. */
export async function dropLocalIds(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id } of await cache.listForTransactions(cachingIds)) await cache.remove(id);
}

const month = 30 * 24 * 3_600_000;

/**
 * Drops files of transactions that were never finished, for instance because the app was killed. Files with the given
 * ids stay, and so do files that are younger than a month.
 */
export async function dropForgotten(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id, caching_key: key, timestamp } of await cache.listOwn())
    if (key && !cachingIds.includes(key) && Date.now() - timestamp > month) await cache.remove(id);
}
