import { whileBusy } from '../../base/index.ts';
import type { FieldHost, InputField } from '../../widgets/index.ts';

/** Lookup inputs, in which the user may type a name instead of picking a record. */
export class TypedNames {
  private readonly inputs = new Set<InputField>();
  private finding: Promise<unknown> = Promise.resolve();

  readonly findRecord: NonNullable<FieldHost['findRecord']> = (_name, _rowId, find) => {
    this.finding = Promise.all([this.finding, find(new AbortController().signal)]);
  };

  add(input: InputField): void {
    this.inputs.add(input);
    input.onDispose(() => this.inputs.delete(input));
  }

  /** Finds the records of typed names. If a name fits none or several, focuses its field and returns false. */
  async settle(): Promise<boolean> {
    for (const input of this.inputs) input.commit();
    await whileBusy(() => this.finding);
    const wrong = [...this.inputs].find(({ error }) => error);
    wrong?.control.focus();
    return !wrong;
  }
}
