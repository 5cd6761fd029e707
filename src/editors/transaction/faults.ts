import { writeFieldId, type ServerError } from '../../contract/index.ts';
import type { HandleError } from '../../net/index.ts';
import { getEntryFields, isChoosing } from './choosing.ts';
import type { TransactionState } from './state.ts';

interface Fault {
  fieldId: string;
  message: string;
  /** Whether the field stands on the page at hand. */
  isInView: boolean;
}

/** Message at a changed field whose item change got no answer. */
export const noAnswerYet = 'The server has not worked this out yet. It will when you go on.';

/**
 * Finds the field that an error of the server is about; null if it is about no field. If the error names no row, it
 * belongs to the row at hand, or else to the first row in which the column is empty.
 */
function findFault(transaction: TransactionState, error: ServerError): Fault | null {
  const { details, data, pages } = transaction;
  const { current: page } = pages;
  const { column: name = '', domId, message, description } = error;
  const formNos = [page.formNo, ...details.forms.map(({ no }) => Number(no))];
  const formNo = formNos.find((no) => details.getField(no, name));
  if (!formNo) return null;
  const rows = data.getRows(formNo);
  const currentRow = formNo === page.formNo ? data.getRow(formNo, page.domId) : undefined;
  const rowOfError = domId ? data.getRow(formNo, domId) : undefined;
  const row = rowOfError ?? currentRow ?? rows.find(({ values }) => !values[name]) ?? rows[0];
  if (!row) return null;
  return {
    fieldId: writeFieldId({ formNo, domId: row.domId, name }),
    message: `${message} ${description}`.trim(),
    isInView: isChoosing(transaction)
      ? formNo === page.formNo && getEntryFields(details, formNo).some((field) => field.name === name)
      : row === currentRow && details.getField(formNo, name)!.visible,
  };
}

/** The faults in the fields of an open transaction, found by the server or by a page. */
export class Faults {
  private readonly texts = new Map<string, string>();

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
    if (this.get(fieldId) === message) return;
    if (message) this.texts.set(fieldId, message);
    else this.texts.delete(fieldId);
    this.transaction.events.emit('faults', this.texts);
  }

  /** Shows an error of the server at the field that it is about. Returns whether the user sees it there. */
  readonly handleError: HandleError = (error) => {
    const fault = findFault(this.transaction, error);
    if (fault) this.set(fault.fieldId, fault.message);
    return fault !== null && fault.isInView;
  };

  clearRow({ formNo, domId }: { formNo: number; domId: number }): void {
    for (const fieldId of this.texts.keys()) if (fieldId.startsWith(`Detail${formNo}.${domId}.`)) this.set(fieldId, '');
  }

  /** Removes the messages about missing answers, because the server has answered. */
  clearNoAnswerYet(): void {
    for (const [fieldId, text] of this.texts) if (text === noAnswerYet) this.set(fieldId, '');
  }
}
