import { writeFieldId, type EditStyle, type FormField, type TransactionRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { VeltoCustomCell, type CellModel, type FieldHost, type InputField } from '../../widgets/index.ts';
import { createInput, labelOf } from '../freeform/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import type { LineCards } from './line-cards.ts';

/** Edit styles that can be typed into a cell. All other fields are filled in on the row's page. */
const cellStyles: EditStyle[] = ['edit', 'textarea', 'list', 'date', 'datetime', 'time', 'scan', 'calc'];

interface Cell {
  field: FormField;
  element: HTMLTableCellElement;
  model: CellModel;
  /** Whether nothing can be typed into this column. */
  isProtected: boolean;
  input?: InputField;
  /** Message of the cell's input about a text that it refuses. It may come when the cell is closed already. */
  refusal?: { value: string; message: string };
}

/** The message about the text that the cell has now; empty when its input has not refused it. */
const refusalOf = ({ model, refusal }: Cell): string => (refusal?.value === model.data ? refusal.message : '');

/** The rows of a form as a table to type into. A row's button opens its page. */
export class CellTable extends Panel {
  private readonly fields: readonly FormField[];
  /** Fields with documents. They are the last columns, and their documents are added and opened in the cell. */
  private readonly documents: readonly FormField[];
  private readonly body = h('tbody');
  private readonly cells = new Map<Element, Cell>();
  private readonly lines = new Map<number, { element: HTMLTableRowElement; cells: Cell[]; documents: InputField[] }>();
  private readonly editor: VeltoCustomCell;
  /** Message about a wrong cell. It stands over the table, because cells have no room for it. */
  private readonly fault = h('p', { class: 'gridFault', role: 'alert' });
  private readonly formNo: number;

  /** `cards` makes the buttons that delete rows; `open` opens a row's page. */
  constructor(
    private readonly transaction: OpenTransaction,
    private readonly cards: LineCards,
    private readonly open: (domId: number) => unknown,
  ) {
    super(h('div', { class: 'cell-table' }));
    const { details, objName, pages } = transaction;
    const formNo = (this.formNo = pages.current.formNo);
    const visibleFields = (details.getLayout(formNo)?.fields ?? []).filter(({ visible }) => visible);
    this.fields = visibleFields.filter(({ editStyle }) => editStyle !== 'attach');
    this.documents = visibleFields.filter(({ editStyle }) => editStyle === 'attach');
    const titles = [...this.fields, ...this.documents].map((field) => h('th', { scope: 'col' }, labelOf(field)));
    const table = h('table', {}, h('thead', {}, h('tr', {}, ...titles, h('td'))), this.body);
    this.fault.id = `veltoDataTable-errorMsg-${objName}-${formNo}`;
    this.element.append(this.fault, table);
    this.onDispose(() => this.lines.forEach(({ documents }) => documents.forEach((field) => field.dispose())));
    this.editor = new VeltoCustomCell(table, {
      objName,
      formNo,
      enterLeadsOn: true,
      modelOf: (element) => this.cells.get(element)?.model,
      missingMessage: ({ colName }) => `${colName} must be filled.`,
      // The input reports its change to the transaction itself.
      itemChange: async () => {},
      createInput: (model) => this.createInput([...this.cells.values()].find((cell) => cell.model === model)!),
    });
  }

  private createInput(cell: Cell): InputField {
    const { formNo, transaction } = this;
    const { field, model } = cell;
    const domId = this.rowOf(cell.element);
    const fieldHost = transaction.fields.hostOf(formNo);
    const host: FieldHost = {
      ...fieldHost,
      setValue: (fieldId, value) => {
        // This comes first: the table is drawn anew when a message goes, and would take the typed text for a new value.
        model.data = value;
        fieldHost.setValue(fieldId, value);
        // Escape brings a refused text back.
        if (refusalOf(cell)) transaction.faults.set(fieldId, refusalOf(cell));
        // A look-up may answer when the user is in another cell already.
        if (!model.isEditing) this.editor.render(cell.element, model);
      },
      setFault: (fieldId, message) => {
        cell.refusal = { value: fieldHost.getValue(fieldId), message };
        fieldHost.setFault?.(fieldId, message);
      },
    };
    const input = createInput({ transaction, formNo, domId, host, isInTable: true, reveal: () => {} }, field);
    cell.input = input;
    return input;
  }

  private rowOf(element: Element): number {
    return Number(element.closest('tr')!.dataset.row);
  }

  /** Shows these rows. Existing ones keep their cells, and the input that the user is typing into. */
  setItems(rows: readonly TransactionRow[]): void {
    const numbers = new Set(rows.map(({ domId }) => domId));
    for (const [domId, { cells, documents, element }] of this.lines)
      if (!numbers.has(domId)) {
        for (const field of documents) field.dispose();
        for (const cell of cells) this.cells.delete(cell.element);
        element.remove();
        this.lines.delete(domId);
      }
    let previous: Element | null = null;
    for (const row of rows) {
      const line = this.lines.get(row.domId) ?? this.createLine(row);
      const position: ChildNode | null = previous ? previous.nextSibling : this.body.firstChild;
      if (position !== line.element) this.body.insertBefore(line.element, position);
      previous = line.element;
      for (const cell of line.cells) this.updateCell(cell, row);
    }
  }

  private createLine(row: TransactionRow): {
    element: HTMLTableRowElement;
    cells: Cell[];
    documents: InputField[];
  } {
    const cells = this.fields.map((field): Cell => {
      const { dataType, editStyle, limit, precision, readOnly, required } = field;
      const isNumber = dataType === 'number' || dataType === 'decimal';
      const element = h('td', { class: isNumber ? 'number' : '' });
      const isProtect = readOnly || this.transaction.isReadOnly || !cellStyles.includes(editStyle);
      const options = field.options && new Map(Array.from(field.options, ([code, text]) => [text, code]));
      const model: CellModel = {
        colName: labelOf(field),
        data: '',
        originalText: '',
        isProtect,
        isMandatory: required,
        isDropDownField: options !== null && options !== undefined,
        isDateField: editStyle === 'date',
        precision,
        limit,
        options: options ?? undefined,
      };
      return { field, element, isProtected: isProtect, model };
    });
    const { domId } = row;
    const { formNo, transaction } = this;
    const owner = { transaction, formNo, domId, isInTable: true, reveal: () => {} };
    const documents = this.documents.map((field) =>
      createInput({ ...owner, host: transaction.fields.hostOf(formNo) }, field),
    );
    const name = `line ${domId}`;
    const openPage = { type: 'button', class: 'chip', 'aria-label': `Open ${name}`, onclick: () => this.open(domId) };
    const buttons = [h('button', openPage, 'Open'), this.cards.createDeleteButton(row, name)];
    const element = h(
      'tr',
      { 'data-row': domId },
      ...cells.map((cell) => cell.element),
      ...documents.map((field) => h('td', {}, field.element)),
      h('td', {}, h('div', {}, ...buttons)),
    );
    for (const cell of cells) this.cells.set(cell.element, cell);
    const line = { element, cells, documents };
    this.lines.set(domId, line);
    return line;
  }

  private updateCell(cell: Cell, { domId, formNo, hidden, values }: TransactionRow): void {
    const { element, field, input, isProtected, model } = cell;
    const isHidden = hidden?.includes(field.name) ?? false;
    const value = isHidden ? '' : (values[field.name] ?? '');
    model.isProtect = isProtected || isHidden;
    const fault = this.transaction.faults.get(writeFieldId({ formNo, domId, name: field.name }));
    element.classList.toggle('wrong', fault !== '');
    element.title = fault;
    if (model.isEditing) return void (model.data !== value && input?.refresh());
    if (model.data === value && element.firstChild) return;
    model.data = value;
    this.editor.render(element, model);
  }

  /** Gives the focus to the table: keys then start at the cell that had it last, or at the first one. */
  focus(): void {
    this.body.parentElement!.focus();
  }

  /** Opens the first cell of a row that can be typed into. Returns false if there is none. */
  async startLine(domId: number): Promise<boolean> {
    const cell = this.lines.get(domId)?.cells.find(({ model }) => !model.isProtect);
    return cell !== undefined && this.editor.startEdit(cell.element);
  }

  /** Returns whether all values are there and right. If not, the first wrong cell opens. */
  check(): boolean {
    const { faults } = this.transaction;
    for (const { cells } of this.lines.values())
      for (const cell of cells) {
        const { element, field, input, model } = cell;
        if (model.isProtect) continue;
        const name = writeFieldId({ formNo: this.formNo, domId: this.rowOf(element), name: field.name });
        const missing = model.isMandatory && !model.data.trim() ? `${model.colName} must be filled.` : '';
        // A cell with an unreadable text is still open, and its input has the fault. What the server has found does not
        // count: it decides again.
        const fault = (model.isEditing && input?.fault) || missing || refusalOf(cell) || faults.takeWarning(name);
        if (!fault) continue;
        faults.set(name, fault);
        if (model.isEditing) input?.control.focus();
        else void this.editor.startEdit(element);
        this.fault.textContent = `*${fault}`;
        return false;
      }
    return true;
  }

  indexOf(element: Element | null): number {
    return [...this.body.rows].findIndex((row) => row.contains(element));
  }
  find(index: number): Element | undefined {
    return this.body.rows[index];
  }
}
