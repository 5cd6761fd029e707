/*
 * Adds a button to a number field that fetches a weight from the machine and enters it as if
 * typed. The scale belongs to the field and is disposed with it; a read-only field gets neither
 * scale nor button.
 */
import { mdiScale } from '@mdi/js';
import { readMeasured } from '../../base/index.ts';
import { h, icon } from '../../kit/index.ts';
import { NumberField, WeighingScale, type NumberSettings } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** Creates a field for a weight that is typed, or read from the weighing machine with this code. */
export function createWeighField(
  settings: NumberSettings,
  machineCode: string,
  { fields }: OpenTransaction,
): NumberField {
  const field = new NumberField(settings);
  if (settings.readOnly) return field;
  const scale = new WeighingScale();
  field.onDispose(() => scale.dispose());
  const weigh = async () => {
    if (!(await scale.readFromMachine(machineCode))) return;
    // Only the first value counts, and it is taken out before `clear` empties the data.
    const [weight] = scale.data.values();
    scale.clear();
    // The field may have been disposed while the machine was being read.
    if (weight === undefined || field.disposed) return;
    const figure = readMeasured(weight);
    // The test is for null, so that a weight of 0 is still entered.
    if (figure === null) throw new Error(`The machine has sent "${weight}". Please type the weight that it means.`);
    field.enter(String(figure));
  };
  const label = `Weigh ${settings.label ?? ''}`.trim();
  const onclick = () => void fields.run(field.fieldId, 'scale', weigh);
  const button = h('button', { type: 'button', class: 'fieldAction', 'aria-label': label, onclick }, icon(mdiScale));
  field.element.append(button, scale.element);
  return field;
}
