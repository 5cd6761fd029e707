import { messageOf, nullToEmpty, parseXml, plainAlert, xmlElement } from '../base/index.ts';
import { PophelpMetadata } from './pophelp.ts';
import { ColumnInfo } from './filters.ts';
import { attributeRecord } from './records.ts';
import { readSavedFilters, SearchArgument, writeSavedFilter, type SavedFilter } from './search.ts';

/**
 * The server's description of an object.
 *
 * `WEBQXTRIARequestHandlerServlet?ACTION=OBJ_DETAILS` (asked by feeds and menus) and
 * `RIAWizardHandlerServlet?ACTION=OBJ_FORMS_DET_N_BUTTON_INFO` (asked by editors) answer the same document:
 *
 *   <Root><ObjDetails objName="sales_order" rights="AEV" startForm="1" keyFields="order_no" loadAtOpen="Y">
 *     <Form no="1" title="Order" scrFlag="F" …><TranIdCols>order_no</TranIdCols></Form>
 *     <Form no="2" title="Lines" scrFlag="T" …/>
 *     <ActionInfo id="C" title="Confirm" objContext="1" actionType="U" serviceHandler="2" …/>
 *     <LinkActionInfo title="Customer" targetObj="customer" lilnkType="1" formNo="1" …/>
 *     <Message id="NOEDITC">A confirmed order stays as it is.</Message>
 *   </ObjDetails></Root>
 *
 * A form shows the actions and links with its number as buttons. Those whose number is one above the last form's stand
 * on the summary. The app does not read the attributes marked as "unused".
 */
const blankObject = {
  objName: '',
  title: '',
  /** Letters of what the user may do: A or I add, E edit, V view, D delete, "*" everything. */
  rights: '',
  startForm: '1',
  /** First form of a wizard that was opened with parameters (`wizardParameters`). */
  alternativeStartForm: '',
  /** Comma-separated names of the object's key columns. */
  keyFields: '',
  /** "L" list, "T" table, "D" detail; unused. */
  displayMode: '',
  /** "Y": the feed asks for its rows at once, else the user searches first. */
  loadAtOpen: '',
  /** Letter of the period that the feed opens with: see `periodKinds` in `search/model/periods.ts`. */
  periodKind: '',
  /** Columns of the feed, and the values they take, when a row is confirmed, cancelled or closed. */
  confirmCol: '',
  confirmVal: '',
  cancelCol: '',
  cancelVal: '',
  closeCol: '',
  closeVal: '',
  /** Days that may be entered ahead without a network; empty for no limit. */
  daySpan: '',
  /** Shown after a save that leads to a page of its own. */
  successMessage: '',
  /** Names the object where documents, comments and tags are kept; empty for an object that has none. */
  refSeries: '',
  /** How many documents a record needs and may have; "0" for as many as one likes. */
  minAttachments: '',
  maxAttachments: '',
  /** "N": documents marked as deleted stay in the list. */
  removeDeleted: '',
  /** Component of the bundle that shows the forms of a transaction, in place of the app's own editor. */
  component: '',
};
export type ObjectRecord = typeof blankObject;
const ObjectRecord = attributeRecord('ObjDetails', blankObject);

const blankForm = {
  no: '',
  objName: '',
  title: '',
  /** "F" free form, "T" table, "C" cards. */
  scrFlag: 'F',
  /**
   * "SP" for a sub-form. For a parent of sub-forms a range "a:MP:b": a + 1 is the parent, a + 2 to b - 1 are its
   * sub-forms, b is the next main form.
   */
  formType: '',
  /** Template of a row's title. */
  dispMetadata: '',
  /** Columns of the row above that the rows of a sub-form hang on, joined by ":". */
  parentKeyCol: '',
  /** Inputs that a scanner fills in, as XML: see `readScanMetadata`. */
  scanMetadata: '',
  assistedMode: '', // unused
  /** Comma-separated request parameters that belong to the keys under which the device stores answers for this form. */
  storageKeyMetadata: '',
  /** These two and `formViewOpts` say how the rows of the form are listed: see `readFormView`. */
  selectionMode: '',
  defaultView: '',
  useCommonDefData: '', // unused
  duplicateAdd: '', // unused
  /**
   * Rows show the picture of a record of the object `thumbObj`. The column `thumbImageCol` names that record, and the
   * text in `thumbAltCol` describes the picture.
   */
  thumbObj: '',
  thumbImageCol: '',
  thumbAltCol: '',
  /** Name of the form in requests for its layout. */
  formName: '',
  formIcon: '', // unused
  /** Comma-separated items of ":"-joined columns, shown above the form. A column may stand as "Label{column}". */
  keyInfo: '',
  formViewOpts: '',
};
type FormAttributes = typeof blankForm;
const FormAttributes = attributeRecord('Form', blankForm);
export interface ObjFormDetails extends FormAttributes {
  /** Columns of the form's key, joined by ":"; empty leaves it to the layout. */
  tranIdCol: string;
}
export const ObjFormDetails = {
  of: (attributes: Partial<ObjFormDetails>): ObjFormDetails => ({ ...blankForm, tranIdCol: '', ...attributes }),
};

const blankAction = {
  /** Key letter: "A", "E", "N" standard, "K" and "V" open a row, "X", "T", "B" downloads. */
  id: '',
  /** Column that the action stands at; empty for an action of the whole form. Unused. */
  columnName: '',
  enabled: '', // unused
  title: '',
  interactive: '', // unused
  /** Path of the action's picture on the server. */
  image: '',
  /** "S" standard, "U" defined for the object. */
  actionType: '',
  /** Number of the form. */
  objContext: '',
  /**
   * "1" downloads a file, "2" changes the state of records, "3" and "6" are other calls (`WebQXTServiceHandlerServlet`
   * and this number), "a" puts an input for a quantity on each row of the form.
   */
  serviceHandler: '',
  placement: '', // unused
  /**
   * Component and method of the server that the action calls. In an open editor, an action with a method offers rows,
   * and adds those that the user chooses to the form.
   */
  cmpType: '',
  cmpName: '',
  metName: '',
  argVal: '', // unused
  /** Code of the service that the action calls; for a download, the servlet that answers the file. */
  serviceCodeCData: '',
  showInSidePanel: '', // unused
  /** "0": for one record at a time. */
  multiRowOpt: '',
  defNoData: '', // unused
  pageContext: '', // unused
  displayMode: '', // unused
  /** "Y": only for records that were confirmed, cancelled or closed. "N": only for open ones. Empty: for all. */
  showConfirm: '',
  lineNo: '', // unused
  actionArg: '', // unused
  recordSpecific: '', // unused
  /** Names the action in its call. */
  actionId: '',
  /** Place among the swipe buttons of a row: below 0 on one side, above 0 on the other. */
  swipePosition: '',
};
export type ActionInfoBean = typeof blankAction;
export const ActionInfoBean = attributeRecord('ActionInfo', blankAction);

const blankLink = {
  /** Name of the object that the link opens. */
  targetObj: '',
  /** Number of the form that shows the link. */
  formNo: '',
  title: '',
  /** Page of the suite, for a link without a target object. */
  linkUri: '',
  /** "1" view, "2" edit, "3" report, "4" add, "6" process. Links of other types open the target's own screen. */
  lilnkType: '',
  /**
   * Comma-separated columns whose values the link passes on. "site=site_code" passes the record's `site_code` as the
   * target's `site`. For "1" and "2" they are the key of the target's record. Empty: the record's own key.
   */
  linkArg: '',
  linkForm: '', // unused
  linkUpdtFlag: '', // unused
  /** Letter of the right to this object that the user needs for the link. */
  linkRightChar: '',
  /** Path of the link's picture on the server. */
  imageUrlNode: '',
  showInSidePanel: '', // unused
  /** As for actions: "Y" only for records that are no longer open, "N" only for open ones, empty for all. */
  showConfirm: '',
  displayMode: '', // unused
  lineNo: '', // unused
  recordSpecific: '', // unused
  /** Id by which the opened screen knows the link, so that it does not offer it again. */
  linkID: '',
  /** "Y": stands at each record by itself; the others are offered in its menu. */
  autoInvoke: '',
};
export type LinkActionInfoBean = typeof blankLink;
export const LinkActionInfoBean = attributeRecord('LinkActionInfo', blankLink);

export interface ObjectAnswer {
  object: ObjectRecord;
  forms: ObjFormDetails[];
  actions: ActionInfoBean[];
  links: LinkActionInfoBean[];
  /** By message id: "NOEDITC", "NOEDITX" and "NOEDITL" say why a confirmed, cancelled or closed row stays as it is. */
  messages: Map<string, string>;
  /** Columns that the user can filter the feed by: see `search.ts`. */
  columnInfo: ColumnInfo[];
  searchArguments: SearchArgument[];
  savedFilters: SavedFilter[];
}

export interface ObjectWriting {
  object: Partial<ObjectRecord>;
  forms: Partial<ObjFormDetails>[];
  actions?: Partial<ActionInfoBean>[];
  links?: Partial<LinkActionInfoBean>[];
  messages?: Record<string, string>;
  columnInfo?: Partial<ColumnInfo>[];
  searchArguments?: Partial<SearchArgument>[];
  savedFilters?: SavedFilter[];
}

export function writeObjectDetails(writing: ObjectWriting): string {
  const { object, forms, actions = [], links = [], messages = {} } = writing;
  const content = [
    ...forms.map((form) => FormAttributes.write(form, xmlElement('TranIdCols', {}, form.tranIdCol))),
    ...actions.map((action) => ActionInfoBean.write(action)),
    ...links.map((link) => LinkActionInfoBean.write(link)),
    ...Object.entries(messages).map(([id, text]) => xmlElement('Message', { id }, text)),
    ...(writing.columnInfo ?? []).map((column) => ColumnInfo.write(column)),
    ...(writing.searchArguments ?? []).map((argument) => SearchArgument.write(argument)),
    ...(writing.savedFilters ?? []).map(writeSavedFilter),
  ];
  return `<Root>${ObjectRecord.write(object, content.join(''))}</Root>`;
}

/** Reads the description of an object. Throws when the text is none. */
export function readObjectDetails(text: string): ObjectAnswer {
  const root = parseXml(text);
  const [object] = ObjectRecord.readAll(root);
  if (!object) throw new Error('no ObjDetails');
  const forms = [...root.getElementsByTagName('Form')].map((form) => ({
    ...FormAttributes.read(form),
    tranIdCol: form.getElementsByTagName('TranIdCols')[0]?.textContent?.trim() ?? '',
  }));
  const messages = [...root.getElementsByTagName('Message')].map((message): [string, string] => [
    message.getAttribute('id') ?? '',
    message.textContent ?? '',
  ]);
  return {
    object,
    forms,
    actions: ActionInfoBean.readAll(root),
    links: LinkActionInfoBean.readAll(root),
    messages: new Map(messages),
    columnInfo: ColumnInfo.readAll(root),
    searchArguments: SearchArgument.readAll(root),
    savedFilters: readSavedFilters(root),
  };
}

/** Whether an answer says that an object has no such list: it is "false" or empty then. */
export const isNoList = (text: string): boolean => ['', 'false'].includes(text.trim());

/**
 * Look-ups of an object (`RIAWizardHandlerServlet?ACTION=OBJ_POPHELPINFO_ALL`), or of all objects (`…_ALL_X`). An
 * object may have none: see `isNoList`.
 */
export const writePophelpInfo = (definitions: Partial<PophelpMetadata>[]): string =>
  `<Root>${definitions.map(PophelpMetadata.write).join('')}</Root>`;
export const readPophelpInfo = (text: string): PophelpMetadata[] =>
  isNoList(text) ? [] : [...parseXml(text).getElementsByTagName('POPUP')].map(PophelpMetadata.read);

/**
 * `RIAWizardHandlerServlet?ACTION=OBJ_ITEMCHANGE_DET`: the fields whose change is sent to the server at once. An object
 * may have none: see `isNoList`.
 */
const ItemChangeField = attributeRecord('ItemChange', { formNo: '', fieldName: '' });
export type ItemChangeField = ReturnType<typeof ItemChangeField.of>;
export const writeItemChangeFields = (fields: ItemChangeField[]): string =>
  `<Root>${fields.map((field) => ItemChangeField.write(field)).join('')}</Root>`;
export const readItemChangeFields = (text: string): ItemChangeField[] =>
  isNoList(text) ? [] : ItemChangeField.readAll(parseXml(text));

/**
 * Layout of a form: `RIAWizardHandlerServlet?ACTION=OBJ_METADATA`. Elements end in "~ELEMSEP~"; each is its kind,
 * "~OBJSEP~" and a JSON object of texts. Settled: the JSON writes "~" as \u007e, so that no value looks like a
 * separator, and leaves out empty texts.
 *
 *   TextObject~OBJSEP~{"name":"qty_t","text":"Quantity:"}~ELEMSEP~
 *   ColumnObject~OBJSEP~{"name":"qty","required":"Yes"}~ELEMSEP~
 *   table_column~OBJSEP~{"name":"qty","type":"decimal","precision":"2"}~ELEMSEP~
 *   GroupBox~OBJSEP~{"name":"terms","title":"Terms"}~ELEMSEP~
 */
const layoutKinds = {
  /** A label: the name of its column and "_t". */
  TextObject: { name: '', text: '' },
  /** An input, in the order in which the form shows them. */
  ColumnObject: {
    name: '',
    /** Kind of input for the column: see `EditStyle`. */
    editStyle: 'edit',
    /** "[phone]", "[email]", "[weburl]", or the name of a custom input format. */
    format: '',
    /** "1" when it shows. */
    visible: '1',
    /** "Yes": must be filled. */
    required: '',
    /** "32766": cannot be changed. */
    protect: '',
    /** "upper", "lower", or as typed. */
    textCase: '',
    /** Most characters it takes; empty for no limit. */
    limit: '',
    /** Width in units of the form. */
    width: '',
    /** Name of the group box around it. */
    groupBox: '',
  },
  /** Properties of a column in the database. */
  table_column: {
    name: '',
    type: 'char',
    /** Decimals. */
    precision: '',
    /** "yes": part of the form's key. */
    key: '',
    /** Options: entries joined by "~OPTSEP~", each a code, "~OPTVALSEP~" and its text. */
    values: '',
    /** Name of a scope file that holds the options, or "model:" and the name of a data model. */
    optionList: '',
  },
  GroupBox: { name: '', title: '', /** "N": closed at first. */ open: 'Y' },
};
type LayoutKinds = typeof layoutKinds;
export type LayoutKind = keyof LayoutKinds;
export type LayoutElement<Kind extends LayoutKind> = LayoutKinds[Kind];

export type DataType = 'char' | 'number' | 'decimal' | 'date' | 'datetime';
/**
 * Kind of input for a field:
 *
 * | kind | input | value |
 * | --- | --- | --- |
 * | `multi` | text box with a look-up that adds one value after the other | the values, joined by commas |
 * | `tokens` | text box that suggests the field's options | the chosen texts, joined by commas |
 * | `steps` | number with buttons for minus and plus; `format` is the step | the number |
 * | `weigh` | number that a weighing machine fills in; `format` names the machine | the weight |
 * | `calc` | number, the row's `quantity`: the app sets the row's `value` to it times `landing_rate` | the number |
 * | `attach` | the row's documents | the reference id under which they are stored |
 * | `document` | one document, which is sent as soon as it is chosen | the name that the suite gives it |
 * | `answers` | answers to a question of a test; with the `format` "single" only one is correct | JSON |
 * | `table` | small table | JSON object with its columns and rows |
 * | `route` | places in the order of a route | the places, joined by "\|" |
 * | `layout` | text boxes, one for each option: the lines of an address, for instance | JSON object by options |
 * | `switches` | Yes or No for each option, which is a question | JSON object by options |
 * | `argument` | one of the options, which are types of arguments, with the inputs for it | see `ArgumentValue` |
 */
export type EditStyle =
  | 'edit' | 'textarea' | 'list' | 'checkbox' | 'date' | 'datetime' | 'time' | 'multi' | 'tokens' | 'rating' | 'steps'
  | 'weigh' | 'location' | 'scan' | 'calc' | 'attach' | 'document' | 'answers' | 'table' | 'route' | 'layout'
  | 'switches' | 'argument'; // prettier-ignore

export const layoutEnd = '~ELEMSEP~';

export const writeLayoutElement = <Kind extends LayoutKind>(
  kind: Kind,
  entries: Partial<LayoutKinds[Kind]>,
): string => {
  const filled = Object.fromEntries(Object.entries(entries).filter(([, text]) => text));
  return `${kind}~OBJSEP~${JSON.stringify(filled).replaceAll('~', '\\u007e')}${layoutEnd}`;
};

export const writeOptions = (options: Record<string, string>): string =>
  Object.entries(options)
    .map(([code, text]) => `${code}~OPTVALSEP~${text}`)
    .join('~OPTSEP~');

export function readOptions(values: string): Map<string, string> {
  const entries = values.split('~OPTSEP~').map((entry): [string, string] => {
    const [code = '', text = ''] = entry.split('~OPTVALSEP~');
    return [code, text];
  });
  return new Map(values ? entries : []);
}

/**
 * Reads the elements of a layout by their kind, without their empty entries. If one is broken, the elements before it
 * are returned.
 */
export function parseTokenizedString(layout: string): Map<string, Record<string, string>[]> {
  const kinds = new Map<string, Record<string, string>[]>();
  try {
    for (const token of layout.split(layoutEnd)) {
      if (!token.trim()) continue;
      const [kind = '', payload = ''] = token.split('~OBJSEP~');
      const elements = kinds.get(kind.trim()) ?? [];
      kinds.set(kind.trim(), elements);
      const entries = Object.entries(JSON.parse(payload) as Record<string, unknown>);
      const texts = entries.map(([name, value]) => [name, nullToEmpty(value)]);
      elements.push(Object.fromEntries(texts.filter(([, text]) => text)) as Record<string, string>);
    }
  } catch (error) {
    plainAlert(`parseTokenizedString Exception[${messageOf(error)}]`);
  }
  return kinds;
}

/** A column of a form, as the layout describes it. */
export interface FormField {
  name: string;
  /** Empty when the layout has no text for it. */
  label: string;
  editStyle: EditStyle;
  dataType: DataType;
  precision: number;
  format: string;
  visible: boolean;
  required: boolean;
  readOnly: boolean;
  textCase: string;
  /** Most characters it takes; 0 for no limit. */
  limit: number;
  width: number;
  groupBox: string;
  /** Code to text, for a list. */
  options: Map<string, string> | null;
  /** Source of the options, for a list that the layout does not hold itself. */
  optionList: string;
}

export interface FormLayout {
  /** In the order in which the form shows them. */
  fields: FormField[];
  groupBoxes: LayoutElement<'GroupBox'>[];
  /** Columns of the form's key. */
  keyFields: string[];
}

/** Joins the three elements of each column: its label, its input, and its properties in the database. */
function parseEditStyles(
  texts: LayoutElement<'TextObject'>[],
  inputs: LayoutElement<'ColumnObject'>[],
  columns: LayoutElement<'table_column'>[],
): FormField[] {
  const labels = new Map(texts.map(({ name, text }) => [name, text.split(':')[0]!.trim()]));
  const columnsByName = new Map(columns.map((column) => [column.name, column]));
  return inputs.map((input) => {
    const { type, precision, values, optionList } = columnsByName.get(input.name) ?? layoutKinds.table_column;
    return {
      name: input.name,
      label: labels.get(`${input.name}_t`) ?? '',
      editStyle: input.editStyle as EditStyle,
      dataType: type as DataType,
      precision: Number(precision),
      format: input.format,
      visible: input.visible === '1',
      required: input.required === 'Yes',
      readOnly: input.protect === '32766',
      textCase: input.textCase,
      limit: Number(input.limit),
      width: Number(input.width),
      groupBox: input.groupBox,
      options: values ? readOptions(values) : null,
      optionList,
    };
  });
}

export function readFormLayout(text: string): FormLayout {
  const kinds = parseTokenizedString(text);
  const elements = <Kind extends LayoutKind>(kind: Kind) =>
    (kinds.get(kind) ?? []).map((element) => ({ ...layoutKinds[kind], ...element }));
  const columns = elements('table_column');
  return {
    fields: parseEditStyles(elements('TextObject'), elements('ColumnObject'), columns),
    groupBoxes: elements('GroupBox'),
    keyFields: columns.filter(({ key }) => key === 'yes').map(({ name }) => name),
  };
}
