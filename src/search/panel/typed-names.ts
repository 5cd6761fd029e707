import { whileBusy } from '../../base/index.ts';
import type { FieldHost, InputField } from '../../widgets/index.ts';

/** Inputs whose values wait until names that were typed, and not picked, have become their records. */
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

  /** Gives false, and leads to the field, if a text there is no value, or the name of several records. */
  async settle(): Promise<boolean> {
    for (const input of this.inputs) input.commit();
    await whileBusy(() => this.finding);
    const wrong = [...this.inputs].find(({ error }) => error);
    wrong?.control.focus();
    return !wrong;
  }
}
