import { readFieldId, writeFieldId, type FieldId, type TransactionRow } from '../contract/index.ts';
import { FieldActivities } from './activities.ts';

/**
 * How a question has ended. Refusals and warnings are answers, too. "unreachable" says that further questions would get
 * no answer either, because there is no network.
 */
export type QuestionEnd = 'answered' | 'unanswered' | 'unreachable';

/** Functions of an editor that `ItemChanges` calls. */
export interface ItemChangeHost {
  /** Hands the server the rows that it lacks. False if it cannot get them now. */
  handRows(): Promise<boolean>;
  /** Whether other values follow from a field. Null while the list of these fields is missing and cannot be loaded. */
  hasItemChange(field: FieldId): Promise<boolean | null>;
  /** Asks the server what follows from a field, and shows the answer. */
  ask(field: FieldId, signal: AbortSignal): Promise<QuestionEnd>;
  /** Shows at a field that its answer is missing, or no longer. */
  showMissing(field: FieldId, isMissing: boolean): void;
}

/** A changed field, of which the server has not answered what follows from it. */
interface Question {
  field: FieldId;
  /** The value that the field was changed to. */
  value: string;
  /**
   * Finds the record that a typed text means, before the server is asked. Resolves to the new value of the field, or to
   * null if there is no such record. Rejects if the search has failed.
   */
  find?(signal: AbortSignal): Promise<string | null>;
}

/** Fields whose answer is missing, with their values: "Detail2.1.qty" and "4". The device keeps them. */
export type MissingAnswers = readonly (readonly [fieldId: string, value: string])[];

const rowKeyOf = ({ formNo, domId }: Pick<FieldId, 'formNo' | 'domId'>) => `${formNo}.${domId}`;

/**
 * The item changes of an open transaction: after some fields, the server works out what follows from them, the price of
 * an item for instance. Questions go out one at a time, the first changed field first. One without an answer is asked
 * again before the next one, and before the row or the transaction is sent. Until then, no later change in the same row
 * is asked either: an amount would be worked out without its price.
 */
export class ItemChanges {
  readonly activities = new FieldActivities();
  /**
   * Questions without an answer, in the order in which the fields were changed. Those that begin with a search have a
   * number, because a field with several values may search for several texts at once.
   */
  private readonly questions = new Map<string, Question>();
  /** Number of the last entry of each field, counted over all fields. */
  private readonly entries = new Map<string, number>();
  private entryCount = 0;
  private searchCount = 0;

  constructor(private readonly host: ItemChangeHost) {}

  /** Notes that the user has entered a value. No answer about an earlier change replaces it. */
  noteEntry(fieldId: string): void {
    this.entries.set(fieldId, ++this.entryCount);
  }

  /** Whether a field was changed after the other one, and so keeps its value when that one is answered. */
  isNewer(fieldId: string, other: FieldId): boolean {
    return (this.entries.get(fieldId) ?? 0) > (this.entries.get(writeFieldId(other)) ?? Infinity);
  }

  /**
   * Asks what follows from a changed field. Resolves when it is answered, or when its answer is missing. `find` comes
   * first: see `Question`.
   */
  add(field: FieldId, value: string, find?: Question['find']): Promise<void> {
    const fieldId = writeFieldId(field);
    if (find) this.questions.set(`${fieldId} ${++this.searchCount}`, { field, value, find });
    else this.put({ field, value });
    return this.askMissing();
  }
  private put(question: Question): void {
    const fieldId = writeFieldId(question.field);
    this.questions.delete(fieldId);
    this.questions.set(fieldId, question);
  }

  /** Fields whose answer is missing. */
  get missing(): MissingAnswers {
    return [...this.questions.values()].map(({ field, value }) => [writeFieldId(field), value]);
  }
  /** Takes up the missing answers of a transaction that was open when the app ended. */
  restore(missing: MissingAnswers): void {
    for (const [fieldId, value] of missing) {
      const field = readFieldId(fieldId);
      if (field) this.put({ field, value });
    }
  }

  /**
   * Drops the questions about a row that was deleted, or whose changes were discarded. Those that are `missingBefore`
   * count again.
   */
  forgetRow(row: Pick<TransactionRow, 'formNo' | 'domId'>, missingBefore: MissingAnswers = []): void {
    const isOfRow = (field: FieldId | null) => field !== null && rowKeyOf(field) === rowKeyOf(row);
    for (const [key, { field }] of this.questions) {
      if (!isOfRow(field)) continue;
      this.questions.delete(key);
      this.host.showMissing(field, false);
    }
    this.restore(missingBefore.filter(([fieldId]) => isOfRow(readFieldId(fieldId))));
  }

  /** Asks all questions whose answer is missing. Resolves at once if there are none. */
  async askMissing(): Promise<void> {
    if (this.questions.size) await this.activities.runInTurn((signal) => this.askAll(signal));
  }

  private async askAll(signal: AbortSignal): Promise<void> {
    const asked = new Set<Question>();
    /** Rows whose first question has got no answer. */
    const unclearRows = new Set<string>();
    let isReachable = true;
    for (;;) {
      // Further fields may have changed meanwhile.
      const [key, question] = [...this.questions].find(([, other]) => !asked.has(other)) ?? [];
      if (!question || signal.aborted) return;
      asked.add(question);
      const { field } = question;
      const row = rowKeyOf(field);
      const mayAsk = isReachable && !unclearRows.has(row);
      const end = mayAsk ? await this.ask(question, signal) : 'unanswered';
      const isCurrent = this.questions.get(key!) === question;
      if (end === 'answered' && isCurrent) this.questions.delete(key!);
      if (end !== 'answered') unclearRows.add(row);
      if (end === 'unreachable') isReachable = false;
      if (isCurrent) this.host.showMissing(field, end !== 'answered');
    }
  }

  private async ask({ field, find }: Question, signal: AbortSignal): Promise<QuestionEnd> {
    if (find) {
      try {
        const value = await find(signal);
        if (value !== null) this.put({ field, value });
        return 'answered';
      } catch {
        return 'unanswered';
      }
    }
    const hasItemChange = await this.host.hasItemChange(field);
    if (hasItemChange === false) return 'answered';
    if (hasItemChange === null || !(await this.host.handRows())) return 'unreachable';
    return this.host.ask(field, signal);
  }
}
