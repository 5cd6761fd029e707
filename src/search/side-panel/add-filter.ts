import { h, Panel } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { RowList } from '../../objects/index.ts';
import { EntryPopup, FieldValues, ListField, offerOptions, VeltoTextBox } from '../../widgets/index.ts';
import { conditionsTitle, type SettingsStore } from '../model/settings.ts';
import { Fault } from '../panel/fault.ts';
import { FilterPopup } from '../panel/filter-popup.ts';

/** Messages for the server's reasons to refuse a filter. */
const refusals: Record<string, string> = {
  Exist: 'Filter Already Exits',
  columnExist: 'Filter is already created for this column',
};

async function addFilter(store: SettingsStore, formNo: number, told: Record<string, string>): Promise<string> {
  // A colon separates the names when several filters are removed together.
  if (told.FILTER_NAME?.includes(':')) return 'A name cannot hold ":".';
  const refusal = await store.change('ADD_QUICK_FLTR_DTL', { FORM_NO: formNo, ...told });
  return refusal && (refusals[refusal] ?? refusal);
}

/** Names a column whose values the panel is to offer. */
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
    const isTyped = () => this.told('name') && !fields.some(({ label }) => label === this.told('name'));
    this.values = new FieldValues([['Filter.1.choice', 'many']], (fieldId) => {
      if (fieldId !== 'Filter.1.column' || isTyped()) return;
      this.values.set(name.fieldId, fields.find((field) => field.name === this.told('column'))?.label ?? '');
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

  private told(name: string): string {
    return this.values.getValue(`Filter.1.${name}`).trim();
  }

  private get missing(): string {
    const name = this.told('name');
    if (!this.told('column')) return 'Please Select Column Name';
    if (!name) return 'FilterName Is Empty !';
    return name.toLowerCase() === conditionsTitle.toLowerCase() ? refusals.Exist! : '';
  }

  protected override take(): void {}

  protected override finish(): void {
    this.fault.text = this.missing;
    if (this.fault.text) return;
    const told = { FILTER_NAME: this.told('name'), EXPR_VALUE: this.told('column'), FILTER_GUI: this.told('choice') };
    addFilter(this.store, this.list.formNo, { ...told, FILTER_TYPE: 'C', DEFAULT_OPT: 'N' }).then(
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
 * `enabled` gets the name of an expression that applies from now on.
 */
export function offerNewFilter(
  list: RowList,
  store: SettingsStore,
  enabled: (name: string) => void,
  anchor: Element,
): void {
  if (list.formNo !== 1) return new ColumnFilterPopup(list, store).show();
  const openExpression = () =>
    new FilterPopup({
      details: list.details,
      mayAsk: false,
      save: async ({ name, expression, isDefault }) => {
        const refusal = await addFilter(store, list.formNo, {
          FILTER_NAME: name,
          EXPR_VALUE: expression,
          FILTER_TYPE: 'E',
          FILTER_GUI: '',
          DEFAULT_OPT: isDefault ? 'Y' : 'N',
        });
        if (!refusal && isDefault) enabled(name);
        return refusal;
      },
    }).show();
  offerOptions(anchor, [
    { title: 'Filter by column', run: () => new ColumnFilterPopup(list, store).show() },
    { title: 'Filter by expression', run: openExpression },
  ]);
}
