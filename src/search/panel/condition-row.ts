/*
 * Draws one condition of a filter and turns what the user enters into a `FilterCondition`. The
 * choices of column, operator, kind and joint sit in the row's own `FieldValues`; a change there
 * either reports the joint to the owner or renews the operators and the value inputs. Those inputs
 * have hosts of their own and hand their text back through `changed` into `values`. `fault` and
 * `condition` are computed from both whenever they are read, and the owner has to see an empty
 * `fault` before it reads `condition`.
 */
import { filterOperators, type ColumnInfo, type FilterCondition, type FilterOperator } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import { FieldValues, ListField, type InputField } from '../../widgets/index.ts';
import { faultOfDay, faultOfRange } from '../model/calendar.ts';
import { offeredColumns } from '../model/scope.ts';
import type { TypedNames } from './typed-names.ts';
import { createValueInput } from './value-input.ts';

type Joint = FilterCondition['joint'];

export interface ConditionSettings {
  details: ObjDetails;
  names: TypedNames;
  /** Offers a prompt in place of a value: the user enters the value each time he uses the filter. */
  allowsPrompts: boolean;
  /** Called when the user has joined another condition by AND or OR, or removed the joint. */
  joined(joint: Joint): void;
}

/** Operators that compare only a part of the value. */
const partOperators: FilterOperator[] = ['CONTAINS', 'LIKE STARTS WITH', 'LIKE ENDS WITH'];
/** Operators for numbers and dates. */
const comparisons: FilterOperator[] = ['=', '!=', '>', '<', '>=', '<=', 'BETWEEN'];
let rowCount = 0;

/** One condition of a filter: a column, an operator, a value, and the joint to the next condition. */
export class ConditionRow extends Panel {
  /**
   * Prefix of the row's field ids, such as `Condition.3.operator`. The count runs on across
   * popups, so no two rows share an id.
   */
  private readonly id = `Condition.${++rowCount}`;
  private readonly fields = new FieldValues([], (fieldId) => this.onFieldChange(fieldId));
  private readonly operator: ListField;
  private readonly joint: ListField;
  private readonly inputsElement = h('div', { class: 'filterCondnHzPnl' });
  private inputs: InputField[] = [];
  /**
   * Entered text by position: From at 0 and To at 1 for BETWEEN, one item per code for IN,
   * otherwise a single item.
   */
  private values: string[] = [];

  constructor(private readonly settings: ConditionSettings) {
    super(h('fieldset', { class: 'filterCondVertPnl' }));
    const columns = offeredColumns(settings.details).map(
      (column) => [column.displayName, column.physicalName] as const,
    );
    this.addList('column', 'Field Name', columns);
    this.operator = this.addList('operator', 'Operator', []);
    if (settings.allowsPrompts) {
      this.fields.set(`${this.id}.kind`, 'Value');
      this.addList(
        'kind',
        'Value or prompt',
        ['Value', 'Prompt'].map((kind) => [kind, kind] as const),
      );
    }
    this.element.append(this.inputsElement);
    this.joint = this.addList(
      'joint',
      'Joined by',
      ['AND', 'OR'].map((joint) => [joint, joint] as const),
    );
  }

  private addList(name: string, label: string, options: (readonly [string, string])[]): ListField {
    const all = name === 'joint' ? [['', ''] as const, ...options] : options;
    return this.add(new ListField({ fieldId: `${this.id}.${name}`, host: this.fields, label, options: all }));
  }

  private getEntry(name: string): string {
    return this.fields.getValue(`${this.id}.${name}`);
  }
  private get column(): ColumnInfo | undefined {
    const name = this.getEntry('column');
    return offeredColumns(this.settings.details).find(({ physicalName }) => physicalName === name);
  }
  private get isPrompt(): boolean {
    return this.getEntry('kind') === 'Prompt';
  }

  setJoint(joint: Joint): void {
    this.fields.set(`${this.id}.joint`, joint);
    this.joint.refresh();
  }

  /** Message about a missing or invalid entry; empty if the condition is complete. */
  get fault(): string {
    if (!this.column) return 'No Filter Expression Is Created !';
    if (!this.getEntry('operator')) return 'Please ! Select Appropriate Operator(s) From The Operators List.';
    // An untouched input leaves `values` empty, and `some` finds nothing in an empty list, so the
    // length is checked as well.
    const isBlank = !this.isPrompt && (!this.values.length || this.values.some((value) => !value.trim()));
    if (isBlank) return 'Please ! Provide Value(s) In The Value Textbox(s)';
    if (this.isPrompt) return '';
    const { type } = this.column;
    const dayFault = type.startsWith('date') && this.values.map(faultOfDay).find(Boolean);
    return dayFault || (this.getEntry('operator') === 'BETWEEN' ? faultOfRange(type, this.values) : '');
  }

  /**
   * Needs an empty `fault`: without a column this throws. A prompt for BETWEEN gives ['?', '?'],
   * one mark for each bound.
   */
  get condition(): FilterCondition {
    const operator = this.getEntry('operator') as FilterOperator;
    const prompts = operator === 'BETWEEN' ? ['?', '?'] : ['?'];
    return {
      column: this.column!.physicalName,
      operator,
      values: this.isPrompt ? prompts : this.values.map((value) => value.trim()),
      joint: this.getEntry('joint') as Joint,
    };
  }

  private onFieldChange(fieldId: string): void {
    // `Condition.3.operator` loses `Condition.3` and the dot: 11 characters plus 1, which leaves
    // `operator`.
    const name = fieldId.slice(this.id.length + 1);
    // A new joint must return here, as drawing the values again would erase what was typed.
    if (name === 'joint') return this.settings.joined(this.getEntry('joint') as Joint);
    if (name === 'column') this.offerOperators();
    this.drawValues();
  }

  /** Offers the operators that fit the column: all for a text, only comparisons for numbers and days. */
  private offerOperators(): void {
    const { column } = this;
    const isText = !column || column.type === 'char';
    const operators = isText ? filterOperators : filterOperators.filter((operator) => comparisons.includes(operator));
    // An operator that still fits stays. After CONTAINS on a text, a change to a number column
    // falls back to '='; so does the first choice of a column, when no operator is set yet.
    if (!operators.some((operator) => operator === this.getEntry('operator')))
      this.fields.set(`${this.id}.operator`, '=');
    this.operator.setOptions(operators.map((operator) => [operator, operator]));
  }

  private drawValues(): void {
    // `splice(0)` empties the list while it hands out the old inputs to dispose of. The typed
    // values go with them, so a change of column, operator or kind starts blank.
    for (const input of this.inputs.splice(0)) input.dispose();
    this.values = [];
    const { column, settings } = this;
    if (!column || this.isPrompt) return;
    const operator = this.getEntry('operator') as FilterOperator;
    this.inputs = (operator === 'BETWEEN' ? ['From', 'To'] : ['Value']).map((label, at) =>
      createValueInput({
        details: settings.details,
        names: settings.names,
        column: column.logicalName,
        type: column.type,
        label,
        multiple: operator === 'IN',
        isPart: partOperators.includes(operator),
        changed: (value) => {
          if (operator === 'IN') this.values = value.split(',').filter(Boolean);
          else this.values[at] = value;
        },
      }),
    );
    // Without the two blanks, filling only To would leave a hole at index 0, which `some` in
    // `fault` skips, and the missing From would pass as complete.
    if (operator === 'BETWEEN') this.values = ['', ''];
    this.inputsElement.replaceChildren(...this.inputs.map(({ element }) => element));
  }

  override dispose(): void {
    // The inputs were not passed to `add`, so the row disposes of them itself.
    for (const input of this.inputs) input.dispose();
    super.dispose();
  }
}
