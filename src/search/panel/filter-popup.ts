/*
 * Collects the name and up to five joined conditions of a new filter and hands them, as one
 * expression, to the owner's `save`. A joint chosen in a row comes back through `join`, which adds
 * or removes the row after it. On finish the entries are checked first, then typed names are
 * matched to records, and only then are the conditions read and saved. Messages from all these
 * steps show in the one `fault`.
 */
import { writeExpression } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import { EntryPopup, FieldValues, VeltoCheckBox, VeltoTextBox } from '../../widgets/index.ts';
import { ConditionRow } from './condition-row.ts';
import { Fault } from './fault.ts';
import { TypedNames } from './typed-names.ts';

export interface NewFilter {
  name: string;
  expression: string;
  isDefault: boolean;
}
export interface FilterPopupSettings {
  details: ObjDetails;
  /** The filter may ask for values each time it is used. */
  allowsPrompts: boolean;
  /** Saves the filter. Returns the reason if the server refuses it, or an empty text, which closes the popup. */
  save(filter: NewFilter): Promise<string>;
}

const maxConditions = 5;
const maxNameLength = 20;

/** Popup in which the user names a filter and enters its conditions, joined by AND and OR. */
export class FilterPopup extends EntryPopup {
  private readonly values = new FieldValues();
  private readonly rows: Panel;
  private readonly fault = new Fault(this.element);
  private readonly names = new TypedNames();
  private isSaving = false;

  constructor(private readonly settings: FilterPopupSettings) {
    super('Add filter');
    const body = this.add(new Panel(h('div', { class: 'homePgFltrPopupVPnl verticalPanelContent' })));
    body.add(this.fault);
    const name = { fieldId: 'Filter.1.name', host: this.values, label: 'Filter Name', maxLength: maxNameLength };
    body.add(new VeltoTextBox(name));
    this.rows = body.add(new Panel(h('div', { class: 'filterAddConditionFlwPnl' })));
    body.add(new VeltoCheckBox({ fieldId: 'Filter.1.default', host: this.values, label: 'Enable By Default' }));
    this.addRow();
  }

  private get conditions(): ConditionRow[] {
    return this.rows.children as ConditionRow[];
  }

  private addRow(): void {
    const { names } = this;
    const { details, allowsPrompts } = this.settings;
    // Must not be called while the row is being built: `row` is set only after the constructor
    // returns.
    const joined = (joint: string) => this.join(row, joint !== '');
    const row = this.rows.add(new ConditionRow({ details, allowsPrompts: allowsPrompts, names, joined }));
  }

  /**
   * Adds a condition after a new joint. If a joint is removed, the next condition goes too, and its joint moves here.
   */
  private join(row: ConditionRow, isJoined: boolean): void {
    // With A AND B OR C, clearing the joint of A removes B and gives A the OR, which now leads to
    // C. Changing AND to OR meets neither branch.
    const at = this.conditions.indexOf(row);
    const next = this.conditions[at + 1];
    if (next && !isJoined) {
      row.setJoint(next.fault ? '' : next.condition.joint);
      next.dispose();
    } else if (!next && isJoined) {
      this.fault.text =
        row.fault || (this.conditions.length < maxConditions ? '' : 'Maximum 5 filter conditions are allowed');
      // If the row is incomplete or is the fifth, the joint is taken back, so that it does not
      // stand without a condition after it.
      if (this.fault.text) row.setJoint('');
      else this.addRow();
    }
  }

  protected override submit(): void {}

  protected override finish(): void {
    void this.save();
  }

  private async save(): Promise<void> {
    if (this.isSaving) return;
    const name = this.values.getValue('Filter.1.name').trim();
    this.fault.text = name ? (this.conditions.map(({ fault }) => fault).find(Boolean) ?? '') : 'FilterName Is Empty !';
    if (this.fault.text) return;
    const isDefault = this.values.getValue('Filter.1.default') === 'true';
    // No `await` stands between the check of this flag and here, so a second press cannot start
    // another save.
    this.isSaving = true;
    try {
      // Matching typed names can still change the rows' values, so the conditions are read after
      // it.
      if (!(await this.names.findRecords())) return;
      const conditions = this.conditions.map(({ condition }) => condition);
      const hasPrompt = conditions.some(({ values }) => values.includes('?'));
      // A filter named Medium that has a prompt is saved as `Medium?`.
      const filter = { name: hasPrompt ? `${name}?` : name, expression: writeExpression(conditions), isDefault };
      this.fault.text = await this.settings.save(filter);
      if (!this.fault.text) this.hide();
    } catch (error) {
      this.fault.text = failureText(error);
    } finally {
      this.isSaving = false;
    }
  }
}
