/*
 * Builds one screen with a titled section for each kind of input. The set-up comes first and in
 * order: device details, contributions of kit and widgets, theme, then a session for the lookups.
 * `states` draws the simple kinds four times against one shared store, and `inputs` collects them
 * by title. The compound widgets come from functions that each return an element, and the table
 * wires an editor to cells whose models it keeps in a map. Both groups join the same panel, which
 * is entered last.
 */
import { VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { PophelpMetadata } from '../../src/contract/index.ts';
import { contribute as contributeKit } from '../../src/kit/contribution.ts';
import { h } from '../../src/kit/index.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import { contribute as contributeWidgets } from '../../src/widgets/contribution.ts';
import {
  AbstractDataGrid,
  AnswerOptionsInput,
  autoSearchPath,
  FieldValues,
  getMVPopUpXmlString,
  InputListWidget,
  ListField,
  LookupField,
  NumberField,
  NumberIncrementerBox,
  RatingField,
  ScanInput,
  ScanTextBox,
  UploadField,
  VeltoCheckBox,
  VeltoCustomCell,
  VeltoCustomWidgetPanel,
  VeltoDateBox,
  VeltoDateRangePicker,
  VeltoGroupBox,
  VeltoTextBox,
  VeltoTimeBox,
  WallToWallPanel,
  yesNoRow,
  type CellModel,
  type FieldSettings,
  type InputField,
  type LookupSettings,
} from '../../src/widgets/index.ts';
import { signIn } from './sign-in.ts';

// This page shows every input in each of its states.
const state = VeltoGlobal.getInstance();
const deviceClass = deviceClassOf(navigator);
setDeviceDetails('Android', deviceClass, '14');
// The interface follows the device class: 'Other' counts as a browser and each other class as
// mobile, although the details above say 'Android' in both cases.
state.callerInterface = deviceClass === 'Other' ? 'BROWSER' : 'MOBILE';
contributeKit();
contributeWidgets();
await chooseTheme(deviceClass);

// Lookups want a session.
await signIn();
VeltoConstants.userId = 'MAYA';

/**
 * The inputs that `states` and `rangeOfDates` make share this store, so their field ids must
 * differ. The counter below sees to that for `states`.
 */
const values = new FieldValues();
let fields = 0;

/**
 * `states` supplies id, store, label and state; a maker adds only what its own kind needs.
 */
type Make = (settings: FieldSettings) => InputField;

/** Draws an input four times: empty, filled, wrong and read-only. */
function states(label: string, make: Make, filled: string, wrong = filled, fault = `Check the ${label.toLowerCase()}`) {
  const shown = (name: string, value: string, more: Partial<FieldSettings> = {}) => {
    // The counter rises before use, so the first id is `Detail1.1.field_1`. The value is stored
    // before the input is made, so that an input which reads its host at once finds it.
    const fieldId = `Detail1.1.field_${++fields}`;
    values.set(fieldId, value);
    return make({ fieldId, host: values, label: `${label}, ${name}`, ...more });
  };
  // Made first, so it has the lowest id of the four although it stands third. The fault is set by
  // hand, not found by a check, and unless a caller passes `wrong` it stands over the filled
  // value.
  const faulty = shown('wrong', wrong);
  faulty.shownFault = fault;
  return [shown('empty', ''), shown('filled', filled), faulty, shown('read-only', filled, { readOnly: true })];
}

const customers = {
  objName: 'sales_order',
  formNo: 1,
  fieldName: 'cust_code',
  paramXml: '<Root/>',
  editorId: 'TRIAL1',
};
/**
 * Writes the settings as XML and reads them back, so that the lookup gets a definition that went
 * through the parser. `more` is spread last and may replace `autoMinLen`.
 */
const definition = (more: Partial<PophelpMetadata>) =>
  PophelpMetadata.read(
    new DOMParser().parseFromString(PophelpMetadata.write({ autoMinLen: '1', ...more }), 'text/xml').documentElement,
  );

const customerLookup: Pick<LookupSettings, 'definition' | 'query' | 'list'> = {
  definition: definition({}),
  query: (typed) => ({ path: autoSearchPath(customers, typed), storageKey: 'trial', sourceMode: 'S' }),
  list: (renewed) => getMVPopUpXmlString(customers, 'trial_customers', renewed),
};

/**
 * Keys are the words to show and values the codes to store: the filled state of 'Terms' holds D14,
 * which belongs to '14 days'.
 */
const options = new Map([
  ['Cash', 'CASH'],
  ['14 days', 'D14'],
  ['30 days', 'D30'],
]);
/**
 * `at` starts at 0, hence the + 1: the entries run from 'Option 1' with O1 to 'Option 5000' with
 * O5000, and O4711 is the one filled in below.
 */
const many = new Map(Array.from({ length: 5000 }, (_, at) => [`Option ${at + 1}`, `O${at + 1}`]));

/**
 * Each key becomes the heading and the id of its section, and the order here is the order on the
 * screen.
 */
const inputs: Record<string, InputField[]> = {
  Text: states(
    'Reference',
    (settings) => new VeltoTextBox({ ...settings, textCase: 'upper', maxLength: 12 }),
    'PO-4711',
  ),
  'Several lines': states(
    'Remarks',
    (settings) => new VeltoTextBox({ ...settings, multiline: true }),
    'Ring at the side door.\nAsk for Noor.',
  ),
  Number: states('Quantity', (settings) => new NumberField({ ...settings, precision: 2 }), '12.5'),
  Date: states('Delivery', (settings) => new VeltoDateBox(settings), '05/06/2026', '31/02/2026', 'Invalid date '),
  'Several dates': states(
    'Visits',
    (settings) => new VeltoDateBox({ ...settings, separator: ',' }),
    '05/06/2026,12/06/2026',
  ),
  Time: states('Opens', (settings) => new VeltoTimeBox(settings), '09:30:00'),
  List: states('Terms', (settings) => new ListField({ ...settings, options }), 'D14'),
  'List of 5,000': states('Choice', (settings) => new ListField({ ...settings, options: many }), 'O4711'),
  'Lookup, server': states('Customer', (settings) => new LookupField({ ...settings, ...customerLookup }), 'C1001'),
  'Lookup, on the device': states(
    'Item',
    (settings) => new LookupField({ ...settings, definition: definition({ dataModelName: 'item' }) }),
    'I2001',
  ),
  'Lookup, several': states(
    'Customers',
    (settings) =>
      new LookupField({
        ...settings,
        separator: ',',
        definition: definition({ dataModelName: 'customer', multiOpt: '1' }),
      }),
    'C1001,C1004',
  ),
  Tokens: states(
    'Colours',
    (settings) => new InputListWidget({ ...settings, suggestions: ['Red - R', 'Green - G', 'Blue - B'] }),
    'Red - R~~Blue - B',
  ),
  'Several texts': states('Tags', (settings) => new VeltoTextBox({ ...settings, separator: ',' }), 'urgent,cold chain'),
  Switch: states('Partial delivery', (settings) => new VeltoCheckBox(settings), 'true'),
  'Flip switch': states('Visit', (settings) => new VeltoCheckBox({ ...settings, hasWords: true }), 'true'),
  Rating: states('Service', (settings) => new RatingField(settings), '4'),
  Incrementer: states('Boxes', (settings) => new NumberIncrementerBox(settings), '3'),
  Table: states('Stock', (settings) => new VeltoCustomWidgetPanel(settings), ''),
  'Answers of a question': states(
    'Answers',
    (settings) => new AnswerOptionsInput({ ...settings, maxLength: 400 }),
    '[{"OPTION":"Oslo","IS_CORRECT_ANSW":"Y"},{"OPTION":"Bergen"}]',
  ),
  'Scanned text': states('Serial number', (settings) => new ScanTextBox(settings), 'SN-100-22'),
};

/**
 * The title is also the element's id, so a title must not occur twice, in `inputs` or in the list
 * at the end.
 */
const section = (title: string, ...content: (Node | string)[]) =>
  h('section', { id: title, style: 'padding: 0 16px' }, h('h2', {}, title), ...content);

function rangeOfDates(): HTMLElement {
  // These fixed names cannot meet the numbered ids of `states`. Nothing is stored for them
  // beforehand, so both ends start without a value.
  const end = (name: string) => ({ fieldId: `Detail1.1.${name}`, host: values, label: name });
  return new VeltoDateRangePicker(end('From'), end('To')).element;
}

function scanning(): HTMLElement {
  const metadata = `<SCAN>
    <INPUT field="item" label="Scan an item (I2001)" kind="lookup" table="item" lookupField="item_code" returnField="item_descr"/>
    <INPUT field="machine" label="Scan the machine (M1)" kind="weigh"/>
    <INPUT field="box" label="Scan the box"/></SCAN>`;
  const scan = new ScanInput(metadata);
  const result = h('output');
  // Shows the outcome as text: the pairs [a, b] and [c, d] become 'a = b, c = d'.
  scan.events.on('complete', (scanned) => (result.value = scanned.map((pair) => pair.join(' = ')).join(', ')));
  return h('div', {}, scan.element, result);
}

function toggles(): HTMLElement {
  const rows = new Map([
    ['comment', 'Yes'],
    ['share', 'No'],
  ]);
  // The third row asks for the key 'new', which the map lacks, and is not in editing, so it shows
  // a row without an answer.
  const row = (text: string, key: string, editing = true) => yesNoRow({ editing, values: rows }, text, key, h('div'));
  return h(
    'div',
    {},
    row('Members may comment', 'comment'),
    row('Members may share', 'share'),
    row('In a new group', 'new', false),
  );
}

/** Each kind of input in the cells of a table. */
function table(): HTMLElement {
  // Matched to the cells by position, so each row below needs seven parts in this order.
  const columns: Partial<CellModel>[] = [
    { colName: 'Item', isMandatory: true },
    { colName: 'Quantity', isNumber: true, isItemChanged: true, precision: 2 },
    { colName: 'Delivery', isDateField: true },
    { colName: 'Terms', isDropDownField: true, options },
    { colName: 'Customer', isPophelp: true },
    { colName: 'Remarks', isTextarea: true },
    { colName: 'Amount', isProtect: true },
  ];
  // Nothing between two bars gives an empty cell, as in the remarks of the first row.
  const rows = [
    'Bandage|4|05/06/2026|D14|C1001||48',
    'Gauze|12|07/06/2026|CASH|C1004|Ring first.|60',
    'Syringe|100|12/06/2026|D30|C1002||90',
  ];
  const models = new Map<Element, CellModel>();
  const cells = (row: string) =>
    row.split('|').map((data, at) => {
      const cell = h('td');
      // The column is spread last, so its `colName` replaces the empty one. Original text and data
      // start out equal.
      models.set(cell, { colName: '', originalText: data, data, ...columns[at] });
      return cell;
    });
  // Making the rows also fills `models`, so this must come before the loop that renders them.
  const body = h('tbody', {}, ...rows.map((row) => h('tr', {}, ...cells(row))));
  const heads = columns.map(({ colName }) => h('th', {}, colName!));
  const grid = h(
    'table',
    { class: 'trialTable', style: 'border-spacing: 8px' },
    h('thead', {}, h('tr', {}, ...heads)),
    body,
  );
  const editor = new VeltoCustomCell(grid, {
    objName: 'trial',
    formNo: 2,
    modelOf: (cell) => models.get(cell),
    missingMessage: ({ colName }) => `${colName} is missing`,
    // Only 'Customer' has `isPophelp`, so it alone gets its input from here; the other columns get
    // undefined.
    createInput: ({ colName, isPophelp }, host) =>
      isPophelp ? new LookupField({ fieldId: `cell.${colName}`, host, ...customerLookup }) : undefined,
    // Works out the amount when a quantity changes: 5 gives 5 * 12, stored as '60'. The amount is
    // found as the last cell of the row, so that column must stay last. The model is changed
    // before the cell is rendered from it.
    async itemChange({ colName, data }, cell) {
      if (colName !== 'Quantity') return;
      const amount = cell.parentElement!.lastElementChild as HTMLElement;
      const model = models.get(amount)!;
      model.data = String(Number(data) * 12);
      editor.render(amount, model);
    },
  });
  // The cells are empty until this first rendering.
  for (const [cell, model] of models) editor.render(cell as HTMLElement, model);
  class TrialGrid extends AbstractDataGrid {
    protected onRowClick(index: number): void {
      // Leaves a visible trace of the click, counted from one: index 0 gives 'Row 1'.
      this.element.title = `Row ${index + 1}`;
    }
    protected onRowDoubleClick(): void {}
    protected onRowContextMenu(): void {}
  }
  // The id ends in the editor's `objName` and `formNo`, 'trial' and 2, so change them together.
  const error = h('p', { id: 'veltoDataTable-errorMsg-trial-2', class: 'gridFault', role: 'alert' });
  return h('div', { style: 'overflow-x: auto; padding-block: 12px' }, error, new TrialGrid(grid).element);
}

const screen = new WallToWallPanel('Form inputs');
for (const [title, shown] of Object.entries(inputs))
  screen.addToContent(section(title, ...shown.map(({ element }) => element)));
const boxed = h(
  'div',
  {},
  ...states('Note', (settings) => new VeltoTextBox(settings), 'Fragile').map(({ element }) => element),
);
// The whole object is evaluated before the loop starts, so these widgets all exist before the
// first of them joins the screen.
for (const [title, content] of Object.entries({
  'Two dates': rangeOfDates(),
  'Scan and weigh': scanning(),
  'Yes and no': toggles(),
  'In a table': table(),
  'Group box': new VeltoGroupBox({ label: 'Delivery', content: boxed, containerId: 'trial' }).element,
  Upload: new UploadField({
    objName: 'sales_order',
    getEditorId: async () => 'trial',
    // Each run gets a new signal that nothing here aborts, and its promise is not awaited.
    run: (send) => void send(new AbortController().signal),
  }).element,
}))
  screen.addToContent(section(title, content));
screen.enter();
