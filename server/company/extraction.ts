import type { ExtractionTemplate, RowValues } from '../../src/contract/index.ts';
import { findDocument, type StoredDocument } from './documents.ts';
import { readPdfLines } from './files/read.ts';
import type { Company } from './index.ts';

type Lines = ReturnType<typeof readPdfLines>;

/** Rows of a document that a user has checked and sent to be booked. */
interface ReceivedRows {
  docName: string;
  rows: RowValues[];
}

interface ExtractionStore {
  /** Templates by the text with which the names of a sender's documents begin. */
  templates: Map<string, ExtractionTemplate>;
  /** Rows that users have sent, each by the reference of its request. */
  received: Map<string, ReceivedRows>;
}
const stores = new WeakMap<Company, ExtractionStore>();
export function extractionOf(company: Company): ExtractionStore {
  const store = stores.get(company) ?? { templates: new Map(), received: new Map() };
  stores.set(company, store);
  return store;
}

/** Texts by which the extraction finds values without a template. The keys are the names of the values. */
interface Vocabulary {
  /** Labels in front of a value. */
  header: Record<string, string[]>;
  /** Titles of a table's columns. */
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

/** The word behind the first of these labels that the text contains. */
function findLabelled(text: string, labels: string[]): string {
  for (const label of labels) {
    const [, value] = new RegExp(`^(?:.*\\s)?${label}:\\s*(\\S+)`, 'm').exec(text) ?? [];
    if (value) return value;
  }
  return '';
}

/**
 * Rows of a table, which may go on over several pages: lines below one with at least two known column titles, with a
 * value in each column and a figure as their quantity. Undefined if no line has such titles.
 */
function readTable(lines: Lines, words: Vocabulary['lines']): RowValues[] | undefined {
  const nameOf = (title: string) => Object.keys(words).find((name) => words[name]!.includes(title));
  const titleIndex = lines.findIndex((line) => line.filter(({ text }) => nameOf(text)).length > 1);
  if (titleIndex < 0) return undefined;
  const columns = lines[titleIndex]!.flatMap(({ text, left }) => {
    const name = nameOf(text);
    return name ? [{ name, left }] : [];
  });
  const rows: RowValues[] = [];
  for (const line of lines.slice(titleIndex + 1)) {
    const values = columns.map(({ name, left }) => [name, line.find((piece) => piece.left === left)?.text ?? '']);
    const row = Object.fromEntries(values) as RowValues;
    const isFigure = /^[\d.,]+$/.test(row.quantity ?? row.totqty ?? '');
    if (isFigure && values.every(([, value]) => value)) rows.push(row);
  }
  return rows;
}

/** Template of a document's sender. The beginning of the document's name identifies the sender. */
const findTemplate = (company: Company, { entry }: StoredDocument) =>
  [...extractionOf(company).templates].find(([name]) => name && entry.name.startsWith(name))?.[1];

async function readLines({ entry, content }: StoredDocument): Promise<Lines> {
  const type = entry.fileType.toLowerCase();
  if (type === 'pdf') return readPdfLines(await content());
  const text = type === 'txt' ? new TextDecoder().decode(await content()) : '';
  return text.split('\n').map((line) => [{ text: line.trim(), left: 0, bottom: 0 }]);
}

/**
 * Values of a document. They are found by the vocabulary, and by the templates that users have saved. An invoice
 * without a readable table, a picture for instance, gets one empty row that the user fills in. `objName` is empty for
 * invoices.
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
