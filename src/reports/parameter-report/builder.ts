import { Events, getRandomNumber, messageOf, plainAlert, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import {
  expectNoRefusal,
  hasNoErrors,
  readReportArguments,
  readAnsweredTransaction,
  writeReportHeader,
  writeReportValues,
  type PrintStatus,
  type ReportArgument,
} from '../../contract/index.ts';
import { askFile, askSuite, SuiteFailure, type Parameters, type HandleError } from '../../net/index.ts';
import {
  askCached,
  cacheKey,
  ObjDetails,
  populateItemChangeFields,
  populatePopHelpFieldsList,
} from '../../objects/index.ts';
import {
  autoSearchPath,
  getReportPophelp,
  type FieldHost,
  type LookupSettings,
  type PophelpRequest,
} from '../../widgets/index.ts';

const reportServlet = 'WebQXTRequestHandlerServlet';
/** Name that is sent in place of a column to get the form's first values. */
const firstValuesColumn = 'itm_default';

const isSchema = (text: string): boolean => {
  try {
    return Boolean(readReportArguments(text));
  } catch {
    return false;
  }
};

/** The arguments of a report with the entered values, without a screen. */
export class VeltoReportBuilder implements FieldHost {
  /** `fields`: the server has changed values. `fault`: a field has an error; an empty text removes it. */
  readonly events = new Events<{ fields: string[]; fault: [name: string, text: string] }>();
  args: readonly ReportArgument[] = [];
  private readonly editorId = `${VeltoConstants.userId}${getRandomNumber()}`;
  private readonly values = new Map<string, string>();
  /** Resolves after all item changes so far. They run one after the other. */
  private allChanges: Promise<void> = Promise.resolve();

  constructor(
    readonly objName: string,
    private readonly presets: Record<string, string> = {},
  ) {}

  /** Loads the form. If lookups or first values cannot be loaded, the user fills the form by hand. */
  async load(): Promise<void> {
    const { objName } = this;
    const parameters = { ...this.parametersOf('XSD_METADATA'), PROFILEID: VeltoConstants.profileId };
    const name = `${objName}_XSD_METADATA`;
    const schema = askCached({ servlet: reportServlet, parameters, name, isUsable: isSchema, quiet: true });
    const [text] = await Promise.all([
      schema,
      populatePopHelpFieldsList({ objName, objType: 'W', editor: 'wizard', editFlag: 'E' }, { quiet: true }).catch(
        () => {},
      ),
      populateItemChangeFields(objName, this.writeForm(firstValuesColumn)).catch(() => {}),
    ]);
    this.args = readReportArguments(text);
    await this.askForValues(firstValuesColumn).catch(() => {});
    const presetArguments = this.args.filter(({ name: argument }) => this.presets[argument] !== undefined);
    for (const { name: argument } of presetArguments) this.values.set(argument, this.presets[argument]!);
    for (const { name: argument } of presetArguments) await this.itemChange(argument);
  }

  private parametersOf(ACTION: string): Parameters {
    return { OBJ_NAME: this.objName, ACTION };
  }

  /** The entered values in the form that the server reads. */
  buildRequestParamOfPophelp(): string {
    return writeReportValues(
      this.objName,
      this.args.map(({ name }) => [name, this.values.get(name) ?? '']),
    );
  }

  /** The form as the requests for its columns contain it. */
  private writeForm(focusedColumn: string): Parameters {
    return {
      FORM_NO: 1,
      DOM_ID: 1,
      EDITOR_ID: this.editorId,
      DETAIL_DOM: this.buildRequestParamOfPophelp(),
      TRANS_DOM: writeReportHeader(this.objName, focusedColumn),
    };
  }

  // Functions for the inputs. A field id is "Detail1.1.name".

  idOf(name: string): string {
    return `Detail1.1.${name}`;
  }
  getValue(fieldId: string): string {
    return this.values.get(fieldId.slice(this.idOf('').length)) ?? '';
  }
  setValue(fieldId: string, value: string): void {
    this.values.set(fieldId.slice(this.idOf('').length), value);
  }

  async itemChange(name: string): Promise<void> {
    this.allChanges = this.allChanges.then(() => this.updateDependents(name));
    await this.allChanges;
  }

  /** Finds the record of a typed name. The report waits for it. */
  readonly findRecord: NonNullable<FieldHost['findRecord']> = (name, _rowId, find) => {
    this.allChanges = this.allChanges.then(async () => {
      if (await find(new AbortController().signal)) await this.updateDependents(name);
    });
  };

  private async updateDependents(name: string): Promise<void> {
    if (!ObjDetails.of(this.objName).hasItemChange(1, name)) return;
    try {
      await this.askForValues(name);
    } catch (error) {
      this.events.emit('fault', [name, messageOf(error)]);
    }
  }

  /** Resolves when the server has answered all changes of the fields. */
  waitUntilIdle(): Promise<void> {
    return this.allChanges;
  }

  /** Asks the server for the values that depend on a column. Values typed meanwhile stay. */
  private async askForValues(focusedColumn: string): Promise<void> {
    const sentValues = new Map(this.values);
    const text = await askSuite({
      servlet: 'WebQXTStatelessItemChangeServlet',
      method: 'POST',
      parameters: { ...this.parametersOf('post_item_change'), ...this.writeForm(focusedColumn) },
      isRepeatable: true,
      quiet: true,
    });
    const serverValues = readAnsweredTransaction(text).rows[0]?.values ?? {};
    const changed = Object.entries(serverValues).filter(
      ([name, value]) => this.values.get(name) === sentValues.get(name) && this.values.get(name) !== value,
    );
    for (const [name, value] of changed) this.values.set(name, value);
    this.events.emit(
      'fields',
      changed.map(([name]) => name),
    );
  }

  /** Settings for the lookup of an argument, whose records may depend on the other arguments. */
  lookupOf(name: string): Pick<LookupSettings, 'definition' | 'query' | 'list'> {
    const { objName, editorId } = this;
    const definition = ObjDetails.of(objName).pophelps.get(name);
    const request = (): PophelpRequest => {
      const paramXml = this.buildRequestParamOfPophelp();
      return { objName, formNo: 1, fieldName: name, paramXml, sqlInput: definition?.sqlInput, editorId };
    };
    const storageKey = cacheKey(`${objName}_${name}_AUTO_SEARCH_POPHELP`);
    const search = (typed: string) => ({ path: autoSearchPath(request(), typed), storageKey, sourceMode: 'S' });
    return {
      definition,
      // Only with "?" does the server search for a typed text. The mode "S" asks it even if the device has an answer.
      query: definition?.sqlStr === '?' ? search : undefined,
      list: () => getReportPophelp(request(), cacheKey('REPORT_POPHELP')),
    };
  }

  // From the form to the report

  /** Arguments that must still be filled. */
  get missing(): string[] {
    return this.args.filter(({ name, required }) => required && !this.values.get(name)?.trim()).map(({ name }) => name);
  }

  private ask(action: string): Promise<string> {
    const handleError: HandleError = ({ column = '', message, description }) => {
      const isField = this.args.some(({ name }) => name === column);
      if (isField) this.events.emit('fault', [column, `${message} ${description}`.trim()]);
      return isField;
    };
    const parameters = { ...this.parametersOf(action), DETAIL_DOM: this.buildRequestParamOfPophelp() };
    const isCheck = action === 'VALIDATE_DATA';
    return askSuite({ servlet: reportServlet, method: 'POST', parameters, handleError, isRepeatable: true, isCheck });
  }

  /** Returns the server's decision on whether the user may print a report with these arguments. */
  async getPrintStatus(): Promise<PrintStatus> {
    const verdict = await this.ask('VALIDATE_DATA');
    const words = hasNoErrors(verdict) ? '' : expectNoRefusal(verdict);
    if (words) plainAlert(words);
    return (await this.ask('GET_PRINT_STATUS')).trim() as PrintStatus;
  }

  async view(isConfirmReprint: boolean): Promise<Blob> {
    const parameters = {
      ...this.parametersOf('VIEW_REPORT'),
      PROFILEID: VeltoConstants.profileId,
      isConfirmReprint,
      DEVICE_TYPE: VeltoGlobal.getInstance().deviceOS,
      DETAIL_DOM: this.buildRequestParamOfPophelp(),
    };
    const file = await askFile({ servlet: reportServlet, method: 'POST', parameters });
    if (!file.size) throw new SuiteFailure('answer', { words: 'The report is empty.' });
    return file;
  }
}
