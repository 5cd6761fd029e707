/*
 * Answers the requests around rows taken from a document. The client asks for the address of the
 * extraction service, reads a document's data there, saves templates of fields, and either uploads
 * rows or turns them into a spreadsheet. Uploads and spreadsheets both receive their rows as XML
 * through `readRows` and refuse an empty list. Uploaded rows go to the company's extraction data,
 * while spreadsheet rows wait in a map of this module until the client fetches the address that it
 * was given.
 */
import writeExcelFile from 'write-excel-file/universal';
import { parseXml, plainNumber } from '../../src/base/index.ts';
import { errorAnswer, extractionServlet, type ExtractionTemplate, type RowValues } from '../../src/contract/index.ts';
import { extract, extractionOf } from '../company/extraction.ts';
import { answerOnce } from '../once.ts';
import type { Call, Conversation } from '../suite.ts';

const servicePath = 'rest/extraction/read';
const sheetPath = 'resource/extracted/';

/**
 * The tag names of a row's child elements become its keys. If a tag occurs twice in a row, the
 * last text wins.
 */
const readRows = (xml: string): RowValues[] =>
  [...parseXml(xml).getElementsByTagName('Detail')].map((row) =>
    Object.fromEntries([...row.children].map(({ tagName, textContent }) => [tagName, textContent ?? ''])),
  );

/** Rows of the spreadsheets that clients can download, by file name. */
const sheets = new Map<string, RowValues[]>();

const noRows = errorAnswer({
  id: 'ROWS',
  message: 'There are no rows to take.',
  description: 'Please check the lines.',
});

/** Error for the first line without a quantity, which could not be booked; the empty text if there is none. */
function findFault(rows: RowValues[]): string {
  const index = rows.findIndex(({ quantity }) => quantity !== undefined && !(Number(plainNumber(quantity)) > 0));
  return index < 0
    ? ''
    : errorAnswer({
        id: 'QUANTITY',
        message: `Line ${index + 1} has no quantity.`,
        description: 'Please enter a number above 0.',
      });
}

export const conversations: Conversation[] = [
  { path: extractionServlet, action: 'GET_EXTRACTION_SERVICE', answer: () => `/tarvex/${servicePath}` },
  {
    path: servicePath,
    async answer({ suite, get }) {
      const data = await extract(suite.company, get('DOC_ID'), get('OBJ_NAME'));
      return data
        ? { type: 'application/json', body: JSON.stringify(data) }
        : errorAnswer({ id: 'DOCUMENT', message: 'This document is no longer there.', description: get('DOC_ID') });
    },
  },
  {
    path: extractionServlet,
    action: 'SAVE_YML_TEMPLATE',
    answer({ suite, body }) {
      const template = JSON.parse(body) as ExtractionTemplate;
      const { templates } = extractionOf(suite.company);
      const names = template.fields.map(({ regularExpLabel }) => regularExpLabel);
      const before = templates.get(template.fileName)?.fields ?? [];
      // Fields are merged by label: with A and B stored and B and C sent, the result is the stored
      // A, then the new B and C.
      const others = before.filter(({ regularExpLabel }) => !names.includes(regularExpLabel));
      templates.set(template.fileName, { ...template, fields: [...others, ...template.fields] });
      return 'Success';
    },
  },
  {
    path: extractionServlet,
    action: 'UPLOAD_DOCUMENT_DETAILS',
    answer(call) {
      const rows = readRows(call.get('DATA'));
      // An empty list has no faulty line, so `findFault` would accept it. It needs its own check.
      const fault = rows.length ? findFault(rows) : noRows;
      if (fault) return fault;
      const { received } = extractionOf(call.suite.company);
      const docName = call.get('DOC_NAME');
      return answerOnce(call, () => {
        // Without a reference the upload gets a random key, as such uploads would otherwise
        // replace each other.
        received.set(call.get('randomStr') || crypto.randomUUID(), { docName, rows });
        return rows.length === 1 ? `1 row of ${docName} is entered.` : `${rows.length} rows of ${docName} are entered.`;
      });
    },
  },
  {
    path: extractionServlet,
    action: 'DOWNLOAD_EXCEL',
    answer({ get }: Call) {
      const rows = readRows(get('DATA'));
      if (!rows.length) return noRows;
      const name = `${crypto.randomUUID()}.xlsx`;
      sheets.set(name, rows);
      return `/tarvex/${sheetPath}${name}`;
    },
  },
  {
    path: sheetPath,
    async answer({ path }) {
      const rows = sheets.get(path.slice(sheetPath.length));
      if (!rows) return { status: 404 };
      // Rows may have different keys. The columns are their union in order of first appearance:
      // rows with a, b and with b, c give a, b, c, and gaps are filled with empty text.
      const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))];
      const file = await writeExcelFile([
        columns.map((value) => ({ value, fontWeight: 'bold' as const })),
        ...rows.map((values) => columns.map((column) => values[column] ?? '')),
      ]).toBlob();
      return {
        type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
        body: new Uint8Array(await file.arrayBuffer()),
      };
    },
  },
];
