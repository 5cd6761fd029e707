import { readDocuments, type DocumentEntry } from '../../contract/index.ts';
import type { PickedFile } from './picked-file.ts';
import type { FileDetails, RecordPlace } from './surroundings.ts';
import type { FileWrapper } from './uploader.ts';

/** Prefix of the ids of documents that only this device has. */
const localMark = '#';
export const isLocalId = (docId: string): boolean => docId.startsWith(localMark);

/** Prefix of the ids of files that were added here. */
export const addedMark = `${localMark}V`;
/** The server knows a file by this id, whether it is sent at once or waits after a first try. */
export const uploadIdOf = (file: PickedFile): string => addedMark + file.id;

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
