import {
  buildQueryString,
  checkNull,
  compileExpression,
  debugLog,
  dummyInt,
  DynamicHashMap,
  equalsIgnoreCase,
  messageOf,
  VeltoGlobal,
} from '../../base/index.ts';
import { readPophelpAnswer, type PophelpAnswer, type PophelpMetadata, type PophelpRow } from '../../contract/index.ts';
import { checkResponse, getHostUrl, plainRequest, VeltoRequestBuilder } from '../../net/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** A field's lookup as the server is asked for it. */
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

/** The query of a request; what is undefined is left out. */
const queryOf = (params: Record<string, string | undefined>): string =>
  buildQueryString(Object.entries(params).filter((param): param is [string, string] => param[1] !== undefined));

/** Address of the search that runs while the user types. */
export const autoSearchPath = (request: PophelpRequest, typed: string): string =>
  `/tarvex/RIAWizardHandlerServlet?${queryOf({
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

/** What has come from the server serves also where the device has no room to keep it. */
const keep = (storageKey: string, text: string) =>
  VeltoStorage.setItem(storageKey, text).catch((error) => debugLog(`${storageKey}: ${messageOf(error)}`));

/** Asks for a lookup's whole list and keeps the answer. */
async function fetchList(
  servlet: string,
  request: PophelpRequest,
  more: Record<string, string | undefined>,
  storageKey: string,
  envelope: Record<string, string> = {},
): Promise<PophelpAnswer> {
  const query = queryOf({
    OBJ_NAME: request.objName,
    ACTION: 'OBJ_POPHELP',
    FORM_NO: String(request.formNo),
    FIELD_NAME: request.fieldName,
    PARAMXML: request.paramXml,
    dummyInt: dummyInt(),
    ...more,
    PKVLAUE: request.record?.pkValue,
    EDIT_FLAG: request.record?.editFlag,
  });
  const builder = new VeltoRequestBuilder('POST', `/tarvex/${servlet}`);
  builder.showLoading = !envelope.IS_BACKGROUND_SYNC;
  builder.isRepeatable = true;
  const { status, text } = await builder.sendMapRequest(
    DynamicHashMap.of<string | null>({
      REQUEST_DATA: query,
      LOCAL_STORAGE_KEY: storageKey,
      METHOD_NAME: null,
      FORM_NO: String(request.formNo),
      STORAGE_ID: null,
      DETAIL_XML: null,
      ...envelope,
    }),
  );
  if (status !== 200) throw new Error(`The server answered with status ${status}`);
  const answer = readPophelpAnswer(text);
  await keep(storageKey, text);
  return answer;
}

/**
 * A lookup's whole list: the kept answer at once, else the server's. A kept one is renewed behind it wherever the server
 * can be reached, so that no list grows old.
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
  const ask = (envelope?: Record<string, string>) =>
    fetchList('RIAWizardHandlerServlet', request, more, storageKey, envelope);
  const kept = checkNull(await VeltoStorage.getItem(storageKey));
  if (!kept) return ask();
  ask({ IS_BACKGROUND_SYNC: 'true' }).then(renewed, (error) => debugLog(`${storageKey}: ${messageOf(error)}`));
  return readPophelpAnswer(kept);
}

/** The list of a report's filter field. It is always asked for: all fields of a report share one storage key. */
export const getReportPophelp = (request: PophelpRequest, storageKey: string): Promise<PophelpAnswer> =>
  fetchList('WebQXTRequestHandlerServlet', { ...request, formNo: 1 }, {}, storageKey, { FORM_NO: '-100' });

/**
 * A lookup's filter, `cust_type == :order_type: && sites.indexOf(:site:) > -1` for instance: names are columns of the
 * record, names between colons are fields of the form. A field's value is data, whatever stands in it.
 */
export function bindFilter(expression: string, valueOfField: (field: string) => string): (row: PophelpRow) => boolean {
  const form$: Record<string, string> = {};
  const text = expression.replace(/(['"]?):(\w+):\1/g, (_, _quote, field: string) => {
    form$[field] = valueOfField(field).trim();
    return `form$.${field}`;
  });
  const holds = compileExpression(text);
  return (row) => Boolean(holds({ ...row, value: row, form$ }));
}

/** How a field's typed text is looked up on the server. */
export interface LookupQuery {
  path: string;
  /** Where the answer is kept, and looked for first. */
  storageKey: string;
  /** "S": the server is asked even where an answer is kept. */
  sourceMode?: string;
}

export interface PophelpSuggestion {
  record: PophelpRow;
  answer: PophelpAnswer;
}

const readDataModel = async (name: string) => (await import('../../offline/index.ts')).getDataModelData(name);

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Finds the records for what the user types: in a data model of the device, in kept answers, or on the server. */
export class PophelpSuggestOracle {
  /** Answers by what was asked, for as long as the form is open. */
  private readonly answers = new Map<string, PophelpAnswer>();
  private model: PophelpAnswer | undefined;

  constructor(
    private readonly definition?: PophelpMetadata,
    /** Value of another field in the row that the lookup belongs to. */
    private readonly valueOfField: (field: string) => string = () => '',
  ) {}

  /** The records of the field's data model that pass its filter; null for a lookup that the server answers. */
  async readModel(): Promise<PophelpAnswer | null> {
    const { dataModelName = '', filterExpr = '' } = this.definition ?? {};
    if (!dataModelName) return null;
    this.model ??= readPophelpAnswer(await readDataModel(dataModelName), this.definition);
    if (!filterExpr) return this.model;
    return { ...this.model, rows: this.model.rows.filter(bindFilter(filterExpr, this.valueOfField)) };
  }

  /** The signal tells that the text is no longer wanted; then nothing is asked. */
  async requestSuggestions(
    typed: string,
    query: LookupQuery | null,
    signal: AbortSignal,
  ): Promise<PophelpSuggestion[]> {
    const model = await this.readModel();
    if (model) return suggestionsOf({ ...model, rows: matchingRows(model.rows, typed) });
    if (!query) return [];
    const searchKey = searchKeyOf(query.path, typed);
    const answer = this.answers.get(searchKey) ?? (await this.findAnswer(query, typed, signal));
    this.answers.set(searchKey, answer);
    return suggestionsOf(answer);
  }

  private async findAnswer(query: LookupQuery, typed: string, signal: AbortSignal): Promise<PophelpAnswer> {
    const { path, storageKey, sourceMode } = query;
    const kept = equalsIgnoreCase(checkNull(sourceMode), 'S') ? '' : checkNull(await VeltoStorage.getItem(storageKey));
    if (kept) {
      const answer = readPophelpAnswer(kept, this.definition);
      return { ...answer, rows: matchingRows(answer.rows, typed) };
    }
    // Whoever types on has changed the question by then.
    await pause(250);
    signal.throwIfAborted();
    const given = await plainRequest('GET', getHostUrl() + path, { signal });
    if (given.status !== 200 || !checkResponse(given)) throw new Error(`No lookup: status ${given.status}`);
    const answer = readPophelpAnswer(given.text, this.definition);
    await keep(storageKey, given.text);
    return answer;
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

/** The items in whose text every typed word stands somewhere. */
export function matching<T>(items: readonly T[], typed: string, textOf: (item: T) => string): T[] {
  const words = typed.toLowerCase().split(/\s+/);
  return items.filter((item) => {
    const text = textOf(item).toLowerCase();
    return words.every((word) => text.includes(word));
  });
}
export const matchingRows = (rows: readonly PophelpRow[], typed: string): PophelpRow[] =>
  matching(rows, typed, (row) => Object.values(row).join('\n'));

/** Text of the column that goes into the field. */
export const valueOfRow = (row: PophelpRow, { defaultCol }: Pick<PophelpAnswer, 'defaultCol'>): string =>
  Object.values(row)[defaultCol - 1] ?? '';

const suggestionsOf = (answer: PophelpAnswer): PophelpSuggestion[] => answer.rows.map((record) => ({ record, answer }));

/** Heading of a column: "cust_code" is "Cust Code". */
export const getDisplayLabelForPophelp = (column: string): string =>
  column
    .split(/_+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
