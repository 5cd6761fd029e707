import type { ExtractionTemplate, RowValues } from '../../src/contract/index.ts';
import { findDocument, type StoredDocument } from './documents.ts';
import { readPdfLines } from './files/read.ts';
import type { Company } from './index.ts';

type Lines = ReturnType<typeof readPdfLines>;

interface Received {
  docName: string;
  rows: RowValues[];
}

interface ExtractionStore {
  /** Templates by the text with which the names of a sender's documents begin. */
  templates: Map<string, ExtractionTemplate>;
  /** Rows that users have sent, each by the reference of its request. */
  received: Map<string, Received>;
}
const stores = new WeakMap<Company, ExtractionStore>();
export function extractionOf(company: Company): ExtractionStore {
  const store = stores.get(company) ?? { templates: new Map(), received: new Map() };
  stores.set(company, store);
  return store;
}

/** Labels and column titles that the service knows by itself, by the name of the value. */
interface Vocabulary {
  header: Record<string, string[]>;
  lines: Record<string, string[]>;
}
const invoiceWords: Vocabulary = {
  header: {
    invoice_no: ['Invoice No'],
    invoice_date: ['Invoice Date'],
    due_date: ['Due Date'],
    total: ['Total'],
    currency: ['Currency'],
  },
  lines: {
    item: ['Item', 'Article', 'Code'],
    description: ['Description', 'Text', 'Way'],
    quantity: ['Quantity', 'Pieces', 'Count'],
    rate: ['Price', 'Each', 'Rate'],
    amount: ['Amount', 'Sum', 'Value'],
  },
};
const orderWords: Vocabulary = {
  header: { cust_code: ['Customer'], cust_pord: ['Order No'], pord_date: ['Order Date'] },
  lines: { item_code: ['Item'], totqty: ['Quantity'] },
};

const textOf = (line: Lines[number]) => line.map(({ text }) => text).join(' ');

function findLabelled(text: string, labels: string[]): string {
  for (const label of labels) {
    const [, value] = new RegExp(`^(?:.*\\s)?${label}:\\s*(\\S+)`, 'm').exec(text) ?? [];
    if (value) return value;
  }
  return '';
}

/** Rows below a line that has the titles of at least two columns, up to the first line that is no row. */
function readTable(lines: Lines, words: Vocabulary['lines']): RowValues[] | undefined {
  const nameOf = (title: string) => Object.keys(words).find((name) => words[name]!.includes(title));
  const at = lines.findIndex((line) => line.filter(({ text }) => nameOf(text)).length > 1);
  if (at < 0) return undefined;
  const columns = lines[at]!.flatMap(({ text, left }) => {
    const name = nameOf(text);
    return name ? [{ name, left }] : [];
  });
  const rows: RowValues[] = [];
  for (const line of lines.slice(at + 1)) {
    const values = columns.map(({ name, left }) => [name, line.find((piece) => piece.left === left)?.text ?? '']);
    if (values.some(([, value]) => !value)) break;
    rows.push(Object.fromEntries(values) as RowValues);
  }
  return rows;
}

/** Template of the sender, who is recognised by the beginning of the document's name. */
const findTemplate = (company: Company, { entry }: StoredDocument) =>
  [...extractionOf(company).templates].find(([name]) => name && entry.name.startsWith(name))?.[1];

async function readLines({ entry, content }: StoredDocument): Promise<Lines> {
  const type = entry.fileType.toLowerCase();
  if (type === 'pdf') return readPdfLines(await content());
  const text = type === 'txt' ? new TextDecoder().decode(await content()) : '';
  return text.split('\n').map((line) => [{ text: line.trim(), left: 0, height: 0 }]);
}

/**
 * Values of a document: what the service knows by itself, and what users have taught it. An invoice whose rows it does
 * not find, as in a picture, gets an empty one to be filled in.
 */
export async function extract(company: Company, docId: string, objName: string): Promise<object | undefined> {
  const document = findDocument(company, docId);
  if (!document) return undefined;
  const lines = await readLines(document);
  const text = lines.map(textOf).join('\n');
  const words = objName ? orderWords : invoiceWords;
  const header: RowValues = objName ? {} : { issuer: lines[0] ? textOf(lines[0]) : '' };
  for (const [name, labels] of Object.entries(words.header)) header[name] = findLabelled(text, labels);
  for (const { regularExp, regularExpLabel } of findTemplate(company, document)?.fields ?? []) {
    const [, value] = new RegExp(regularExp).exec(text) ?? [];
    if (value) header[regularExpLabel] = value.trim();
  }
  const blank = objName ? [] : [Object.fromEntries(Object.keys(words.lines).map((name) => [name, '']))];
  return { ...header, lines: readTable(lines, words.lines) ?? blank };
}
