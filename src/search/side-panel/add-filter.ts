import { h, Panel } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { RowList } from '../../objects/index.ts';
import { EntryPopup, FieldValues, ListField, offerOptions, VeltoTextBox } from '../../widgets/index.ts';
import { expressionsTitle, type SettingsStore } from '../model/settings.ts';
import { Fault } from '../panel/fault.ts';
import { FilterPopup } from '../panel/filter-popup.ts';

/** Messages for the codes by which the server refuses a filter. */
const refusals: Record<string, string> = {
  Exist: 'Filter Already Exits',
  columnExist: 'Filter is already created for this column',
};

/** Adds a quick filter on the server. Returns a message if it is refused, or an empty text. */
async function addFilter(store: SettingsStore, formNo: number, parameters: Record<string, string>): Promise<string> {
  // A colon separates the names when several filters are removed together.
  if (parameters.FILTER_NAME?.includes(':')) return 'A name cannot hold ":".';
  const refusal = await store.change('ADD_QUICK_FLTR_DTL', { FORM_NO: formNo, ...parameters });
  return refusal && (refusals[refusal] ?? refusal);
}

/** Popup in which the user adds a quick filter: a column whose values the smart filter offers. */
class ColumnFilterPopup extends EntryPopup {
  private readonly values: FieldValues;
  private readonly fault = new Fault(this.element);

  constructor(
    private readonly list: RowList,
    private readonly store: SettingsStore,
  ) {
    super('Add filter');
    const { details, formNo } = list;
    const fields = (details.getLayout(formNo)?.fields ?? []).filter(({ visible, label }) => visible && label);
    const name = { fieldId: 'Filter.1.name', label: 'Filter Name', maxLength: 20 };
    // The filter is named after the chosen column until the user types another name.
    const isTyped = () => this.getEntry('name') && !fields.some(({ label }) => label === this.getEntry('name'));
    this.values = new FieldValues([['Filter.1.choice', 'many']], (fieldId) => {
      if (fieldId !== 'Filter.1.column' || isTyped()) return;
      this.values.set(name.fieldId, fields.find((field) => field.name === this.getEntry('column'))?.label ?? '');
      nameBox.refresh();
    });
    const host = this.values;
    const nameBox = new VeltoTextBox({ ...name, host });
    const columns = fields.map((field) => [field.label, field.name] as const);
    const choices = [
      ['Several values', 'many'],
      ['One value', 'one'],
    ] as const;
    const body = this.add(new Panel(h('div', { class: 'homePgFltrPopupVPnl verticalPanelContent' })));
    body.add(this.fault);
    body.add(new ListField({ fieldId: 'Filter.1.column', host, label: 'Column', options: columns }));
    body.add(nameBox);
    body.add(new ListField({ fieldId: 'Filter.1.choice', host, label: 'Choose', options: choices }));
  }

  private getEntry(name: string): string {
    return this.values.getValue(`Filter.1.${name}`).trim();
  }

  private get entryFault(): string {
    const name = this.getEntry('name');
    if (!this.getEntry('column')) return 'Please Select Column Name';
    if (!name) return 'FilterName Is Empty !';
    return name.toLowerCase() === expressionsTitle.toLowerCase() ? refusals.Exist! : '';
  }

  /** Not called: `finish` waits for the server before it closes the popup. */
  protected override submit(): void {}

  protected override finish(): void {
    this.fault.text = this.entryFault;
    if (this.fault.text) return;
    const parameters = {
      FILTER_NAME: this.getEntry('name'),
      EXPR_VALUE: this.getEntry('column'),
      FILTER_GUI: this.getEntry('choice'),
    };
    // The type "C" is a filter by a column, "E" one by an expression.
    addFilter(this.store, this.list.formNo, { ...parameters, FILTER_TYPE: 'C', DEFAULT_OPT: 'N' }).then(
      (refusal) => {
        this.fault.text = refusal;
        if (!refusal) this.hide();
      },
      (error) => (this.fault.text = failureText(error)),
    );
  }
}

/**
 * Lets the user add a filter by a column, or by an expression. The server only knows expressions for the first form.
 * `onEnabled` is called with the name of a new expression that applies at once.
 */
export function offerNewFilter(
  list: RowList,
  store: SettingsStore,
  onEnabled: (name: string) => void,
  anchor: Element,
): void {
  if (list.formNo !== 1) return new ColumnFilterPopup(list, store).show();
  const openExpression = () =>
    new FilterPopup({
      details: list.details,
      allowsPrompts: false,
      save: async ({ name, expression, isDefault }) => {
        const refusal = await addFilter(store, list.formNo, {
          FILTER_NAME: name,
          EXPR_VALUE: expression,
          FILTER_TYPE: 'E',
          FILTER_GUI: '',
          DEFAULT_OPT: isDefault ? 'Y' : 'N',
        });
        if (!refusal && isDefault) onEnabled(name);
        return refusal;
      },
    }).show();
  offerOptions(anchor, [
    { title: 'Filter by column', run: () => new ColumnFilterPopup(list, store).show() },
    { title: 'Filter by expression', run: openExpression },
  ]);
}
