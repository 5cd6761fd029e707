import { writeFieldId, type FieldId, type ServerError, type TransactionRow } from '../../contract/index.ts';
import type { HandleError } from '../../net/index.ts';
import { isOwn, isRemoved } from '../../objects/index.ts';
import { getEntryFields, isChoosing } from './choosing.ts';
import { noAnswerYet } from '../../transactions/index.ts';
import type { TransactionState } from './state.ts';

interface Fault {
  fieldId: string;
  message: string;
  /** Whether the field stands on the page at hand. */
  isInView: boolean;
}

/** Message at a changed field whose item change was not asked, because there is no network. */
export const poorNetwork = 'Poor Network';

/** The row that an error without a row number is about, if neither the request nor the page names one. */
function guessRow({ data, details }: TransactionState, formNo: number, name: string): TransactionRow | undefined {
  const rows = data.getRows(formNo);
  if (!details.getView(formNo).isSelection) return rows.find(({ values }) => !values[name]) ?? rows[0];
  // The server has got the chosen rows only.
  const chosen = rows.filter((row) => isOwn(row) && !isRemoved(row));
  return chosen.length === 1 ? chosen[0] : undefined;
}

/**
 * Finds the field that an error of the server is about; null if it is about no field, or if its row is not known.
 * `changed` is the field whose item change has brought the error: if the error names no row, it is about that one.
 */
function findFault(transaction: TransactionState, error: ServerError, changed?: FieldId): Fault | null {
  const { details, data, pages } = transaction;
  const { current: page } = pages;
  const { column: name = '', domId, message, description } = error;
  const formNos = [changed?.formNo ?? page.formNo, page.formNo, ...details.forms.map(({ no }) => Number(no))];
  const formNo = formNos.find((no) => details.getField(no, name));
  if (!formNo) return null;
  const place = changed?.formNo === formNo ? changed : page;
  const currentRow = formNo === place.formNo ? data.getRow(formNo, place.domId) : undefined;
  const rowOfError = domId ? data.getRow(formNo, domId) : undefined;
  const row = rowOfError ?? currentRow ?? guessRow(transaction, formNo, name);
  if (!row) return null;
  return {
    fieldId: writeFieldId({ formNo, domId: row.domId, name }),
    message: `${message} ${description}`.trim(),
    isInView: isChoosing(transaction)
      ? formNo === page.formNo && getEntryFields(details, formNo).some((field) => field.name === name)
      : row === currentRow && details.getField(formNo, name)!.visible && !row.hidden?.includes(name),
  };
}

/** The faults in the fields of an open transaction, found by the server or by a page. */
export class Faults {
  private readonly texts = new Map<string, string>();
  /** Warnings by field id, each with the value that it is about, and whether it has stopped a step. */
  private readonly warnings = new Map<string, { value: string; message: string; isNoticed: boolean }>();

  constructor(private readonly transaction: TransactionState) {}

  /** The messages of all faults, by field id. */
  get all(): ReadonlyMap<string, string> {
    return this.texts;
  }
  get(fieldId: string): string {
    return this.texts.get(fieldId) ?? '';
  }
  /** Sets the fault of a field. An empty message removes it. */
  set(fieldId: string, message: string): void {
    // The same message counts again, because the input may no longer show it.
    if (!message && !this.texts.has(fieldId)) return;
    if (message) this.texts.set(fieldId, message);
    else this.texts.delete(fieldId);
    this.transaction.events.emit('faults', this.texts);
  }

  /**
   * Shows a message about the value that a field has now. It stops one step of the user, so that he notices it. An
   * empty message removes it.
   */
  warn(fieldId: string, message: string): void {
    const value = this.transaction.data.getValue(fieldId) ?? '';
    if (message) this.warnings.set(fieldId, { value, message, isNoticed: false });
    else this.warnings.delete(fieldId);
    this.set(fieldId, message);
  }

  /** The warning that still has to stop a step; empty when there is none for the field's value. */
  getWarning(fieldId: string): string {
    const { value, message = '', isNoticed } = this.warnings.get(fieldId) ?? {};
    return value === (this.transaction.data.getValue(fieldId) ?? '') && !isNoticed ? message : '';
  }

  /**
   * Stops a step at a field with a warning: returns the message that the field shows. From then on, the text may go to
   * the server.
   */
  takeWarning(fieldId: string): string {
    const message = this.getWarning(fieldId);
    if (!message) return '';
    this.warnings.get(fieldId)!.isNoticed = true;
    const { details, pages } = this.transaction;
    const { formNo } = pages.current;
    const step = !pages.isAtMainForm ? 'Done' : details.getNextForm(formNo) ? 'Next' : 'Finish';
    // The server may have refused the text in an item change.
    return `${this.get(fieldId) || message} Press ${step} again to keep it.`;
  }

  /** Shows an error of the server at the field that it is about. Returns whether the user sees it there. */
  readonly handleError: HandleError = (error) => this.showError(error);

  /** Shows an error as `handleError` does. `changed` is the field whose item change has brought it. */
  showError(error: ServerError, changed?: FieldId): boolean {
    const fault = findFault(this.transaction, error, changed);
    if (fault) this.set(fault.fieldId, fault.message);
    return fault !== null && fault.isInView;
  }

  clearRow({ formNo, domId }: { formNo: number; domId: number }): void {
    for (const fieldId of this.texts.keys()) if (fieldId.startsWith(`Detail${formNo}.${domId}.`)) this.set(fieldId, '');
  }

  /** Removes the message of a field that its item change has no answer. */
  clearNoAnswer(fieldId: string): void {
    if ([noAnswerYet, poorNetwork].includes(this.get(fieldId))) this.set(fieldId, '');
  }

  /** Removes the warnings that have stopped a step: the server has taken the values. */
  clearNoticed(): void {
    for (const [fieldId, text] of this.texts) {
      const { isNoticed, message } = this.warnings.get(fieldId) ?? {};
      if (isNoticed && message && text.startsWith(message)) this.set(fieldId, '');
    }
  }
}
