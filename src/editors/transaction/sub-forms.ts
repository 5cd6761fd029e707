import { readTaxLines, type RowValues, type TransactionRow } from '../../contract/index.ts';
import { getPrimaryKeyValue, taxForm } from '../../objects/index.ts';
import type { RowStore } from './row-store.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { Taxes } from './taxes.ts';
import type { Place } from './faces.ts';

/** A form whose rows belong to one row of the form above. */
export interface SubForm {
  formNo: number;
  title: string;
  /** Value of the row above by which its rows are found; empty when it has none yet. */
  parentKey: string;
  isLocked: boolean;
  /** Rows of it that are known. */
  count: number;
}

/** "3:Samples,4:Feedback" */
const namesOf = ({ chg_subFormName: names = '' }: RowValues) =>
  new Map(names.split(',').map((entry) => [Number(entry.split(':')[0]), entry.slice(entry.indexOf(':') + 1).trim()]));

/** The sub-forms of an open transaction. */
export class SubForms {
  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly store: RowStore,
    private readonly selection: Selection,
  ) {}

  private keyColumnsOf(formNo: number): string {
    return this.state.details.getForm(formNo)?.parentKeyCol ?? '';
  }

  /**
   * The sub-forms of a row, by default of the one at hand. They are locked until the row has its key. An item change
   * can lock and rename them too.
   */
  of(row = this.store.current): SubForm[] {
    if (!row) return [];
    const { data, details } = this.state;
    const { formNo, values } = row;
    const names = namesOf(values);
    const locked = (values.protect_subform ?? '').split(',').map(Number);
    const subForms = details.getSubForms(formNo).map((no) => {
      const columns = this.keyColumnsOf(no);
      const parentKey = getPrimaryKeyValue(columns, values);
      const hasKey = !columns || parentKey.replaceAll(':', '') !== '';
      return {
        formNo: no,
        title: names.get(no) || (details.getForm(no)?.title ?? ''),
        parentKey,
        isLocked: !hasKey || locked.includes(no),
        count: data.getSubRows(no, columns, parentKey).length,
      };
    });
    if (row.taxes === undefined) return subForms;
    const taxes = { formNo: taxForm, title: 'Taxes', parentKey: '', isLocked: false };
    return [...subForms, { ...taxes, count: readTaxLines(row.taxes).length }];
  }

  /** Known rows of a row's sub-form. */
  getRows({ formNo, parentKey }: SubForm, row: TransactionRow): TransactionRow[] {
    if (formNo === taxForm) return readTaxLines(row.taxes);
    return this.state.data.getSubRows(formNo, this.keyColumnsOf(formNo), parentKey);
  }

  /** Opens one of the row at hand, or of a row in the list: its own list, or its only page. */
  open(formNo: number, listed?: TransactionRow): Promise<boolean> {
    const { store, selection, server, lock, taxes } = this;
    const { data, details, isReadOnly, way } = this.state;
    return lock.do('openSubForm', async () => {
      if (!isReadOnly && !listed) await store.validate();
      // The server may not know the row yet.
      if (listed && selection.isOpen) await selection.tell(listed.formNo);
      const row = listed ? data.getRow(listed.formNo, listed.domId) : store.current;
      const sub = this.of(row).find((form) => form.formNo === formNo);
      if (!row || !sub || sub.isLocked) return;
      if (!listed) way.place.earlier.push(structuredClone(row));
      if (formNo === taxForm) return taxes.open(row);
      const above = { row, key: sub.parentKey };
      const parameters = { PK_COL_VAL: sub.parentKey };
      const answer = await server.ask({ action: 'GET_DETAIL_FORM_DATA', formNo, parameters });
      let [own] = data.loadSubRows(formNo, this.keyColumnsOf(formNo), sub.parentKey, answer.rows);
      if (details.getTabType(formNo) !== 'F') return way.enter({ formNo, domId: 0, above });
      if (!own) data.putRow((own = await store.begin(formNo, row)));
      way.enter({ formNo, domId: own.domId, above });
    });
  }

  /** Throws if a required sub-form of the row is empty. */
  checkRequired(row = this.store.current): void {
    const { details } = this.state;
    const isMissing = ({ formNo, count, isLocked }: SubForm) =>
      !count && !isLocked && details.getView(formNo).isRequired;
    const title = this.of(row).find(isMissing)?.title;
    if (!title) return;
    const reason = `${title} is not filled, this is mandatory to complete transaction.`;
    throw new Error(`Message : ${title} is mandatory.\nDescription: ${reason}`);
  }

  /** Rows of all sub-forms that belong to a row. */
  getRowsUnder(row: TransactionRow): TransactionRow[] {
    const { data } = this.state;
    return this.of(row).flatMap(({ formNo, parentKey }) => {
      const columns = this.keyColumnsOf(formNo);
      return columns ? data.getSubRows(formNo, columns, parentKey) : [];
    });
  }

  /**
   * Removes the sub-form rows that belong to an earlier key of the row. This waits until the user leaves the page,
   * because he may take his change back before.
   */
  async removeOrphans({ formNo, earlier }: Place): Promise<void> {
    const { store } = this;
    const { data, isReadOnly } = this.state;
    const orphans = earlier.flatMap((before) =>
      this.of(before).flatMap(({ formNo: no, parentKey }) => {
        const columns = this.keyColumnsOf(no);
        const isKeyOf = ({ values }: TransactionRow) => getPrimaryKeyValue(columns, values) === parentKey;
        return !columns || data.getRows(formNo).some(isKeyOf) ? [] : data.getSubRows(no, columns, parentKey);
      }),
    );
    if (orphans.length && !isReadOnly) await store.takeOut([...new Set(orphans)]);
  }
}
