import { escapeHtml } from '../../src/base/index.ts';
import {
  contentLibrary,
  deletedAnswer,
  documentServlet,
  errorAnswer,
  viewerServlet,
  writeDocuments,
  type DocumentConfiguration,
  type DocumentLink,
  type DocumentUsage,
  type FileRestrictions,
  type UsageRecord,
} from '../../src/contract/index.ts';
import {
  documentEntry,
  documentsOf,
  findDocument,
  listDocuments,
  recordPathsOf,
  type StoredDocument,
} from '../company/documents.ts';
import { paintPicture } from '../company/files/write.ts';
import { findObject, may, rightsOf } from '../company/index.ts';
import { nameOfUser } from '../company/social.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

const types: Record<string, string> = {
  png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', gif: 'image/gif', bmp: 'image/bmp', pdf: 'application/pdf',
  txt: 'text/plain; charset=utf-8', zip: 'application/zip', mp4: 'video/mp4', mp3: 'audio/mpeg',
}; // prettier-ignore
const typeOf = (name: string) =>
  types[name.slice(name.lastIndexOf('.') + 1).toLowerCase()] ?? 'application/octet-stream';

const gone = (what: string) =>
  errorAnswer({ id: 'DOCUMENT', message: 'This document is no longer there.', description: what });

/** Answers a request about a record's documents. With `changes`, the user needs the right to add or edit records. */
const ofRecord =
  (answer: (call: SessionCall, objName: string, refId: string) => Reply | Promise<Reply>, changes = false) =>
  (call: SessionCall): Reply | Promise<Reply> => {
    const object = findObject(call.suite.company, call.get('OBJ_NAME'));
    const { user } = call.session;
    if (!object || !rightsOf(object, user))
      return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description: call.get('OBJ_NAME') });
    if (changes && !may(object, user, 'E') && !may(object, user, 'A')) return 'Error : Insufficient Privileges';
    return answer(call, object.name, call.get('REF_ID'));
  };

/** Answers a request about a document (`DOC_ID`), or refuses it if the document is gone. */
const withDocument =
  (answer: (document: StoredDocument, call: SessionCall) => Reply | Promise<Reply>) => (call: SessionCall) => {
    const document = findDocument(call.suite.company, call.get('DOC_ID'));
    return document ? answer(document, call) : gone(call.get('DOC_ID'));
  };

export async function sendFile({ entry, content }: StoredDocument): Promise<Reply> {
  return {
    type: typeOf(entry.name),
    body: await content(),
    headers: { 'content-disposition': `inline; filename*=UTF-8''${encodeURIComponent(entry.name)}` },
  };
}

const getDocument = withDocument((document, { get }) => {
  const { id, name } = document.entry;
  if (get('ISVIEWER') === 'TRUE') return `viewed\\${id}\\${name}`;
  return get('NO_EXTRACT') === 'false' ? 'Success' : sendFile(document);
});

/** Stores an uploaded document. An upload that the device sends twice is stored once. */
function saveDocument(call: SessionCall, objName: string, refId: string): Reply {
  const { suite, session, get } = call;
  const store = documentsOf(suite.company);
  const uploadId = `${session.user.code}/${get('UPLOAD_ID')}`;
  const before = store.answersByUpload.get(uploadId);
  if (before) return before;
  const file = store.uploads.get(uploadId);
  if (!file) return errorAnswer({ id: 'UPLOAD', message: 'The file has not arrived.', description: get('FILE_NAME') });
  const details = { description: get('REF_DESCR'), metadata: get('DOC_METADATA') };
  const entry = documentEntry(
    `D${++store.counter}`,
    get('FILE_NAME'),
    get('DOCUMENT_TYPE'),
    session.user.name,
    details,
  );
  const content = async () => new Uint8Array(await file.arrayBuffer());
  // A document may be filed in the content library, too.
  const library = get('DOC_LINK_OPT') === 'BOTH' ? [`${contentLibrary.objName}/${contentLibrary.refId}`] : [];
  store.documents.push({ entry, recordPaths: [`${objName}/${refId}`, ...library], content });
  store.uploads.delete(uploadId);
  const answer = writeDocuments([entry]);
  store.answersByUpload.set(uploadId, answer);
  return answer;
}

/** Asks the user's phone for a picture. The stand-in plays the phone, too: the picture arrives a moment later. */
function photograph({ suite, session, get }: SessionCall, objName: string, refId: string): Reply {
  const store = documentsOf(suite.company);
  const entry = documentEntry(`D${++store.counter}`, 'photo.png', get('DOC_TYPE_ATTACH'), session.user.name);
  setTimeout(() => {
    store.documents.push({ entry, recordPaths: [`${objName}/${refId}`], content: () => paintPicture(1200, 900, 3) });
    suite.push(session.user.code, 'UPLOAD_DELEGATE', [writeDocuments([entry]), entry.name, entry.docType].join('~'));
  }, 1500);
  return 'Sent';
}

const configuration = ofRecord((call, objName, refId) => {
  const { company } = call.suite;
  const there = listDocuments(company, objName, refId).filter(({ entry }) => !entry.isDeleted);
  const answer: DocumentConfiguration = {
    docTypes: (findObject(company, objName)?.documents?.types ?? []).map((type) => ({
      ...type,
      attached: there.filter(({ entry }) => entry.docType === type.docType).length,
    })),
  };
  return JSON.stringify(answer);
});

const restrictions: FileRestrictions = {
  MAX_FILE_SIZE: 25,
  FILE_NAME_LENGTH: 80,
  RESTRICT_SPECIAL_CHAR: '#%|<>',
  Track_validity: 'Y',
  Allow_download: 'Y',
};

/** Answers who has viewed some documents, and when. `parameter` names the parameter with their ids. */
const usageOf =
  (parameter: string) =>
  ({ suite, get }: SessionCall): Reply => {
    const { usage } = documentsOf(suite.company);
    const ids = get(parameter).split(',');
    const viewings = usage.filter(({ docId }) => ids.includes(docId));
    const [first = ''] = ids;
    const name = viewings[0]?.name ?? findDocument(suite.company, first)?.entry.name ?? '';
    const answer: DocumentUsage = { DOC_ID: first, DOC_NAME: name, DATA: {} };
    for (const { userId, start, end, activities } of viewings) {
      const user = (answer.DATA[userId] ??= { NAME: nameOfUser(suite.company, userId), USAGE_DATA: [] });
      user.USAGE_DATA.push({ START_TIME: start, END_TIME: end, ACTIVITIES: activities });
    }
    return JSON.stringify(answer);
  };

function saveUsage({ suite, session, get }: SessionCall): Reply {
  const record = JSON.parse(get('data')) as UsageRecord;
  const log = JSON.parse(record.USAGE_DETAIL_DATA || '{}') as {
    START_TIME?: number;
    END_TIME?: number;
    ACTIVITIES?: string[];
  };
  documentsOf(suite.company).usage.push({
    docId: record.DOC_ID,
    name: record.DOC_NAME,
    userId: session.user.code,
    start: log.START_TIME ?? Date.now(),
    end: log.END_TIME ?? Date.now(),
    activities: log.ACTIVITIES ?? [],
  });
  return 'Success';
}

const documentConversations: Conversation[] = [
  {
    path: documentServlet,
    action: 'DOCUMENT_GET_DATA',
    answer: ofRecord(({ suite }, objName, refId) => {
      const paths = recordPathsOf(suite.company, objName, refId);
      return writeDocuments(
        listDocuments(suite.company, objName, refId).map(({ entry, pagesByRecord = {} }) => {
          const info = paths.map((path) => pagesByRecord[path]).find(Boolean);
          return info ? { ...entry, pages: info.selectedPages } : entry;
        }),
      );
    }),
  },
  { path: documentServlet, action: 'GET_DOCUMENT', answer: getDocument },
  { path: documentServlet, action: 'GET_ATT_CONFIG_DATA', answer: configuration },
  { path: documentServlet, action: 'FILE_RESTRICTION_DATA', answer: () => JSON.stringify(restrictions) },
  {
    path: documentServlet,
    action: 'UPLOAD_PROFILE_IMG',
    answer({ suite, session, get, files }) {
      const [file] = files;
      const { uploads, answersByUpload, userImages } = documentsOf(suite.company);
      const uploadId = `${session.user.code}/${get('UPLOAD_ID')}`;
      // The first request brings the file, which waits. A second one without a file makes it the user's picture.
      if (!file && get('isStoreUserImg') !== 'true') return errorAnswer({ id: 'UPLOAD', message: 'No file has come.' });
      if (file && !answersByUpload.has(uploadId)) uploads.set(uploadId, file);
      const picture = uploads.get(uploadId);
      if (!file && picture) userImages.set(`${session.user.code}.png`, picture);
      return 'Success';
    },
  },
  { path: documentServlet, action: 'UPLOAD_D0CMENT', answer: ofRecord(saveDocument, true) },
  { path: documentServlet, action: 'GET_REGISTERED_DEVICE', answer: ({ session }) => `${session.user.name}'s phone` },
  { path: documentServlet, action: 'SEND_PUSH_NOTIFICATION', answer: ofRecord(photograph, true) },
  {
    path: documentServlet,
    action: 'EXTRACT_SELECTED_DOCUMENT',
    // Only delivery notes have a value that can be extracted.
    answer: ({ get }) => JSON.stringify(get('DOCUMENT_TYPE') === 'Delivery note' ? { carrier: 'Ellery Freight' } : {}),
  },
  {
    path: documentServlet,
    action: 'SAVE_TRAN_LIKN',
    answer({ suite, get }) {
      const link = JSON.parse(get('data')) as DocumentLink;
      const document = findDocument(suite.company, link.docId);
      if (!document) return gone(link.fileName);
      const object = suite.company.objects.find(({ documents }) => documents?.refSeries === link.refSer);
      document.recordPaths.push(`${object?.name ?? link.refSer}/${link.refId}`);
      return writeDocuments([document.entry]);
    },
  },
  {
    path: documentServlet,
    action: 'REMOVE_ATTACHMENT',
    answer: ofRecord(({ suite, get }, objName, refId) => {
      const store = documentsOf(suite.company);
      const document = findDocument(suite.company, get('DOC_ID'));
      const paths = recordPathsOf(suite.company, objName, refId);
      if (!document?.recordPaths.some((path) => paths.includes(path))) return deletedAnswer(false);
      document.recordPaths = document.recordPaths.filter((path) => !paths.includes(path));
      if (!document.recordPaths.length) store.documents.splice(store.documents.indexOf(document), 1);
      return deletedAnswer(true);
    }, true),
  },
  {
    path: documentServlet,
    action: 'UPDATE_DOC_METADATA',
    answer: withDocument(({ entry }, { get }) => {
      Object.assign(entry, { metadata: get('DOC_METADATA'), description: get('REF_DESCR') });
      return 'Success';
    }),
  },
  { path: documentServlet, action: 'SAVE_USER_DOC', answer: () => 'Success' },

  { path: documentServlet, action: 'SAVE_DOC_USAGE_DATA', answer: saveUsage },
  { path: documentServlet, action: 'GET_DOC_USAGE_DATA', answer: usageOf('DOC_IDS') },
  { path: documentServlet, action: 'GET_DOC_USAGE', answer: usageOf('DOC_ID') },
];

/** Page that shows the text of an office file. The file's path follows "#" in the page's address. */
const viewerPage = `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<style>body{margin:24px auto;max-width:640px;padding:0 16px;font:16px/1.5 sans-serif;white-space:pre-line}</style><main></main><script>
const wordsOf = (text) => new DOMParser().parseFromString(text, 'text/html').body.textContent;
fetch(location.hash.slice(1)).then((answer) => answer.text()).then((text) => document.querySelector('main').append(wordsOf(text)));
</script>`;

const pathParts = (path: string) => path.split('/').slice(1).map(decodeURIComponent);

export const conversations: Conversation[] = [
  ...documentConversations,
  // Screens that only show documents send these requests to another servlet.
  ...documentConversations
    .filter(({ action }) =>
      /^(DOCUMENT_GET_DATA|GET_DOCUMENT|GET_ATT_CONFIG_DATA|FILE_RESTRICTION_DATA)$/.test(action ?? ''),
    )
    .map((conversation) => ({ ...conversation, path: viewerServlet })),
  {
    path: 'rest/stream/',
    answer: ({ suite, path }) => {
      const document = findDocument(suite.company, path.slice(path.lastIndexOf('/') + 1));
      return document ? sendFile(document) : { status: 404 };
    },
  },
  {
    path: 'images/userImages/',
    async answer({ suite, path }) {
      const picture = documentsOf(suite.company).userImages.get(pathParts(path)[1] ?? '');
      return picture ? { type: 'image/png', body: new Uint8Array(await picture.arrayBuffer()) } : { status: 404 };
    },
  },
  // Pages outside the app download documents from a servlet of their own.
  { path: 'WebQXTAttachmentServlet', action: 'GET_DOCUMENT', answer: getDocument },
  { path: 'webqxt/js/ViewerJS/', answer: () => ({ type: 'text/html', body: viewerPage }) },
  {
    path: 'viewed/',
    async answer({ suite, path }) {
      const [id = ''] = pathParts(path);
      const document = findDocument(suite.company, id);
      if (!document) return { status: 404 };
      // The sample files are stored as they are, so their text can be read out of the archive.
      const text = new TextDecoder().decode(await document.content());
      const content = /<p>[\s\S]*<\/p>/.exec(text)?.[0] ?? `<p>${escapeHtml(document.entry.name)}</p>`;
      return { type: 'text/html', body: content.replaceAll('\n', '<br>') };
    },
  },
  {
    // These pages are shown in an isolated frame, which does not send the session cookie.
    path: 'extractedFiles/',
    isPublic: true,
    async answer({ suite, path }) {
      // The app's addresses have a folder after the archive's id, those of pages outside the app have not.
      const [id = '', folder = '', ...rest] = pathParts(path);
      const name = rest.length ? rest : [folder];
      const document = findDocument(suite.company, id);
      const text = document ? new TextDecoder().decode(await document.content()) : '';
      // In an archive without compression, the content of a file follows its name. "PK" begins the next file.
      const start = text.indexOf(name.join('/')) + name.join('/').length;
      const end = text.indexOf('PK', start);
      return document ? { type: 'text/html', body: text.slice(start, end) } : { status: 404 };
    },
  },
];
