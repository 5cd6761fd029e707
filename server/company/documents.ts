import { formatDate } from '../../src/base/index.ts';
import { blankDocument, contentLibrary, type DocumentEntry, type PageInfo } from '../../src/contract/index.ts';
import { brandFiles } from './brands.ts';
import { courseFiles } from './course-files.ts';
import film from './files/unloading-bay.mp4?inline';
import { paintPicture, writePdf, writeZip } from './files/write.ts';
import type { Company } from './index.ts';
import { libraryFiles } from './library-files.ts';
import { findObject, findRecord, headOf } from './records.ts';

type Content = Uint8Array<ArrayBuffer>;

export interface StoredDocument {
  entry: DocumentEntry;
  /** Records that it belongs to, each as its object's name, "/" and reference id: "sales_order/SO-1140". */
  recordPaths: string[];
  /** Pages that a record shows, by its path. A record that is missing here shows all pages. */
  pagesByRecord?: Record<string, PageInfo>;
  /** Returns the file's content, which is created on request. */
  content: () => Content | Promise<Content>;
}

/** Documents of the company, with the files that users upload and the times at which documents were viewed. */
export interface DocumentStore {
  documents: StoredDocument[];
  /** Uploaded files that do not belong to a record yet, by upload id. */
  uploads: Map<string, File>;
  /** Answers by upload id. A device that got no answer asks again, and gets the same one. */
  answersByUpload: Map<string, string>;
  /** Pictures that users have of themselves, by file name. */
  userImages: Map<string, File>;
  /** Number of the newest document. */
  counter: number;
  /** Viewings. `start` and `end` are in milliseconds; `activities` tells what the user did: "pause:1798761620000". */
  usage: { docId: string; name: string; userId: string; start: number; end: number; activities: string[] }[];
}

const stores = new WeakMap<Company, DocumentStore>();

// Durations in milliseconds.
const seconds = (count: number) => count * 1000;
const minutes = (count: number) => seconds(60 * count);
const hours = (count: number) => minutes(60 * count);

/** Viewings of the price list and the film of order SO-1140. `start` is the time of the first one. */
const viewings = (start: number): DocumentStore['usage'] => {
  const priceListFile = { docId: 'D2', name: 'price-list.pdf', activities: [] };
  const filmFile = { docId: 'D5', name: 'unloading-bay.mp4' };
  const viewing = (userId: string, delay: number, duration: number) => ({
    userId,
    start: start + delay,
    end: start + delay + duration,
  });
  const activities = [`start:${start}`, `pause:${start + seconds(20)}`, `end:${start + seconds(45)}`];
  return [
    { ...priceListFile, ...viewing('OMAR', 0, seconds(125)) },
    { ...priceListFile, ...viewing('OMAR', minutes(10), seconds(30)) },
    { ...priceListFile, ...viewing('ASHA', minutes(15), seconds(42)) },
    { ...filmFile, ...viewing('ASHA', 0, seconds(45)), activities },
  ];
};
const bytesOf = (text: string): Content => new TextEncoder().encode(text);

const price = (line: number) => (line * 1.25 + 3).toFixed(2);
const priceList = () =>
  writePdf(
    'Price list',
    Array.from({ length: 200 }, (_, page) =>
      Array.from({ length: 36 }, (__, line) => `Item ${page * 36 + line + 1}     ${price(line)}`),
    ),
  );

const slides = ['Fresh from the mill', 'Delivered in 24 hours', 'One price for all depots'];
const presentation = Object.fromEntries(
  slides.map((title, index) => [
    index ? `slide${index + 1}.html` : 'index.html',
    `<!doctype html><meta name="viewport" content="width=device-width"><title>${title}</title>` +
      '<body style="margin:0;display:grid;place-items:center;height:100vh;font:600 28px sans-serif;background:#e8f0fd">' +
      `<a style="color:#1a63d6" href="${index === slides.length - 1 ? 'index' : `slide${index + 2}`}.html">${title}</a>`,
  ]),
);

/** Content of the sample film. */
const clip = () => Uint8Array.from(atob(film.slice(film.indexOf(',') + 1)), (byte) => byte.charCodeAt(0));

const note = 'Deliver before nine.\nThe gate at the back opens at seven.';
/** Documents of order SO-1140, one of each kind of file. */
const orderDocuments: [name: string, docType: string, description: string, content: StoredDocument['content']][] = [
  ['delivery-note.png', 'Delivery note', 'Signed by the depot', () => paintPicture(4000, 3000, 2)],
  ['price-list.pdf', 'Other documents', '', priceList],
  ['Terms & Conditions.odt', 'Other documents', '', () => writeZip({ 'content.xml': `<p>${note}</p>` })],
  ['presentation.zip', 'Other documents', 'For the buyer', () => writeZip(presentation)],
  ['unloading-bay.mp4', 'Other documents', '', clip],
  ['gate.txt', 'Other documents', '', () => bytesOf(note)],
  ['second-page.png', 'Delivery note', '', () => paintPicture(1200, 1600, 5)],
];

export function documentsOf(company: Company): DocumentStore {
  let store = stores.get(company);
  if (!store) {
    const documents = orderDocuments.map(([name, docType, description, content], index) => ({
      entry: documentEntry(
        `D${index + 1}`,
        name,
        docType,
        'Omar Haddad',
        { description },
        new Date(Date.now() - hours(30)),
      ),
      recordPaths: ['sales_order/SO-1140'],
      content,
    }));
    const brandPresentations = brandFiles(clip).map(({ id, name, content }) => ({
      entry: documentEntry(id, name, 'Presentation', 'Omar Haddad'),
      recordPaths: [],
      content,
    }));
    const lessons = courseFiles.map(({ id, name, content }) => ({
      entry: documentEntry(id, name, 'Course', 'Omar Haddad'),
      recordPaths: [],
      content,
    }));
    const library = libraryFiles.map(({ id, name, docType, title, recordPaths = [], content }) => ({
      entry: documentEntry(id, name, docType, 'Omar Haddad', { description: title }),
      recordPaths: [`${contentLibrary.objName}/${contentLibrary.refId}`, ...recordPaths],
      content,
    }));
    stores.set(
      company,
      (store = {
        documents: [...documents, ...brandPresentations, ...lessons, ...library],
        uploads: new Map(),
        userImages: new Map(),
        answersByUpload: new Map(),
        counter: documents.length,
        usage: viewings(Date.now() - hours(20)),
      }),
    );
  }
  return store;
}

export const documentEntry = (
  id: string,
  name: string,
  docType: string,
  createdBy: string,
  more: Partial<DocumentEntry> = {},
  at = new Date(),
): DocumentEntry => ({
  ...blankDocument,
  id,
  name,
  fileType: name.slice(name.lastIndexOf('.') + 1),
  docType,
  createdBy,
  createdAt: formatDate(at, 'dd-MMM-yyyy HH:mm:ss'),
  ...more,
});

/** Column with the reference id under which a record's documents were uploaded, before the record had a key. */
const attachmentColumn = (company: Company, objName: string) =>
  findObject(company, objName)?.forms[0]?.columns.find(({ edit }) => edit === 'attach')?.name;

/** All paths under which a record's documents may be filed. */
export function recordPathsOf(company: Company, objName: string, refId: string): string[] {
  const column = attachmentColumn(company, objName);
  const record = findRecord(company, objName, refId);
  const uploadedUnder = (column && record && headOf(record)[column]) || refId;
  return [...new Set([refId, uploadedUnder])].map((id) => `${objName}/${id}`);
}

export function listDocuments(company: Company, objName: string, refId: string): StoredDocument[] {
  const paths = recordPathsOf(company, objName, refId);
  return documentsOf(company).documents.filter(({ recordPaths }) => recordPaths.some((path) => paths.includes(path)));
}

export const findDocument = (company: Company, id: string): StoredDocument | undefined =>
  documentsOf(company).documents.find(({ entry }) => entry.id === id);
