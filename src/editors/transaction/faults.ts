import { writeFieldId, type ServerError } from '../../contract/index.ts';
import type { TakeError } from '../../net/index.ts';
import { getEntryFields, isChoosing } from './choosing.ts';
import type { TransactionState } from './state.ts';

interface Fault {
  fieldId: string;
  message: string;
  /** Its field stands on the page at hand. */
  isInView: boolean;
}

/** Message at a changed field whose item change got no answer. */
export const notWorkedOut = 'The server has not worked this out yet. It will when you go on.';

/**
 * Finds the field that an error of the server is about; null for one that is about none. Where the server names no
 * row, the one at hand counts first, then one where the column is empty.
 */
function readFault(state: TransactionState, error: ServerError): Fault | null {
  const { details, data, way } = state;
  const { place } = way;
  const { column: name = '', domId, message, description } = error;
  const formNos = [place.formNo, ...details.forms.map(({ no }) => Number(no))];
  const formNo = formNos.find((no) => details.getField(no, name));
  if (!formNo) return null;
  const rows = data.getRows(formNo);
  const atHand = formNo === place.formNo ? data.getRow(formNo, place.domId) : undefined;
  const named = domId ? data.getRow(formNo, domId) : undefined;
  const row = named ?? atHand ?? rows.find(({ values }) => !values[name]) ?? rows[0];
  if (!row) return null;
  return {
    fieldId: writeFieldId({ formNo, domId: row.domId, name }),
    message: `${message} ${description}`.trim(),
    isInView: isChoosing(state)
      ? formNo === place.formNo && getEntryFields(details, formNo).some((field) => field.name === name)
      : row === atHand && details.getField(formNo, name)!.visible,
  };
}

/** The faults in the fields of an open transaction, found by the server or by a page. */
export class Faults {
  private readonly texts = new Map<string, string>();

  constructor(private readonly state: TransactionState) {}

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
    this.state.events.emit('faults', this.texts);
  }

  /** Shows an error of the server at the field that it is about. */
  readonly takeError: TakeError = (error) => {
    const fault = readFault(this.state, error);
    if (fault) this.set(fault.fieldId, fault.message);
    return fault !== null && fault.isInView;
  };

  forgetRow({ formNo, domId }: { formNo: number; domId: number }): void {
    for (const fieldId of this.texts.keys()) if (fieldId.startsWith(`Detail${formNo}.${domId}.`)) this.set(fieldId, '');
  }

  /** Removes the messages about missing answers, because the server has answered. */
  workedOut(): void {
    for (const [fieldId, text] of this.texts) if (text === notWorkedOut) this.set(fieldId, '');
  }
}
