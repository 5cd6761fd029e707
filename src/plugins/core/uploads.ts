import { readDocuments, reportsErrors, type DocumentEntry } from '../../contract/index.ts';
import type { PickedFile } from './picked-file.ts';
import type { SentDetails, RecordIds } from './surroundings.ts';
import type { FileWrapper } from './uploader.ts';

/** Whether a document waits on this device, and the server has no document of this id. */
export const isLocalId = (docId: string): boolean => docId.startsWith('#');

/** Prefix of the ids that files get when they are added on this device. */
export const addedPrefix = '#V';
/** Id of a file for the server. It stays the same when a file waits after a first try, so that it is stored once. */
export const uploadIdOf = (file: PickedFile): string => addedPrefix + file.id;

/**
 * Prepares the two requests for a new file: the first uploads it, the second turns it into a document of the record.
 */
export function wrapFile(file: PickedFile, uploadId: string, record: RecordIds, details: SentDetails): FileWrapper {
  return {
    file,
    upload: { ACTION: 'UPLOAD_PROFILE_IMG', isStoreUserImg: 'false', UPLOAD_ID: uploadId },
    commit: {
      // The suite spells it with a zero.
      ACTION: 'UPLOAD_D0CMENT',
      CAPTURE_IMAGE: 'false',
      IMG_EXIST: 'true',
      UPLOAD_ID: uploadId,
      FILE_NAME: file.name,
      REF_SER: record.refSeries,
      REF_ID: record.refId,
      OBJ_NAME: record.objName,
      DOCUMENT_TYPE: details.docType,
      FILE_TYPE: file.fileType,
      REF_DESCR: details.description,
      DOC_METADATA: details.metadata,
      EXP_DATE: details.expiresOn,
      CACHE_OPT: details.mayDownload ? '2' : '0',
      DOC_LINK_OPT: details.linkOption ?? '',
    },
  };
}

/** Finds the new document in the answer to an upload; null if it names none. Throws if the answer is incomplete. */
export function findNewDocument(answer: string): DocumentEntry | null {
  // The suite may answer with a word, or with the warning that the user has accepted.
  if (!answer.trim().startsWith('<') || reportsErrors(answer)) return null;
  try {
    const document = readDocuments(answer).at(-1);
    return document?.id ? document : null;
  } catch (error) {
    throw new Error('The answer came only in part. Please try again.', { cause: error });
  }
}

/** Message for an upload that the server has answered by nothing. */
export const unconfirmedUpload =
  'The server has not said whether the file has arrived. Please look before you add it again.';

/** Reads the new document from the answer to an upload. Throws if the answer contains none. */
export function readNewDocument(answer: string): DocumentEntry {
  const document = findNewDocument(answer);
  if (!document) throw new Error(answer.trim() ? 'Doc id is null.' : unconfirmedUpload);
  return document;
}
