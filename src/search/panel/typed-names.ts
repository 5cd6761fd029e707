import { whileBusy } from '../../base/index.ts';
import type { FieldHost, InputField } from '../../widgets/index.ts';

/** The lookup inputs of a form. The user may type a name in them instead of picking a record. */
export class TypedNames {
  private readonly inputs = new Set<InputField>();
  /** Ends when all searches for typed names have ended. */
  private searches: Promise<unknown> = Promise.resolve();

  readonly findRecord: NonNullable<FieldHost['findRecord']> = (_name, _rowId, find) => {
    this.searches = Promise.all([this.searches, find(new AbortController().signal)]);
  };

  add(input: InputField): void {
    this.inputs.add(input);
    input.onDispose(() => this.inputs.delete(input));
  }

  /** Finds the records of typed names. If a name fits no record or several, focuses its input and returns false. */
  async findRecords(): Promise<boolean> {
    for (const input of this.inputs) input.commit();
    await whileBusy(() => this.searches);
    const invalidInput = [...this.inputs].find(({ shownFault }) => shownFault);
    invalidInput?.control.focus();
    return !invalidInput;
  }
}
