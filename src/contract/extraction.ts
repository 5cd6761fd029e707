import { parseAnswer } from './records.ts';
import { nullToEmpty, xmlElement } from '../base/index.ts';
import type { RowValues } from './rows.ts';

/**
 * Values that are read out of documents: `DocumentExtractionServlet`.
 *
 * | ACTION | beside it | answers |
 * | --- | --- | --- |
 * | `GET_EXTRACTION_SERVICE` | | address of the service that reads documents; empty where there is none |
 * | `SAVE_YML_TEMPLATE` | `ExtractionTemplate` as JSON | "Success": a rule takes the place of the field's earlier one, the others stay |
 * | `UPLOAD_DOCUMENT_DETAILS` | `DATA` (`writeDetails`), `DOC_ID`, `DOC_NAME`, `FILE_TYPE` | words for the user |
 * | `DOWNLOAD_EXCEL` | the same | address of a spreadsheet of the rows |
 *
 * The service answers `GET address?DOC_ID&OBJ_NAME` with a JSON object: texts by name, and `lines`, a list of such
 * objects. With an `OBJ_NAME` the names are columns of that object.
 *
 * Settled: the rows of `UPLOAD_DOCUMENT_DETAILS` hold the figures as they stand in the document, "12,5" or "1,250". The
 * suite reads them, because their names do not tell the client which texts are figures and which are codes.
 */
export const extractionServlet = 'DocumentExtractionServlet';

/** Values that were read out of a document. */
export interface ExtractedData {
  header: RowValues;
  /** Missing where the document has none. */
  lines?: RowValues[];
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Returns the values as texts. Nested values are left out, as a field holds one text. */
const textsOf = (values: Record<string, unknown>): RowValues =>
  Object.fromEntries(
    Object.entries(values)
      .filter(([, value]) => typeof value !== 'object' || value === null)
      .map(([name, value]) => [name, nullToEmpty(value)]),
  );

/** Reads the values of a document. An empty text holds none. Throws when the text is no JSON object. */
export function readExtractedData(text: string): ExtractedData {
  const data = parseAnswer(text.trim() || '{}');
  if (!isObject(data)) throw new Error('no values');
  const { lines, ...header } = data;
  return { header: textsOf(header), ...(Array.isArray(lines) && { lines: lines.filter(isObject).map(textsOf) }) };
}

/** Names of values that belong to the whole document only, not to its lines. */
const documentOnlyNames = ['desc', 'issuer', 'currency'];

/** Returns the lines of a document, each with the values of the header that it does not have itself. */
export function rowsOfDocument({ header, lines = [] }: ExtractedData): RowValues[] {
  const shared = Object.fromEntries(Object.entries(header).filter(([name]) => !documentOnlyNames.includes(name)));
  return lines.map((line) => ({ ...shared, ...line }));
}

/** Returns a valid element name for a name of the extraction service. */
const elementName = (name: string) => name.replace(/[^\w.-]/g, '_').replace(/^(?![A-Za-z_])/, '_');

/** `<root><Detail>…</Detail>…</root>` */
export function writeDetails(rows: readonly RowValues[]): string {
  const written = rows.map((row) => {
    const fields = Object.entries(row).map(([name, value]) => xmlElement(elementName(name), {}, value));
    return xmlElement('Detail', {}, { xml: fields.join('') });
  });
  return `<root>${written.join('')}</root>`;
}

/** A rule that finds one value in the next document of its kind, with the selection that it was learnt from. */
export interface SelectionRecord {
  /** Text before the selection, and its position in the document's text. */
  Label: string;
  LabelPosition: number;
  /** The selected text. */
  Text: string;
  /** The whole line, and the selected text once more. */
  all_text: string;
  all_text_val: string;
  /** Finds the value behind its label. */
  regularExp: string;
  /** Field that the value belongs to. */
  regularExpLabel: string;
  /** The label as it stands in the document, without its separator. */
  labelOnFile: string;
}

/** Rules for all documents whose names begin alike. */
export interface ExtractionTemplate {
  fileName: string;
  issuer: string;
  keywords: string;
  fields: SelectionRecord[];
  lines?: unknown;
}
