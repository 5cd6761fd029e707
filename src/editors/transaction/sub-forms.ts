import { readTaxLines, type RowValues, type TransactionRow } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import { getPrimaryKeyValue, isOwn, isRemoved, taxForm } from '../../objects/index.ts';
import type { RowStore } from './row-store.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import type { Taxes } from './taxes.ts';
import type { OpenPage } from './types.ts';

/** A form whose rows belong to one row of the form above. */
export interface SubForm {
  formNo: number;
  title: string;
  /** Key of the row above, by which the sub-form's rows are found; empty while the row has no key. */
  parentKey: string;
  isLocked: boolean;
  /** Number of rows that were loaded so far, without removed ones and those that are only offered. */
  count: number;
}

/** Titles of sub-forms by form number, from a row that renames them: "3:Samples,4:Feedback". */
const titlesOf = ({ chg_subFormName: names = '' }: RowValues) =>
  new Map(names.split(',').map((entry) => [Number(entry.split(':')[0]), entry.slice(entry.indexOf(':') + 1).trim()]));

/** Whether a row has the key by which its sub-forms' rows are found. */
const hasKey = (columns: string, key: string) => !columns || key.replaceAll(':', '') !== '';

/** The sub-forms of an open transaction. */
export class SubForms {
  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly store: RowStore,
    private readonly selection: Selection,
  ) {}

  private keyColumnsOf(formNo: number): string {
    return this.transaction.details.getForm(formNo)?.parentKeyCol ?? '';
  }

  /** Rows of a sub-form that belong to the key of a row above. A row without a key has none. */
  private findRows(formNo: number, parentKey: string): TransactionRow[] {
    const columns = this.keyColumnsOf(formNo);
    return hasKey(columns, parentKey) ? this.transaction.data.getSubRows(formNo, columns, parentKey) : [];
  }

  /**
   * The sub-forms of a row, by default of the one at hand. They are locked until the row has its key. An item change
   * can lock and rename them too.
   */
  of(row = this.store.current): SubForm[] {
    if (!row) return [];
    const { details } = this.transaction;
    const { formNo, values } = row;
    const titles = titlesOf(values);
    const locked = (values.protect_subform ?? '').split(',').map(Number);
    const subForms = details.getSubForms(formNo).map((no) => {
      const columns = this.keyColumnsOf(no);
      const parentKey = getPrimaryKeyValue(columns, values);
      return {
        formNo: no,
        title: titles.get(no) || (details.getForm(no)?.title ?? ''),
        parentKey,
        isLocked: !hasKey(columns, parentKey) || locked.includes(no),
        count: this.findRows(no, parentKey).filter((subRow) => isOwn(subRow) && !isRemoved(subRow)).length,
      };
    });
    if (row.taxes === undefined) return subForms;
    const taxes = { formNo: taxForm, title: 'Taxes', parentKey: '', isLocked: false };
    return [...subForms, { ...taxes, count: readTaxLines(row.taxes).length }];
  }

  /** The rows of a row's sub-form that were loaded so far. */
  getRows({ formNo, parentKey }: SubForm, row: TransactionRow): TransactionRow[] {
    if (formNo === taxForm) return readTaxLines(row.taxes);
    return this.findRows(formNo, parentKey);
  }

  /**
   * Opens a sub-form of the row at hand, or of a row in the list. It shows as a list, or as the page of its only row.
   */
  open(formNo: number, listedRow?: TransactionRow): Promise<boolean> {
    const { store, selection, server, lock, taxes } = this;
    const { data, details, isReadOnly, pages } = this.transaction;
    return lock.do('openSubForm', async () => {
      if (!isReadOnly && !listedRow) await store.validate();
      // The server may not know the row yet.
      if (listedRow && selection.isOpen) await selection.sendTouched(listedRow.formNo);
      const row = listedRow ? data.getRow(listedRow.formNo, listedRow.domId) : store.current;
      const subForm = this.of(row).find((form) => form.formNo === formNo);
      if (!row || !subForm || subForm.isLocked) return;
      if (!listedRow) pages.current.earlierRows.push(structuredClone(row));
      if (formNo === taxForm) return taxes.open(row);
      const above = { row, key: subForm.parentKey };
      const parameters = { PK_COL_VAL: subForm.parentKey };
      const answer = await server.ask({ action: 'GET_DETAIL_FORM_DATA', formNo, parameters, above: row });
      let [onlyRow] = data.loadSubRows(formNo, this.keyColumnsOf(formNo), subForm.parentKey, answer.rows);
      // Only a form of the type "F" is a page of fields.
      if (details.getTabType(formNo) !== 'F') return pages.open({ formNo, domId: 0, above });
      if (!onlyRow) data.putRow((onlyRow = await store.createRow(formNo, row)));
      pages.open({ formNo, domId: onlyRow.domId, above });
    });
  }

  /** Throws if a required sub-form of the row is empty. */
  checkRequired(row = this.store.current): void {
    const { details } = this.transaction;
    const isMissing = ({ formNo, count, isLocked }: SubForm) =>
      !count && !isLocked && details.getView(formNo).isRequired;
    const title = this.of(row).find(isMissing)?.title;
    if (!title) return;
    const reason = `${title} is not filled, this is mandatory to complete transaction.`;
    throw new Error(`Message : ${title} is mandatory.\nDescription: ${reason}`);
  }

  /** Rows of all sub-forms that belong to a row. */
  getRowsUnder(row: TransactionRow): TransactionRow[] {
    return this.of(row).flatMap(({ formNo, parentKey }) =>
      this.keyColumnsOf(formNo) ? this.findRows(formNo, parentKey) : [],
    );
  }

  /** Rows of sub-forms that belong to an earlier key of the row at hand. */
  private findOrphans({ formNo, earlierRows }: OpenPage): TransactionRow[] {
    const { data, isReadOnly } = this.transaction;
    if (isReadOnly) return [];
    const orphans = earlierRows.flatMap((before) =>
      this.of(before).flatMap(({ formNo: no, parentKey }) => {
        const columns = this.keyColumnsOf(no);
        const isKeyOf = ({ values }: TransactionRow) => getPrimaryKeyValue(columns, values) === parentKey;
        return !columns || data.getRows(formNo).some(isKeyOf) ? [] : this.findRows(no, parentKey);
      }),
    );
    return [...new Set(orphans)];
  }

  /**
   * Asks the user before the rows of an earlier key are deleted, because he may only have wanted to mend that key.
   * Rejects if he wants to keep them.
   */
  async confirmOrphans(page: OpenPage): Promise<void> {
    const { details } = this.transaction;
    const orphans = this.findOrphans(page).filter((row) => isOwn(row) && !isRemoved(row));
    if (!orphans.length) return;
    const titles = [...new Set(orphans.map(({ formNo }) => details.getForm(formNo)?.title ?? ''))].join(', ');
    const question = `What you have entered under "${titles}" belongs to the value that stood here before. It will be deleted. Do you want to go on?`;
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, 'Warning'))) throw new SuiteFailure('errors');
  }

  /**
   * Removes the sub-form rows that belong to an earlier key of the row. This is done when the user leaves the page,
   * because the key may be changed back before that.
   */
  async removeOrphans(page: OpenPage): Promise<void> {
    const orphans = this.findOrphans(page);
    if (orphans.length) await this.store.remove(orphans);
  }
}
