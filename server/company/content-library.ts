import { escapeHtml } from '../../src/base/index.ts';
import {
  contentLibrary,
  objNameOf,
  type AssocObject,
  type AssocTransaction,
  type AssociationChange,
  type ContentRecord,
  type LibraryEntry,
  type PageInfo,
} from '../../src/contract/index.ts';
import { documentsOf, recordPathsOf, type StoredDocument } from './documents.ts';
import { findObject, findRecord, headOf, matches, recordsOf, rightsOf, type Company, type User } from './index.ts';
import { libraryFiles } from './library-files.ts';

type LibraryObject = Omit<AssocObject, 'title' | 'ref_ser_count'>;

/** Objects whose records users can link with documents of the library. */
const linkableObjects: LibraryObject[] = [
  {
    obj_name: 'W_SALES_ORDER',
    ref_ser: 'S-ORD',
    trand_id_col: 'order_no',
    table_name: 'sorder',
    takesOrders: true,
  },
  {
    obj_name: 'W_VISIT',
    ref_ser: 'VISIT',
    trand_id_col: 'visit_no',
    table_name: 'strg_meet',
  },
];
/** Columns that describe a transaction in lists, by the object's series. The first one is the heading. */
const describingColumns: Record<string, string[]> = {
  'S-ORD': ['cust_name', 'order_no', 'order_date', 'total'],
  VISIT: ['cust_name', 'visit_no', 'event_date'],
};
const findBySeries = (refSer: string) => linkableObjects.find(({ ref_ser }) => ref_ser === refSer);

interface LibraryStore {
  /** Ids of the documents that a user has pinned, by user code. */
  pinned: Map<string, Set<string>>;
  /** Ids of the documents that were taken out of the library. */
  deactivated: Set<string>;
}
const stores = new WeakMap<Company, LibraryStore>();
function storeOf(company: Company): LibraryStore {
  const store = stores.get(company) ?? { pinned: new Map(), deactivated: new Set() };
  stores.set(company, store);
  return store;
}

/** Record path of the library's own documents: see `StoredDocument.recordPaths`. */
const libraryPath = `${contentLibrary.objName}/${contentLibrary.refId}`;

/** Documents of the library, newest first. */
const libraryDocuments = (company: Company): StoredDocument[] =>
  documentsOf(company)
    .documents.filter(
      ({ entry, recordPaths }) => recordPaths.includes(libraryPath) && !storeOf(company).deactivated.has(entry.id),
    )
    .reverse();

const recordPathOf = ({ obj_name }: LibraryObject, refId: string) => `${objNameOf({ obj_name })}/${refId}`;

/**
 * Keys of the object's records that a document belongs to. A document that was added to a new record is still filed
 * under the id that the record had then, so that id is translated into the key.
 */
function refIdsOf(company: Company, { recordPaths }: StoredDocument, object: LibraryObject): string[] {
  const objName = objNameOf(object);
  const ids = recordPaths
    .filter((path) => path.startsWith(recordPathOf(object, '')))
    .map((path) => {
      const id = path.slice(recordPathOf(object, '').length);
      if (findRecord(company, objName, id)) return id;
      const keys = recordsOf(company, objName).map(([head]) => head!.dbId);
      return keys.find((key) => recordPathsOf(company, objName, key).includes(path));
    });
  return [...new Set(ids.filter((id) => id !== undefined))];
}

const titleOf = (company: Company, object: LibraryObject) =>
  findObject(company, objNameOf(object))?.title ?? object.obj_name;

/** Number of pages of a PDF; 0 for other files. The sample files have their number in `libraryFiles`. */
async function countPdfPages(document: StoredDocument): Promise<number> {
  if (document.entry.fileType.toLowerCase() !== 'pdf') return 0;
  const text = new TextDecoder('latin1').decode(await document.content());
  return text.match(/\/Type\s*\/Page\b/g)?.length ?? 0;
}

/** All documents as the library's own screen shows them, with the user's pins. */
export const listContents = (company: Company, user: User): Promise<ContentRecord[]> =>
  Promise.all(
    libraryDocuments(company).map(async (document) => {
      const { id, name, docType, description, createdAt, createdBy } = document.entry;
      const file = libraryFiles.find((one) => one.id === id);
      return {
        docId: id,
        docName: name,
        docType: docType || 'Content Library',
        shDescr: file?.title ?? (description || name),
        descr: file?.descr ?? description,
        docPages: file?.pages ?? (await countPdfPages(document)),
        pinned: storeOf(company).pinned.get(user.code)?.has(id) ? 'Y' : 'N',
        extractedData: file?.extracted ? JSON.stringify(file.extracted) : '',
        REFERENCES: linkableObjects
          .filter((object) => refIdsOf(company, document, object).length)
          .map((object) => ({ refSer: object.ref_ser, refSerDescr: titleOf(company, object).replaceAll(' ', '_') })),
        createdAt,
        createdBy,
        isShared: Boolean(file?.isShared),
        isLocked: Boolean(file?.isLocked),
      };
    }),
  );

/** Documents that users can add to a record from the library. */
export const listAddable = (company: Company): Promise<LibraryEntry[]> =>
  Promise.all(
    libraryDocuments(company)
      .filter(({ entry }) => !libraryFiles.find(({ id }) => id === entry.id)?.isLocked)
      .map(async ({ entry, content }) => {
        const file = libraryFiles.find(({ id }) => id === entry.id);
        return {
          docId: entry.id,
          name: entry.name,
          desc: file?.title ?? entry.description,
          size: (await content()).length,
        };
      }),
  );

export const findInLibrary = (company: Company, docId: string): StoredDocument | undefined =>
  libraryDocuments(company).find(({ entry }) => entry.id === docId);

export function pin(company: Company, user: User, docId: string, isPinned: boolean): void {
  const { pinned } = storeOf(company);
  const own = pinned.get(user.code) ?? new Set();
  pinned.set(user.code, own);
  if (isPinned) own.add(docId);
  else own.delete(docId);
}
export const deactivate = (company: Company, docId: string): void => void storeOf(company).deactivated.add(docId);

export const listObjects = (company: Company, user: User, document: StoredDocument): AssocObject[] =>
  linkableObjects
    .filter((object) => rightsOf(findObject(company, objNameOf(object))!, user))
    .map((object) => ({
      ...object,
      title: titleOf(company, object),
      ref_ser_count: refIdsOf(company, document, object).length,
    }));

function transactionCard(company: Company, object: LibraryObject, refId: string): AssocTransaction | undefined {
  const record = findRecord(company, objNameOf(object), refId);
  if (!record) return undefined;
  const head = headOf(record);
  const [name, ...rest] = describingColumns[object.ref_ser]!.map((column) => escapeHtml(head[column] ?? ''));
  const template = `<b>${name}</b><br>${rest.join(' · ')}`;
  return { template, '@ref_id': refId };
}

export function findTransaction(company: Company, refSer: string, refId: string): AssocTransaction | undefined {
  const object = findBySeries(refSer);
  return object && transactionCard(company, object, refId);
}

/** Transactions that the document belongs to, each with its pages. */
export function listTransactions(company: Company, document: StoredDocument, refSer: string): AssocTransaction[] {
  const object = findBySeries(refSer);
  if (!object) return [];
  return refIdsOf(company, document, object).flatMap((refId) => {
    const transaction = transactionCard(company, object, refId);
    return transaction ? [{ ...transaction, '@page_info': document.pagesByRecord?.[recordPathOf(object, refId)] }] : [];
  });
}

/** The 20 newest records that contain the text. */
export function searchTransactions(company: Company, refSer: string, text: string): AssocTransaction[] {
  const object = findBySeries(refSer);
  if (!object) return [];
  return recordsOf(company, objNameOf(object))
    .filter((record) => matches(headOf(record), text))
    .slice(-20)
    .reverse()
    .flatMap(([head]) => transactionCard(company, object, head!.dbId) ?? []);
}

/** Changes the records that a document belongs to. Returns the error, or the empty text after a success. */
export function associate(company: Company, change: AssociationChange): string {
  const { doc_id, ref_ser, insert_data_arr, update_data_arr, delete_data_arr } = change;
  const [document, object] = [findInLibrary(company, doc_id), findBySeries(ref_ser)];
  if (!document || !object) return 'This document is no longer in the library.';
  const saved = [...insert_data_arr, ...update_data_arr];
  if (saved.some(({ ref_id }) => !findRecord(company, objNameOf(object), ref_id)))
    return 'One of the transactions is no longer there.';
  const pages: Record<string, PageInfo> = (document.pagesByRecord ??= {});
  for (const { ref_id, '@page_info': info } of saved) {
    const path = recordPathOf(object, ref_id);
    if (!document.recordPaths.includes(path)) document.recordPaths.push(path);
    pages[path] = info;
  }
  const removed = delete_data_arr.flatMap(({ ref_id }) => recordPathsOf(company, objNameOf(object), ref_id));
  document.recordPaths = document.recordPaths.filter((path) => !removed.includes(path));
  return '';
}
