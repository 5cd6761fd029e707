import { plainAlert } from '../../base/index.ts';
import { writeFieldId, writeTransaction, type FieldId } from '../../contract/index.ts';
import { checkResponse } from '../../net/index.ts';
import { isOffline } from '../../offline/index.ts';
import { askItemChange } from './requests.ts';
import type { EditorSession } from './session.ts';

/**
 * Work that must be done one at a time, in the order in which it came. One that fails holds up none of the others.
 */
export class ItemChangeQueue {
  private last: Promise<void> = Promise.resolve();
  private waiting = 0;
  private stop = new AbortController();

  get isBusy(): boolean {
    return this.waiting > 0;
  }

  /** Resolves when the work is done. The signal tells it that nobody waits for it any more. */
  add(run: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.stop;
    this.waiting++;
    const turn = this.last.then(() => run(signal)).finally(() => this.waiting--);
    this.last = turn.catch(() => {});
    return turn;
  }

  /** Resolves when nothing waits any more. */
  async settle(): Promise<void> {
    while (this.isBusy) await this.last;
  }

  skip(): void {
    this.stop.abort();
    this.stop = new AbortController();
  }
}

/** Tells the server of a changed field, and takes in what follows from it. */
export async function sendItemChange(
  session: EditorSession,
  field: FieldId,
  before: string,
  signal: AbortSignal,
): Promise<void> {
  const { data, events, isAlone, kind, offline } = session;
  const row = data.getRow(field.formNo, field.domId);
  // Alone, the server works it out when it gets the transaction.
  if (!row || isAlone || signal.aborted) return;
  if (isOffline()) return plainAlert('Poor Network');
  const fieldId = writeFieldId(field);
  const xml = writeTransaction({ rows: [row] });
  const answer = await askItemChange(session, field, xml, signal).catch((error) => {
    if (signal.aborted || offline) return null;
    throw error;
  });
  if (!answer || signal.aborted) return;
  const text = answer.text.trim();
  const isProcess = kind === 'process';
  if (!checkResponse(answer, isProcess ? undefined : session.takeError)) {
    if (isProcess) session.fill({ [fieldId]: before });
  } else if (answer.status === 200 && text && text !== 'false') {
    const changed = data.applyItemChange(text, xml, fieldId);
    data.removeItmChangeMandatoryFieldsFromMandatoryMap(fieldId);
    events.emit('fields', changed);
  }
}
