import { messageOf } from '../../base/index.ts';
import { SuiteFailure } from '../../contract/index.ts';
import { looseAttachmentsKey, type RefusedFile } from '../../offline/uploader/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { FileUploader, PickedFile, readNewDocument, wrapFile, type FileWrapper } from '../core/index.ts';
import { ContentCache, type CachedDocument } from './content-cache.ts';
import { appSurroundings } from './surroundings.ts';

async function wrapWaiting(document: CachedDocument): Promise<FileWrapper> {
  const file = await PickedFile.at(document.full_path, { name: document.org_file_name });
  const place = { objName: document.obj_name, refSeries: document.ref_ser, refId: document.ref_id };
  return wrapFile(file, document.local_id, place, document.details);
}

/** Without a user who waits for the files, a file that the server warns of counts as refused. */
const passesNone = { passes: async () => false };

async function sendDocument(document: CachedDocument, isAsked: boolean): Promise<void> {
  const cache = ContentCache.getInstance();
  const uploader = new FileUploader(appSurroundings, {
    done: (_, answer) => cache.markSent(document, readNewDocument(answer).id),
    ...(isAsked ? {} : passesNone),
  });
  const { failed } = await uploader.run([await wrapWaiting(document)]);
  if (failed[0]) throw failed[0].cause;
}

/**
 * Sends documents one after the other. One that the server refuses, or fails to answer, waits without its transaction
 * and does not stop the others. Rejects at once without a network or a session, and at the end when the server has
 * failed.
 */
async function sendAll(documents: CachedDocument[], isAsked: boolean): Promise<void> {
  const cache = ContentCache.getInstance();
  let unanswered: SuiteFailure | undefined;
  for (const document of documents)
    try {
      await sendDocument(document, isAsked);
    } catch (error) {
      const isRefused = !(error instanceof SuiteFailure) || error.reason === 'errors';
      if (!isRefused && error.reason !== 'answer') throw error;
      if (!isRefused) unanswered = error;
      await cache.release(document.local_id, isRefused ? messageOf(error) : '');
    }
  if (unanswered) throw unanswered;
}

/** Sends the files of a transaction that the server has taken. Afterwards none of them waits with it. */
export async function syncLocalIds(cachingIds: string[], isAsked = true): Promise<void> {
  const documents = await ContentCache.getInstance().listUnder(cachingIds);
  await sendAll(documents, isAsked).catch((error) => {
    if (!(error instanceof SuiteFailure && error.reason === 'answer')) throw error;
  });
}

/** Converts the list of loose files that earlier versions of the app kept in web storage. */
async function takeOverListed(): Promise<void> {
  const listed = deviceValue(looseAttachmentsKey());
  if (!listed.text) return;
  const cache = ContentCache.getInstance();
  for (const { local_id: id } of await cache.listUnder(listed.list)) await cache.release(id);
  await listed.remove();
}

const listLoose = async () => (await ContentCache.getInstance().listOwn()).filter(({ caching_key: key }) => !key);

/** Sends loose files, which wait without a transaction. Refused files are sent again only when the user asks for it. */
export async function syncLoose(isAsked: boolean): Promise<void> {
  await takeOverListed();
  const loose = await listLoose();
  await sendAll(
    loose.filter(({ failure }) => isAsked || !failure),
    isAsked,
  );
}

export const listRefused = async (): Promise<RefusedFile[]> =>
  (await listLoose()).flatMap(({ local_id: id, org_file_name: name, failure }) =>
    failure ? { id, name, failure } : [],
  );

/** Sends the files of one record, whatever they wait for. Rejects where one of them has not arrived. */
export async function sendFilesOf(objName: string, refId: string): Promise<void> {
  for (const document of await ContentCache.getInstance().listAt({ objName, refId, refSeries: '' }))
    await sendDocument(document, true).catch((error) => {
      if (error instanceof SuiteFailure && error.reason !== 'errors') throw error;
      throw new Error(`${document.org_file_name}: ${messageOf(error)}`, { cause: error });
    });
}

export const removeFile = (id: string): Promise<boolean> => ContentCache.getInstance().remove(id);

/** Deletes the files of transactions that the user has given up. */
export async function dropLocalIds(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id } of await cache.listUnder(cachingIds)) await cache.remove(id);
}

const month = 30 * 24 * 3_600_000;

/** Drops files of transactions that were never finished, as their page was killed. Those of the given ones stay. */
export async function dropForgotten(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id, caching_key: key, timestamp } of await cache.listOwn())
    if (key && !cachingIds.includes(key) && Date.now() - timestamp > month) await cache.remove(id);
}
