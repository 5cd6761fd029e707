import { checkNull, parseXml, xmlElement } from '../base/index.ts';
import { completeRecord, parseRecords } from './records.ts';

/**
 * Documents of a record: `WebQXTDocumentHandlerServlet`, or `DocumentViewerServlet` for those who may only look. A
 * record is named by `OBJ_NAME`, `REF_SER` (the object's reference series) and `REF_ID`.
 *
 * | ACTION | beside the record | answers |
 * | --- | --- | --- |
 * | `DOCUMENT_GET_DATA` | `ENTERPRISE` | the record's documents: `writeDocuments` |
 * | `GET_DOCUMENT` | `DOC_ID`, `DOC_TYPE` (the file's type) | the file |
 * | | and `ISVIEWER` "TRUE" | path of a page that shows it |
 * | | and `NO_EXTRACT` "false" | path of an archive's first page |
 * | `GET_ATT_CONFIG_DATA` | `checkObjName` "false" | `DocumentConfiguration` |
 * | `FILE_RESTRICTION_DATA` | | `FileRestrictions` |
 * | `UPLOAD_PROFILE_IMG` | `isStoreUserImg` "false", `UPLOAD_ID`, the file | "Success": the file waits for what follows |
 * | `UPLOAD_D0CMENT` | `UPLOAD_ID`, `FILE_NAME`, `FILE_TYPE`, `DOCUMENT_TYPE`, `REF_DESCR`, `DOC_METADATA`, … | the new document |
 * | `EXTRACT_SELECTED_DOCUMENT` | `FILE_NAME`, `FILE_TYPE` and `FILE_TYPE11` (the same), `DOCUMENT_TYPE`, the file | what it says: a JSON object of texts |
 * | `LIBRARY_DOCUMENTS` | `FILE_TYPES`: "'USDZ','DAE'", empty for all | documents of the content library, as JSON: `LibraryEntry[]` |
 * | `SAVE_TRAN_LIKN` | `data`: `DocumentLink` | the document, which now belongs to this record too |
 * | `REMOVE_ATTACHMENT` | `DOC_ID` | `deletedAnswer` |
 * | `UPDATE_DOC_METADATA` | `DOC_ID`, `DOC_METADATA`, `REF_DESCR` | "Success" |
 * | `SAVE_USER_DOC` | `DATA`: the document's id, name and type | "Success" |
 * | `SAVE_DOC_USAGE_DATA` | `data`: `UsageRecord` | "Success" |
 * | `GET_DOC_USAGE_DATA` | `DOC_IDS` | `DocumentUsage`, or a `ViewingList` |
 * | `GET_DOC_USAGE` | `DOC_ID` | `DocumentUsage` |
 * | `GET_REGISTERED_DEVICE` | | names of the user's devices; empty without one |
 * | `SEND_PUSH_NOTIFICATION` | `DOC_TYPE_ATTACH` | what was sent to the device that is to take a picture; empty if nothing |
 *
 * Settled: `UPLOAD_ID` names one file of one device. Where an answer is lost the device repeats the request, and the
 * suite takes the file once and answers as it did then. A new record has no id yet: its documents are uploaded under an
 * id of the editor's own, which the record's attachment column carries. From the save on, both ids lead to them.
 */
export const documentServlet = 'WebQXTDocumentHandlerServlet';
export const viewerServlet = 'DocumentViewerServlet';

/** Parameters of the request for a document's file. Some callers add further ones. */
export const documentRequest = (id: string, type: string) => ({ ACTION: 'GET_DOCUMENT', DOC_ID: id, DOC_TYPE: type });

/** A document, as the suite describes it. Elements that are not listed here are kept as they came. */
export interface DocumentEntry {
  id: string;
  name: string;
  /** The name's extension. */
  fileType: string;
  /** Slot that the document fills: "Delivery note", "Passport". */
  docType: string;
  isDeleted: boolean;
  description: string;
  /** In the pattern of `documentDatePattern`. */
  createdAt: string;
  createdBy: string;
  /** Values of the document type's own fields: `{"Detail1": {…}}`, or empty. */
  metadata: string;
  /** Pages to show, "1,3-5"; empty for all. */
  pages: string;
}

/**
 * Document type of the picture that a record has of its own; it has at most one. `CustomMenuImageServlet` answers with
 * this picture, or else with the record's initials. Its parameters:
 *
 * - `object`: the record's object. Where it is missing, `objName` names the object whose form shows the picture.
 * - `fldValue`: the record's key, or the text beside which a list shows the picture.
 */
export const recordPicture = 'Icon';

/** The pattern of `DocumentEntry.createdAt`. */
export const documentDatePattern = 'dd-MMM-yyyy HH:mm:ss';

const elements: Record<Exclude<keyof DocumentEntry, 'id' | 'isDeleted'>, string> = {
  name: 'Name',
  fileType: 'Type',
  docType: 'docTypeAttach',
  description: 'refDescr',
  createdAt: 'Created_Date',
  createdBy: 'Created_By_Name',
  metadata: 'docMetaData',
  pages: 'Page_Info',
};
const texts = Object.entries(elements) as [keyof typeof elements, string][];

export const blankDocument: DocumentEntry = {
  id: '', name: '', fileType: '', docType: '', isDeleted: false, description: '', createdAt: '', createdBy: '',
  metadata: '', pages: '',
}; // prettier-ignore

const writeDocument = ({ id, isDeleted, ...columns }: DocumentEntry): string => {
  const children = texts.map(([name, element]) => xmlElement(element, {}, columns[name]));
  const mark = xmlElement('DeleteFlag', {}, isDeleted ? 'Y' : 'N');
  return xmlElement('ID', { Document_Id: id }, { xml: children.join('') + mark });
};
export const writeDocuments = (documents: DocumentEntry[]): string =>
  `<Document>${documents.map(writeDocument).join('')}</Document>`;

const members = new Map<string, keyof typeof elements>(texts.map(([name, element]) => [element, name]));

/** Reads a document. It looks at each child element only once, because a record may have hundreds of documents. */
function readDocument(element: Element): DocumentEntry {
  const entry = { ...blankDocument, id: element.getAttribute('Document_Id') ?? '' };
  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    const { tagName } = child;
    const member = members.get(tagName);
    if (member) entry[member] = checkNull(child.textContent) || entry[member];
    else if (tagName === 'Created_By') entry.createdBy ||= checkNull(child.textContent);
    else if (tagName === 'DeleteFlag') entry.isDeleted = checkNull(child.textContent).toUpperCase() === 'Y';
  }
  const { name } = entry;
  if (!entry.fileType && name.includes('.')) entry.fileType = name.slice(name.lastIndexOf('.') + 1);
  return entry;
}

/**
 * Reads the documents of a record, in the order of the answer. Throws when the text is no XML. Pages outside the app
 * may have an older `Array.from`, which takes no function.
 */
export const readDocuments = (text: string): DocumentEntry[] =>
  [...parseXml(text).getElementsByTagName('ID')].map(readDocument);

/** A slot for documents of one kind, with how many it takes and has. */
export interface DocumentType {
  docType: string;
  minAttachmentRequired: number;
  /** 0: as many as one likes. */
  maxAttachmentAllowed: number;
  attached: number;
  /** Names of the content types that it takes. */
  contentType: string[];
  /** JSON text whose `Details` are the type's own fields: `DocumentField`. */
  metaDataDef?: string;
}
export interface DocumentConfiguration {
  docTypes: DocumentType[];
  /** In a failed answer only. */
  EXCEPTION?: string;
}

/** A field that documents of one type have: a text, a date, or a text that is looked up. */
export interface DocumentField {
  name: string;
  label: string;
  type: 'text' | 'date' | 'lookup';
  /** Name of the look-up. */
  lookup?: string;
}

/** Reads the configuration from the server's JSON. */
export const readDocumentConfiguration = (json: string): DocumentConfiguration =>
  completeRecord(
    {
      docTypes: [
        {
          docType: '',
          minAttachmentRequired: 0,
          maxAttachmentAllowed: 0,
          attached: 0,
          contentType: [''],
          metaDataDef: '',
        },
      ],
    },
    JSON.parse(json),
  );

export interface FileRestrictions {
  /** In megabytes; fractions are allowed. */
  MAX_FILE_SIZE?: number;
  FILE_NAME_LENGTH?: number;
  /** Characters that no file name may hold. */
  RESTRICT_SPECIAL_CHAR?: string;
  /** "Y": a document may have a last day. */
  Track_validity?: string;
  /** "Y": the user who adds a document decides whether it may be downloaded. */
  Allow_download?: string;
}

/** Reads the restrictions from the server's JSON. */
export const readFileRestrictions = (json: string): FileRestrictions =>
  completeRecord(
    { MAX_FILE_SIZE: 0, FILE_NAME_LENGTH: 0, RESTRICT_SPECIAL_CHAR: '', Track_validity: '', Allow_download: '' },
    JSON.parse(json),
  );

/** A document of the content library, on its way to a record. */
export interface DocumentLink {
  docId: string;
  refSer: string;
  refId: string;
  documentType: string;
  fileType: string;
  fileName: string;
  refDescr: string;
}

const deleted = 'Deleted Successfully';
const notDeleted = 'Deleted Failure';
export const deletedAnswer = (isDeleted: boolean): string =>
  `<Root>${xmlElement('Detail', {}, isDeleted ? deleted : notDeleted)}</Root>`;
/** Whether an answer says that a document is deleted. Undefined for other answers: then the record's list tells it. */
export const readDeletion = (text: string): boolean | undefined =>
  text.includes(deleted) || (text.includes(notDeleted) ? false : undefined);

/** A viewing of a document: the user, the time, and his activities in it. */
export interface UsageRecord {
  USER_ID: string;
  DOC_ID: string;
  DOC_TYPE: string;
  DOC_NAME: string;
  USE_SOURCE: string;
  DEVICE_ID: string;
  DEVICE_TYPE: string;
  /** JSON text of the position: `lat`, `long`, `alt`; "{}" where none is known. */
  ACC_LOCATION: string;
  /** JSON text of the device's activity log. */
  USAGE_DETAIL_DATA?: string;
}

export interface UsageVisit {
  /** Milliseconds since 1970. */
  START_TIME: number;
  END_TIME: number;
  /** A name, ":" and the time in milliseconds since 1970. */
  ACTIVITIES?: string[];
}
export interface DocumentUsage {
  DOC_ID?: string;
  DOC_NAME: string;
  /** Viewings by user id. */
  DATA: Record<string, { NAME: string; USAGE_DATA: UsageVisit[] }>;
}

/** One viewing of a document. */
export interface Viewing {
  USER_ID: string;
  USER_NAME: string;
  DOC_NAME: string;
  /** Milliseconds since 1970. */
  START_TIME: number;
  END_TIME: number;
  /** Milliseconds. */
  TOTAL_TIME: number;
  FILE_TYPE: string;
  /** Activities of the user in a film or an archive, numbered from "1": the name of an event with its time. */
  DETAIL_USAGE_DATA?: Record<string, Record<string, number | string>>;
}
export interface ViewingList {
  DATA: Viewing[];
}

/** Members of these answers that are numbers: see `parseRecords`. */
const usageNumbers = ['START_TIME', 'END_TIME', 'TOTAL_TIME'];

/** Reads who has viewed a document. Throws if the answer does not tell it. */
export function readUsage(text: string): DocumentUsage {
  const usage = parseRecords(text, usageNumbers) as Partial<DocumentUsage>;
  if (usage.DATA === undefined) throw new Error('The answer has no data.');
  const users = Object.entries(usage.DATA).map(([id, user]) => {
    const visits = (user.USAGE_DATA || []).map((visit) => ({ ...visit, ACTIVITIES: visit.ACTIVITIES || [] }));
    return [id, { ...user, USAGE_DATA: visits }];
  });
  return { ...usage, DOC_NAME: usage.DOC_NAME ?? '', DATA: Object.fromEntries(users) as DocumentUsage['DATA'] };
}

/** Reads the viewings of documents from a `DocumentUsage` or a `ViewingList`. */
export function readViewings(text: string): Viewing[] {
  const list = (parseRecords(text, usageNumbers) as ViewingList).DATA;
  if (Array.isArray(list)) return list;
  const { DOC_NAME, DATA } = readUsage(text);
  const FILE_TYPE = DOC_NAME.slice(DOC_NAME.lastIndexOf('.') + 1);
  return Object.entries(DATA).flatMap(([USER_ID, { NAME: USER_NAME, USAGE_DATA }]) =>
    USAGE_DATA.map(({ START_TIME, END_TIME, ACTIVITIES = [] }) => {
      const events = ACTIVITIES.map((activity, index) => {
        const [name = '', at = ''] = activity.split(':');
        return [String(index + 1), { [name]: at }] as const;
      });
      const TOTAL_TIME = END_TIME - START_TIME;
      const viewing = { USER_ID, USER_NAME, DOC_NAME, START_TIME, END_TIME, TOTAL_TIME, FILE_TYPE };
      return { ...viewing, DETAIL_USAGE_DATA: Object.fromEntries(events) };
    }),
  );
}
