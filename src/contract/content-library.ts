import { nullToEmpty } from '../base/index.ts';

/**
 * The content library: documents that the suite keeps for its users, and the transactions that they belong to.
 *
 * | request | answers |
 * | --- | --- |
 * | `GET ContentLibraryServlet` | `ContentAnswer`: also the data source of dashboards |
 * | `POST contentLibraryPath` + "pin", "deactivate" | `ContentResult` |
 * | `GET …objects?docId` | objects that the document may be associated with: `AssocObject[]` |
 * | `GET …transactions?docId&refSer` | transactions that it is associated with: `AssocTransaction[]` |
 * | `GET …search?refSer&text` | transactions that suit a text: `AssocTransaction[]` |
 * | `GET …link?kind&objName` | `LinkAnswer`: how a new transaction opens |
 * | `GET …transaction?docId&docType&refSer&linkKey&tableName&tranIdCol&tranId` | `TransactionDetail` |
 * | `POST …association` | `ContentResult`, for an `AssociationChange` |
 * | `GET extractedFiles/ID/ID.json` | what was read out of a document: a JSON object of texts |
 *
 * Settled: a change that the suite refuses has the `status` "failure" and an `error` for the user. An association
 * counts as saved only with the `status` "success".
 */
/** The record to which all documents of the library belong. */
export const contentLibrary = { objName: 'content_library', refSer: 'COLPST', refId: 'TRD' };
export const contentLibrarySource = 'ContentLibraryServlet';
export const contentLibraryPath = 'rest/contentLibrary/';

/** A kind of transaction that a document belongs to. */
export interface ContentReference {
  /** Reference series of the object. */
  refSer: string;
  /** Name of that object, with "_" in place of blanks; empty where the suite has none. */
  refSerDescr: string;
}

/** A document of the library. */
export interface ContentRecord {
  docId: string;
  /** Name of the file. */
  docName: string;
  docType: string;
  shDescr: string;
  /** May hold tags: "#spring". */
  descr: string;
  /** 0 where it is not known. */
  docPages: number;
  pinned: 'Y' | 'N';
  /** JSON text of the values that were read out of the document; empty without any. */
  extractedData: string;
  REFERENCES: ContentReference[];
  /** In the pattern of `documentDatePattern`. */
  createdAt: string;
  createdBy: string;
  /** Whether the document belongs to another user, who shares it. */
  isShared: boolean;
  /** Whether the user may see the document in the list, but not open it. */
  isLocked: boolean;
}

/** Documents of the library that the user gets to see. */
export interface ContentData {
  userDocContents: ContentRecord[];
}
/** A document as the suite writes it. Any member may be missing. */
type WrittenContent = Partial<Omit<ContentRecord, 'REFERENCES'>> & { REFERENCES?: Partial<ContentReference>[] };
export interface ContentAnswer {
  result?: { status?: string; message?: string };
  data?: { userDocContents?: WrittenContent[] };
  /** "A" associates documents, "D" deactivates them, "I" imports orders. */
  user_rights?: string;
}

/** Reads documents. Members that the answer lacks become empty. */
export const readContents = (data: ContentAnswer['data']): ContentData => ({
  userDocContents: (data?.userDocContents ?? []).map((document) => ({
    docId: nullToEmpty(document.docId),
    docName: nullToEmpty(document.docName),
    docType: nullToEmpty(document.docType),
    shDescr: nullToEmpty(document.shDescr),
    descr: nullToEmpty(document.descr),
    docPages: Number(document.docPages) || 0,
    pinned: document.pinned === 'Y' ? 'Y' : 'N',
    extractedData: nullToEmpty(document.extractedData),
    REFERENCES: (document.REFERENCES ?? []).map(({ refSer, refSerDescr }) => ({
      refSer: nullToEmpty(refSer),
      refSerDescr: nullToEmpty(refSerDescr),
    })),
    createdAt: nullToEmpty(document.createdAt),
    createdBy: nullToEmpty(document.createdBy),
    isShared: Boolean(document.isShared),
    isLocked: Boolean(document.isLocked),
  })),
});

export interface ContentResult {
  status: string;
  error?: string;
}

/** An object whose transactions may have documents of the library. */
export interface AssocObject {
  /** May begin with "w_", in any letter case. */
  obj_name: string;
  title: string;
  ref_ser: string;
  /** Column of the transaction's id. */
  trand_id_col: string;
  table_name: string;
  /** How many transactions the document belongs to. */
  ref_ser_count: number;
  /** Whether orders can be made from the values that were read out of the document. */
  takesOrders?: boolean;
}

/** Returns the object's name as links and menus have it: "sales_order" for "W_sales_order". */
export const objNameOf = ({ obj_name }: Pick<AssocObject, 'obj_name'>): string =>
  obj_name.toLowerCase().replace(/^w_/, '');

/** Pages of a document as sequences, "1,3-5"; empty for none. */
export interface PageInfo {
  selectedPages: string;
  importantPages: string;
}

/** A transaction that a document belongs to, or may belong to. */
export interface AssocTransaction {
  /** Markup that shows the transaction, its values filled in. */
  template: string;
  '@ref_id': string;
  '@page_info'?: PageInfo;
}

/** How a new transaction for the document opens: the link that leads to its editor. */
export interface LinkAnswer {
  result: string;
  error?: string;
  link?: { LinkType: string; LinkTitle: string; TargetObject: string };
}
/** The answer to a request for one transaction. */
export interface TransactionDetail {
  result: string;
  error?: string;
  detail?: AssocTransaction;
}

/** Transactions that a document is to belong to, or no longer. */
export interface AssociationChange {
  doc_id: string;
  ref_ser: string;
  doc_type_attach: string;
  update_data_arr: AssociatedPages[];
  insert_data_arr: AssociatedPages[];
  delete_data_arr: { ref_id: string }[];
}
/** The pages of the document that belong to a transaction. */
export interface AssociatedPages {
  ref_id: string;
  '@page_info': PageInfo;
}

/** Returns the page numbers of a sequence ("1,3-5") in ascending order, without invalid parts. */
export function readPages(sequence: string): number[] {
  const pages = sequence.split(',').flatMap((part) => {
    const [first = 0, last = first] = part.split('-').map(Number);
    return first > 0 && last >= first && last < 100_000
      ? Array.from({ length: last - first + 1 }, (_, index) => first + index)
      : [];
  });
  return [...new Set(pages)].sort((one, other) => one - other);
}

/**
 * Writes pages as a sequence. Only a PDF has ranges, because each part of an archive's sequence stands for one file.
 */
export function writePages(pages: readonly number[], fileType: string): string {
  if (fileType !== 'pdf') return pages.join(',');
  const ranges: [first: number, last: number][] = [];
  for (const page of pages) {
    const range = ranges.at(-1);
    if (range?.[1] === page - 1) range[1] = page;
    else ranges.push([page, page]);
  }
  return ranges.map(([first, last]) => (first === last ? first : `${first}-${last}`)).join(',');
}

/** Counts the pages of a sequence. Documents that are neither "pdf" nor "zip" have none. */
export function countPages(sequence: string, fileType: string): number {
  const parts = sequence.split(',').filter(Boolean);
  if (fileType === 'zip') return parts.length;
  if (fileType !== 'pdf') return 0;
  return parts.reduce((count, part) => {
    const [first, last = first] = part.split('-').map(Number);
    return count + last! - first! + 1;
  }, 0);
}

/** Returns the type of a document's file: "pdf" for "Brochure.PDF". */
export const fileTypeOfContent = ({ docName }: Pick<ContentRecord, 'docName'>): string =>
  docName.includes('.') ? docName.slice(docName.lastIndexOf('.') + 1).toLowerCase() : '';

/** Whether pages of a document can be chosen. A PDF has its own count of pages, an archive needs `docPages`. */
export const hasPages = (content: Pick<ContentRecord, 'docName' | 'docPages'>): boolean => {
  const fileType = fileTypeOfContent(content);
  return fileType === 'pdf' || (fileType === 'zip' && content.docPages > 0);
};

/** A document that the user may add to a record; see `LIBRARY_DOCUMENTS` in `documents.ts`. */
export interface LibraryEntry {
  /** File name. */
  name: string;
  desc: string;
  /** In bytes. */
  size: number;
  docId: string;
}
