import { readDocuments, type DocumentEntry } from '../../contract/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import { ContentCache, type CachedDocument, type FileDetails, type RecordPlace } from './content-cache.ts';
import { PickedFile } from './picked-file.ts';
import { FileUploader, type FileWrapper } from './uploader.ts';

/** Two requests: the first carries the file, the second makes a document of the record out of it. */
export function wrapFile(file: PickedFile, uploadId: string, place: RecordPlace, details: FileDetails): FileWrapper {
  return {
    file,
    upload: { ACTION: 'UPLOAD_PROFILE_IMG', isStoreUserImg: 'false', UPLOAD_ID: uploadId },
    commit: {
      ACTION: 'UPLOAD_D0CMENT',
      CAPTURE_IMAGE: 'false',
      IMG_EXIST: 'true',
      UPLOAD_ID: uploadId,
      FILE_NAME: file.name,
      REF_SER: place.refSeries,
      REF_ID: place.refId,
      OBJ_NAME: place.objName,
      DOCUMENT_TYPE: details.docType,
      FILE_TYPE: file.fileType,
      REF_DESCR: details.description,
      DOC_METADATA: details.metadata,
      EXP_DATE: details.expiresOn,
      CACHE_OPT: details.mayDownload ? '2' : '0',
    },
  };
}

/** The document that an upload has made; throws where the answer tells of none. */
export function readNewDocument(answer: string): DocumentEntry {
  let documents;
  try {
    documents = readDocuments(answer);
  } catch (error) {
    throw new Error('The answer came only in part. Please try again.', { cause: error });
  }
  const document = documents.at(-1);
  if (!document?.id) throw new Error('Doc id is null.');
  return document;
}

async function wrapWaiting(document: CachedDocument): Promise<FileWrapper> {
  const file = await PickedFile.at(document.full_path, { name: document.org_file_name });
  const place = { objName: document.obj_name, refSeries: document.ref_ser, refId: document.ref_id };
  return wrapFile(file, document.local_id, place, document.details);
}

/**
 * Sends the documents that wait under these caching ids, and no others. Rejects when one of them has not arrived; the
 * next run sends what is left, and what the server took without our hearing of it counts once.
 */
export async function syncLocalIds(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  const waiting = await cache.listUnder(cachingIds);
  for (const document of waiting) {
    const uploader = new FileUploader({
      done: (_, answer) => cache.markSent(document, readNewDocument(answer).id),
    });
    const { failed } = await uploader.run([await wrapWaiting(document)]);
    if (!failed[0]) continue;
    const { error, cause } = failed[0];
    // Without an answer the file is as good as before; only what was refused is the user's business.
    if (cause instanceof SuiteFailure && cause.reason !== 'errors') throw cause;
    throw new Error(`${document.org_file_name}: ${error}`, { cause });
  }
}

/** Files whose transaction was given up. */
export async function dropLocalIds(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id } of await cache.listUnder(cachingIds)) await cache.remove(id);
}

const month = 30 * 24 * 3_600_000;

/**
 * Files of transactions that were never finished, as their page was killed. Those of the caching ids given are waited
 * for.
 */
export async function dropForgotten(cachingIds: string[]): Promise<void> {
  const cache = ContentCache.getInstance();
  for (const { local_id: id, caching_key: key, timestamp } of await cache.listOwn())
    if (!cachingIds.includes(key) && Date.now() - timestamp > month) await cache.remove(id);
}
