import {
  buildQueryString,
  checkNull,
  compileCondition,
  debugLog,
  dummyInt,
  equalsIgnoreCase,
  messageOf,
  VeltoGlobal,
} from '../../base/index.ts';
import {
  lookupSearch,
  matchingRows,
  plainPophelpAnswer,
  readPophelpAnswer,
  wizardServlet,
  type LookupRequest,
  type PophelpAnswer,
  type PophelpMetadata,
  type PophelpRow,
} from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { userCopy } from '../../storage/index.ts';
import { readLookupModel } from './lookup-model.ts';
import { shownColumnsOf, valueOfRow, type ShownColumns } from './lookup-records.ts';

/** Data of a request for the records of a field's look-up. */
export interface PophelpRequest {
  objName: string;
  formNo: string | number;
  fieldName: string;
  /** Values of the form, as XML. */
  paramXml: string;
  /** Names of the fields whose values the server's query uses, from the look-up's definition. */
  sqlInput?: string;
  editorId?: string;
  /** Type letter of the object, for a request from its feed. */
  objType?: string;
  /** Key and edit flag of the current record. */
  record?: { pkValue: string; editFlag: string };
}

/** Address, below /tarvex/, of the search that runs while the user types. */
export const autoSearchPath = (request: PophelpRequest, typed: string): string =>
  `${wizardServlet}?${buildQueryString(Object.entries(lookupSearch(searchedField(request), typed)))}`;
const searchedField = (request: PophelpRequest): LookupRequest => ({
  OBJ_NAME: request.objName,
  FIELD_NAME: request.fieldName,
  SQL_INPUT: request.sqlInput,
  EDITOR_ID: request.editorId,
  FORM_NO: String(request.formNo),
  PARAMXML: request.paramXml,
  PKVLAUE: request.record?.pkValue,
  EDIT_FLAG: request.record?.editFlag,
});

/** Asks the server for the whole list of a look-up, and caches the answer under `storageKey`. */
async function fetchList(
  servlet: string,
  request: PophelpRequest,
  furtherParameters: Record<string, string | undefined>,
  storageKey: string,
  quiet = false,
): Promise<PophelpAnswer> {
  const parameters = {
    OBJ_NAME: request.objName,
    ACTION: 'OBJ_POPHELP',
    FORM_NO: String(request.formNo),
    FIELD_NAME: request.fieldName,
    PARAMXML: request.paramXml,
    dummyInt: dummyInt(),
    ...furtherParameters,
    PKVLAUE: request.record?.pkValue,
    EDIT_FLAG: request.record?.editFlag,
  };
  const text = await askSuite({ servlet, parameters, method: 'POST', isRepeatable: true, quiet });
  const answer = readPophelpAnswer(text);
  await userCopy(storageKey).keep(text);
  return answer;
}

/**
 * Returns the whole list of a look-up: the cached one, else the server's. A cached one is loaded again in the
 * background, and `onNewList` gets the new one.
 */
export async function getMVPopUpXmlString(
  request: PophelpRequest,
  storageKey: string,
  onNewList?: (answer: PophelpAnswer) => void,
): Promise<PophelpAnswer> {
  const { editorId, sqlInput, objType } = request;
  const isHostedEditor = objType === undefined && VeltoGlobal.getInstance().isHostedMode();
  const caller = isHostedEditor ? undefined : 'GWT_WIZARD_EDITOR';
  const furtherParameters = { EDITOR_ID: editorId, CALL_FROM: caller, SQL_INPUT: sqlInput, OBJ_TYPE: objType };
  const ask = (quiet?: boolean) => fetchList(wizardServlet, request, furtherParameters, storageKey, quiet);
  const cachedText = checkNull(await userCopy(storageKey).read());
  if (!cachedText) return ask();
  ask(true).then(onNewList, (error) => debugLog(`${storageKey}: ${messageOf(error)}`));
  return readPophelpAnswer(cachedText);
}

/**
 * Returns the list of a report's filter field. The cache is not read, because all fields of a report share one storage
 * key. The caller tells the user of a failure.
 */
export const getReportPophelp = (request: PophelpRequest, storageKey: string): Promise<PophelpAnswer> =>
  fetchList('WebQXTRequestHandlerServlet', { ...request, formNo: 1 }, {}, storageKey, true);

/**
 * Compiles the filter of a look-up, `cust_type == :order_type: && sites.indexOf(:site:) > -1` for instance. Names are
 * columns of the record, names between colons are fields of the form. The values of fields are never read as code. They
 * are put into `form$`.
 */
export function bindFilter(
  expression: string,
  valueOfField: (field: string) => string,
  form$: Record<string, string> = {},
): (row: PophelpRow) => boolean {
  const text = expression.replace(/(['"]?):(\w+):\1/g, (_, _quote, field: string) => {
    form$[field] = valueOfField(field).trim();
    return `form$.${field}`;
  });
  const holds = compileCondition(text);
  return (row) => holds({ ...row, value: row, form$ });
}

/** How a field's typed text is looked up on the server. */
export interface LookupQuery {
  path: string;
  /** Storage key under which the answer is cached. A cached answer is used first. */
  storageKey: string;
  /** "S": the server is asked even if there is a cached answer. */
  sourceMode?: string;
}

/** Records to choose from, with the answer and the columns by which they are drawn. */
export interface PophelpSuggestions {
  records: readonly PophelpRow[];
  answer: PophelpAnswer;
  columns: ShownColumns;
}

/**
 * Finds the records of an answer that contain the typed text in a shown column. With `knowsMore`, all records count if
 * none does, because the server has searched and may know further columns.
 */
export function suggestionsOf(answer: PophelpAnswer, typed: string, knowsMore = false): PophelpSuggestions {
  const columns = shownColumnsOf(answer);
  const found = matchingRows(answer.rows, typed, columns);
  return { records: knowsMore && !found.length ? answer.rows : found, answer, columns };
}

/** Returns the records that a typed text may mean: those with this code, else those with this name, else all. */
export function recordsNamedBy({ answer, columns, records }: PophelpSuggestions, typed: string): readonly PophelpRow[] {
  const isTyped = (text = '') => equalsIgnoreCase(text.trim(), typed.trim());
  const byCode = records.filter((record) => isTyped(valueOfRow(record, answer)));
  if (byCode.length) return byCode;
  const byName = records.filter((record) => columns.some((name) => isTyped(record[name])));
  return byName.length ? byName : records;
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Finds the records for a typed text: in a data model on the device, in a cached answer, or on the server. */
export class PophelpSuggestOracle {
  /** Results of the searches since the form was opened, by search key. */
  private readonly results = new Map<string, PophelpSuggestions>();
  /** Records of the data model that passed the filter, and the values of the form for which they did. */
  private filtered: { model: PophelpAnswer; values: string; answer: PophelpAnswer } | undefined;

  constructor(
    private readonly definition?: PophelpMetadata,
    /** Value of another field in the row that the look-up belongs to. */
    private readonly valueOfField: (field: string) => string = () => '',
  ) {}

  /** Returns the records of the field's data model that pass its filter, or null if the look-up has no data model. */
  async readModel(): Promise<PophelpAnswer | null> {
    const { definition } = this;
    if (!definition?.dataModelName) return null;
    const model = await readLookupModel(definition);
    if (!definition.filterExpr) return model;
    const form$: Record<string, string> = {};
    const keeps = bindFilter(definition.filterExpr, this.valueOfField, form$);
    const values = JSON.stringify(form$);
    if (this.filtered?.model !== model || this.filtered.values !== values)
      this.filtered = { model, values, answer: { ...model, rows: model.rows.filter(keeps) } };
    return this.filtered.answer;
  }

  /**
   * Finds the records for a typed text. While the user types, the request waits for a pause, and is dropped when the
   * signal aborts because the text has changed.
   */
  async requestSuggestions(
    typed: string,
    query: LookupQuery | null,
    signal: AbortSignal,
    isTyping = true,
  ): Promise<PophelpSuggestions> {
    const model = await this.readModel();
    if (model) return suggestionsOf(model, typed);
    if (!query) return suggestionsOf({ ...plainPophelpAnswer, rows: [] }, '');
    const searchKey = searchKeyOf(query.path, typed);
    const found = this.results.get(searchKey) ?? (await this.find(query, typed, signal, isTyping));
    this.results.set(searchKey, found);
    return found;
  }

  private async find(
    query: LookupQuery,
    typed: string,
    signal: AbortSignal,
    isTyping: boolean,
  ): Promise<PophelpSuggestions> {
    const { path, storageKey, sourceMode } = query;
    const cachedText = equalsIgnoreCase(checkNull(sourceMode), 'S') ? '' : checkNull(await userCopy(storageKey).read());
    if (cachedText) return suggestionsOf(readPophelpAnswer(cachedText, this.definition), typed);
    if (isTyping) await pause(250);
    signal.throwIfAborted();
    const text = await askSuite({ servlet: path, quiet: true, signal });
    // The server may answer nothing where no record fits.
    if (!text.trim()) return suggestionsOf({ ...plainPophelpAnswer, rows: [] }, typed);
    const answer = readPophelpAnswer(text, this.definition);
    await userCopy(storageKey).keep(text);
    return suggestionsOf(answer, typed, true);
  }

  /** Value of `SQL_INPUT` or `PARAMXML` in a request text. */
  static getSqlInputOrParamXml(name: string, requestText: string): string {
    const parameter = equalsIgnoreCase(name, 'SQL_INPUT') ? 'SQL_INPUT' : 'PARAMXML';
    try {
      const part = requestText.split('&').find((text) => text.trim().startsWith(parameter));
      if (!part) return '';
      const text = decodeURIComponent(part);
      const value = text.slice(text.indexOf('=') + 1);
      const isWhole = parameter === 'SQL_INPUT' || value.includes('<?xml version');
      return isWhole ? value : `<?xml version='1.0'?><Root>${value}</Root>`;
    } catch (error) {
      debugLog(`Exception inside getSqlInputOrParamXml ===> ${messageOf(error)}`);
      return '';
    }
  }
}

function searchKeyOf(path: string, typed: string): string {
  const values = ['SQL_INPUT', 'PARAMXML'].map((name) => PophelpSuggestOracle.getSqlInputOrParamXml(name, path));
  return values.every(Boolean) ? [...values, typed].join('\n') : path;
}
