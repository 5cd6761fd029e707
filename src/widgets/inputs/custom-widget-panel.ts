import { checkNull, debugLog, equalsIgnoreCase, getDefaultDisplayName, messageOf } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { InputField, type FieldSettings } from './field.ts';

interface Column {
  name: string;
  title: string;
  type: string;
  readOnly: boolean;
}

/**
 * Value of an empty field: lists of the names, titles and types of the columns, "1" for those that are protected, and
 * the first row.
 */
const defaultValue =
  '{"name": "stock|stock_info|expiry_date", "disp_name": "Pend Stk.|Batch No.|Expiry", "type": "number|text|text", "protect": "0|0|1", "1": "||" }';

const split = (text: string) => text.split('|').map((part) => part.trim());
/** Keys that describe the columns. All other keys are row ids. */
const reserved = ['name', 'disp_name', 'type', 'protect'];

/** Reads the columns from a value. A list with another length than that of the names is ignored. */
function readColumns(data: Record<string, string>): Column[] {
  const valueOf = (member: string) => Object.entries(data).find(([key]) => equalsIgnoreCase(key, member))?.[1];
  const names = split(valueOf('name') ?? '');
  const fitting = (member: string, text = valueOf(member)) => {
    const parts = text === undefined ? [] : split(text);
    return parts.length === names.length ? parts : undefined;
  };
  const titles = fitting('disp_name', valueOf('disp_name')?.replace(/\|+$/, ''));
  return names.map((name, at) => ({
    name,
    title: titles?.[at] ?? getDefaultDisplayName(name),
    type: fitting('type')?.[at] ?? 'text',
    readOnly: fitting('protect')?.[at] === '1',
  }));
}

/** A small table inside a field. The field's value is a JSON text with its columns and rows. */
export class VeltoCustomWidgetPanel extends InputField<HTMLDivElement> {
  declare private data: Record<string, string>;
  declare private columns: Column[];

  constructor(settings: FieldSettings) {
    super(h('div', { role: 'group', 'aria-label': settings.label }), settings, 'custom');
  }

  protected override read(): string {
    return JSON.stringify(this.data);
  }

  protected override show(value: string): void {
    try {
      const data = JSON.parse(value.trim() || defaultValue) as Record<string, unknown>;
      this.data = Object.fromEntries(Object.entries(data).map(([name, text]) => [name, checkNull(text)]));
      this.columns = readColumns(this.data);
    } catch (error) {
      debugLog(`No table in the value: ${messageOf(error)}`);
      [this.data, this.columns] = [{}, []];
    }
    this.draw();
  }

  private get rowIds(): string[] {
    return Object.keys(this.data).filter((key) => !reserved.includes(key.toLowerCase()));
  }

  /** Returns the values of a row by column name. The map is empty if the row has not as many values as columns. */
  private getFieldValueMap(rowText: string): Map<string, string> {
    const values = split(rowText);
    return new Map(
      values.length === this.columns.length ? this.columns.map(({ name }, at) => [name, values[at]!]) : [],
    );
  }

  private draw(): void {
    const { columns, control, settings } = this;
    const titles = columns.map(({ title }) => h('span', {}, title));
    control.style.setProperty('--columns', String(columns.length));
    control.replaceChildren(
      h('div', { class: 'customFeedPnl customFeedTitles', 'aria-hidden': 'true' }, ...titles),
      ...this.rowIds.map((rowId) => this.drawRow(rowId)),
    );
    if (settings.readOnly || columns.length === 0) return;
    const add = () => this.addRow();
    control.append(
      h('button', {
        type: 'button',
        class: 'addIcon icon-add addIconForBrowser',
        'aria-label': 'Add a row',
        onclick: add,
      }),
    );
  }

  private drawRow(rowId: string): HTMLElement {
    const [form = '', domId = ''] = this.fieldId.split('.');
    const idOf = (part: string) => `${form}.${domId}.${rowId}.${part}`;
    const values = this.getFieldValueMap(this.data[rowId]!);
    const inputs = this.columns.map(({ name, title, type, readOnly }) => {
      const input = h('input', {
        id: idOf(name),
        value: values.get(name),
        inputmode: equalsIgnoreCase(type, 'number') ? 'decimal' : 'text',
        readonly: readOnly || this.settings.readOnly || !/^(text|number)$/i.test(type),
        'aria-label': title,
      });
      input.addEventListener('input', () => {
        // A "|" would begin the next column.
        values.set(name, input.value.trim().replaceAll('|', '/'));
        this.data[rowId] = this.columns.map((column) => values.get(column.name) ?? '').join('|');
      });
      return input;
    });
    const row = h('div', { id: `${domId}_${rowId}`, fieldId: `${domId}_${rowId}`, class: 'customFeedPnl' }, ...inputs);
    if (this.settings.readOnly) return row;
    const remove = () => {
      const at = this.rowIds.indexOf(rowId);
      this.change(() => delete this.data[rowId]);
      // The focus moves to the next row instead of getting lost.
      const buttons = this.control.querySelectorAll<HTMLElement>('.customFeed-RemoveLbl');
      (buttons[at] ?? buttons[at - 1])?.focus();
    };
    const style = 'cancelButtonIcon icon-cancel customFeed-RemoveLbl';
    row.append(
      h('button', {
        type: 'button',
        id: idOf('remove'),
        class: style,
        'aria-label': 'Remove the row',
        onclick: remove,
      }),
    );
    return row;
  }

  private addRow(): void {
    const last = Math.max(1, ...this.rowIds.map(Number).filter(Number.isFinite));
    this.change(() => (this.data[last + 1] = '|'.repeat(this.columns.length - 1)));
    this.control.querySelector<HTMLElement>(':nth-last-child(1 of .customFeedPnl) > input:not([readonly])')?.focus();
  }

  private change(edit: () => void): void {
    edit();
    this.draw();
    this.commit();
  }
}
