import { debugLog, messageOf } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import './health.css';

/** A measured value, as the field stores it. */
interface Measure {
  Type: string;
  Label: string;
  Value: string;
  Unit: string;
}

/** Reads the measured values. If they stand in lists within the list, they can only be viewed. */
function readMeasures(value: string): { rows: Measure[]; isNested: boolean } {
  const measures = value.trim() ? (JSON.parse(value) as (Measure | Measure[])[]) : [];
  return { rows: measures.flat(), isNested: measures.some(Array.isArray) };
}

const writeMeasures = (rows: Measure[]): string =>
  JSON.stringify(rows.map(({ Type = '', Label = '', Value = '', Unit = '' }) => ({ Type, Label, Value, Unit })));

/** A field for measured values of a patient. Its own value lists what is measured, each with a name and a unit. */
export class HealthRecord extends Widget implements FormatView {
  constructor(private readonly field: FormatField) {
    super(h('div', { class: 'healthRecord wideFormat' }));
  }

  show(value: string): void {
    try {
      const { rows, isNested } = readMeasures(value);
      const isFixed = isNested || this.field.readOnly;
      this.element.replaceChildren(...rows.map((row) => this.drawRow(row, rows, isFixed)));
      if (!rows.length) this.element.replaceChildren(h('p', {}, 'There is nothing to be measured.'));
    } catch (error) {
      debugLog(`No health record: ${messageOf(error)}`);
      this.element.replaceChildren(h('p', { role: 'status' }, 'These values cannot be read. They stay as they are.'));
    }
  }

  private drawRow(row: Measure, rows: Measure[], isFixed: boolean): HTMLElement {
    const { Type = '', Label = '', Value = '', Unit = '' } = row;
    const inputMode = /num|dec|int/i.test(Type) ? 'decimal' : 'text';
    const box = h('input', { class: 'formatText', value: Value, readonly: isFixed, inputmode: inputMode });
    const report = (isTyping: boolean) => {
      row.Value = box.value;
      this.field.change(writeMeasures(rows), isTyping);
    };
    if (!isFixed) {
      box.addEventListener('input', () => report(true));
      box.addEventListener('change', () => report(false));
    }
    const measured = h('span', { class: 'measured' }, box, h('span', { class: 'unit' }, Unit));
    return h('label', {}, h('span', {}, Label), measured);
  }
}
