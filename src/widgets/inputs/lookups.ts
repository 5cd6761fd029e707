import {
  buildQueryString,
  checkNull,
  compileExpression,
  debugLog,
  dummyInt,
  equalsIgnoreCase,
  messageOf,
  VeltoGlobal,
} from '../../base/index.ts';
import {
  plainPophelpAnswer,
  readPophelpAnswer,
  type PophelpAnswer,
  type PophelpMetadata,
  type PophelpRow,
} from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { userCopy } from '../../storage/index.ts';
import { readLookupModel } from './lookup-model.ts';
import { matchingRows, tellingColumns, valueOfRow, type TellingColumns } from './lookup-records.ts';

/** Data with which the server is asked for a field's lookup. */
export interface PophelpRequest {
  objName: string;
  formNo: string | number;
  fieldName: string;
  /** Values of the form, as XML. */
  paramXml: string;
  sqlInput?: string;
  editorId?: string;
  /** Type letter of the object, when its feed asks. */
  objType?: string;
  /** Key and edit flag of the current record. */
  record?: { pkValue: string; editFlag: string };
}

/** Writes the query of a request, without undefined parameters. */
const queryOf = (params: Record<string, string | undefined>): string =>
  buildQueryString(Object.entries(params).filter((param): param is [string, string] => param[1] !== undefined));

/** Address, below /tarvex/, of the search that runs while the user types. */
export const autoSearchPath = (request: PophelpRequest, typed: string): string =>
  `RIAWizardHandlerServlet?${queryOf({
    OBJ_NAME: request.objName,
    ACTION: 'AUTO_SEARCH_POPHELP',
    FIELD_NAME: request.fieldName,
    SQL_INPUT: request.sqlInput ?? '',
    EDITOR_ID: request.editorId ?? '',
    FORM_NO: String(request.formNo),
    PARAMXML: request.paramXml,
    PKVLAUE: request.record?.pkValue,
    EDIT_FLAG: request.record?.editFlag,
    [request.fieldName.toUpperCase()]: typed,
  })}`;

/** Asks for a lookup's whole list and keeps the answer. */
async function fetchList(
  servlet: string,
  request: PophelpRequest,
  more: Record<string, string | undefined>,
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
    ...more,
    PKVLAUE: request.record?.pkValue,
    EDIT_FLAG: request.record?.editFlag,
  };
  const text = await askSuite({ servlet, parameters, method: 'POST', isRepeatable: true, quiet });
  const answer = readPophelpAnswer(text);
  await userCopy(storageKey).keep(text);
  return answer;
}

/**
 * A lookup's whole list: the cached answer at once, otherwise the server's. A cached one is renewed in the background,
 * and `renewed` gets the new list.
 */
export async function getMVPopUpXmlString(
  request: PophelpRequest,
  storageKey: string,
  renewed?: (answer: PophelpAnswer) => void,
): Promise<PophelpAnswer> {
  const { editorId, sqlInput, objType } = request;
  const isHostedEditor = objType === undefined && VeltoGlobal.getInstance().isHostedMode();
  const caller = isHostedEditor ? undefined : 'GWT_WIZARD_EDITOR';
  const more = { EDITOR_ID: editorId, CALL_FROM: caller, SQL_INPUT: sqlInput, OBJ_TYPE: objType };
  const ask = (quiet?: boolean) => fetchList('RIAWizardHandlerServlet', request, more, storageKey, quiet);
  const kept = checkNull(await userCopy(storageKey).read());
  if (!kept) return ask();
  ask(true).then(renewed, (error) => debugLog(`${storageKey}: ${messageOf(error)}`));
  return readPophelpAnswer(kept);
}

/** The list of a report's filter field. It is always asked for: all fields of a report share one storage key. */
export const getReportPophelp = (request: PophelpRequest, storageKey: string): Promise<PophelpAnswer> =>
  fetchList('WebQXTRequestHandlerServlet', { ...request, formNo: 1 }, {}, storageKey);

/**
 * A lookup's filter, `cust_type == :order_type: && sites.indexOf(:site:) > -1` for instance: names are columns of the
 * record, names between colons are fields of the form. A field's value is data, whatever stands in it.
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
  const holds = compileExpression(text);
  return (row) => holds({ ...row, value: row, form$ });
}

/** How a field's typed text is looked up on the server. */
export interface LookupQuery {
  path: string;
  /** Storage key under which the answer is cached. A cached answer is used first. */
  storageKey: string;
  /** "S": the server is asked even where an answer is kept. */
  sourceMode?: string;
}

/** Records to choose from, and how their look-up shows them. */
export interface PophelpSuggestions {
  records: readonly PophelpRow[];
  answer: PophelpAnswer;
  columns: TellingColumns;
}

/** Searches the shown columns. `knowsMore`: when none matches, trust the server, which may search hidden ones. */
export function suggestionsOf(answer: PophelpAnswer, typed: string, knowsMore = false): PophelpSuggestions {
  const columns = tellingColumns(answer);
  const found = matchingRows(answer.rows, typed, columns);
  return { records: knowsMore && !found.length ? answer.rows : found, answer, columns };
}

/** The records that a typed text may mean: by its code, else by a name, else all that hold it. */
export function recordsMeant({ answer, columns, records }: PophelpSuggestions, typed: string): readonly PophelpRow[] {
  const isTyped = (text = '') => equalsIgnoreCase(text.trim(), typed.trim());
  const byCode = records.filter((record) => isTyped(valueOfRow(record, answer)));
  if (byCode.length) return byCode;
  const byName = records.filter((record) => columns.some((name) => isTyped(record[name])));
  return byName.length ? byName : records;
}

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Finds the records for what the user types: in a data model of the device, in kept answers, or on the server. */
export class PophelpSuggestOracle {
  /** Results by search, kept while the form is open. */
  private readonly found = new Map<string, PophelpSuggestions>();
  /** The records that the filter has left, as long as it asks for the same values of the form. */
  private filtered: { model: PophelpAnswer; values: string; answer: PophelpAnswer } | undefined;

  constructor(
    private readonly definition?: PophelpMetadata,
    /** Value of another field in the row that the lookup belongs to. */
    private readonly valueOfField: (field: string) => string = () => '',
  ) {}

  /** The records of the field's data model that pass its filter; null for a lookup that the server answers. */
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
    const found = this.found.get(searchKey) ?? (await this.find(query, typed, signal, isTyping));
    this.found.set(searchKey, found);
    return found;
  }

  private async find(
    query: LookupQuery,
    typed: string,
    signal: AbortSignal,
    isTyping: boolean,
  ): Promise<PophelpSuggestions> {
    const { path, storageKey, sourceMode } = query;
    const kept = equalsIgnoreCase(checkNull(sourceMode), 'S') ? '' : checkNull(await userCopy(storageKey).read());
    if (kept) return suggestionsOf(readPophelpAnswer(kept, this.definition), typed);
    if (isTyping) await pause(250);
    signal.throwIfAborted();
    const text = await askSuite({ servlet: path, quiet: true, signal });
    const answer = readPophelpAnswer(text, this.definition);
    await userCopy(storageKey).keep(text);
    return suggestionsOf(answer, typed, true);
  }

  /** Value of `SQL_INPUT` or `PARAMXML` in a request text. */
  static getSqlInputOrParamXml(name: string, requestText: string): string {
    const wanted = equalsIgnoreCase(name, 'SQL_INPUT') ? 'SQL_INPUT' : 'PARAMXML';
    try {
      const part = requestText.split('&').find((text) => text.trim().startsWith(wanted));
      if (!part) return '';
      const text = decodeURIComponent(part);
      const value = text.slice(text.indexOf('=') + 1);
      const isWhole = wanted === 'SQL_INPUT' || value.includes('<?xml version');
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
