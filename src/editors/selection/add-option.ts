import { equalsIgnoreCase } from '../../base/index.ts';
import { writeFieldId, type TransactionRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { isOwn, type ObjDetails } from '../../objects/index.ts';
import { NumberIncrementerBox, type FieldHost } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** Columns with the quantity, and with the number of pieces in a pack. */
export const addedQuantity = 'qty_1';
const packSize = 'item_integral_qty';
/** An action with this service handler puts the option on each row of its form. */
const addHandler = 'a';

export const hasAddOption = (details: ObjDetails, formNo: number): boolean =>
  details.getActions(formNo).some(({ serviceHandler }) => equalsIgnoreCase(serviceHandler.trim(), addHandler));

interface AddedRow {
  readonly transaction: OpenTransaction;
  readonly formNo: number;
  readonly domId: number;
  readonly host: FieldHost;
  readonly row: TransactionRow;
}

/**
 * The button that chooses a row with one pack of it. A counter of packs then replaces the button; at zero the row is
 * given up.
 */
export class AddOption extends Panel {
  private counter: NumberIncrementerBox | undefined;

  constructor(
    private readonly owner: AddedRow,
    private readonly name: string,
  ) {
    super(h('div', { class: 'choice-add' }));
  }

  refresh(): void {
    const { owner, name } = this;
    const { row } = owner;
    if (isOwn(row) && this.counter) return this.counter.refresh();
    this.clear();
    this.counter = undefined;
    if (!isOwn(row)) {
      const attributes = { type: 'button', 'aria-label': `Add ${name}`, onclick: () => this.addPack() };
      return this.element.append(h('button', attributes, '+Add'));
    }
    const host = { ...owner.host, itemChange: () => this.updateSelection() };
    const integralQuantity = row.values[packSize];
    this.counter = this.add(new NumberIncrementerBox({ fieldId: this.fieldId, host, label: name, integralQuantity }));
  }

  private get fieldId(): string {
    const { domId, formNo } = this.owner;
    return writeFieldId({ formNo, domId, name: addedQuantity });
  }

  addPack(): void {
    const { host, row } = this.owner;
    host.setValue(this.fieldId, String(parseInt((row.values[packSize] ?? '').replaceAll(',', ''), 10) || 1));
    void this.updateSelection();
  }

  private async updateSelection(): Promise<void> {
    const { domId, formNo, host, transaction } = this.owner;
    if (Number(host.getValue(this.fieldId))) await host.itemChange(addedQuantity, String(domId));
    else await transaction.selection.tick(formNo, domId, false);
  }
}
