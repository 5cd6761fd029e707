import { mdiWeatherNight, mdiWeatherSunny, mdiWeatherSunsetUp } from '@mdi/js';
import { debugLog, messageOf } from '../../base/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import './health.css';

/**
 * An empty prescription, as the field stores it. `Time` is the number of days. Each meal, morning (M), noon (N) and
 * evening (E), has two marks, "1" or "0": taken before it (B) and after it (A). `Meal_Def` is "1" for after the meals.
 */
const blank = { Time: '', MB: '0', MA: '0', NB: '0', NA: '0', EB: '0', EA: '0', Meal_Def: '', Notes: '' };
type PrescriptionValue = typeof blank;

const days = ['1', '3', '7', '15', '30'];
const meals = [
  ['Morning', 'M', mdiWeatherSunsetUp],
  ['Noon', 'N', mdiWeatherSunny],
  ['Evening', 'E', mdiWeatherNight],
] as const;

/** Reads the field's value. "Perscription" is how everything that uses the value spells the name of the list. */
const readPrescription = (value: string): PrescriptionValue => {
  const stored = value.trim() ? (JSON.parse(value) as { Perscription?: Partial<PrescriptionValue>[] }) : {};
  return { ...blank, ...stored.Perscription?.[0] };
};

/** A field that says for how many days a medicine is taken, at which meals, and whether before or after them. */
export class Prescription extends Widget implements FormatView {
  constructor(private readonly field: FormatField) {
    super(h('div', { class: 'prescription' }));
  }

  show(value: string): void {
    try {
      this.draw(readPrescription(value));
    } catch (error) {
      debugLog(`No prescription: ${messageOf(error)}`);
      this.element.replaceChildren(h('p', { role: 'status' }, 'This prescription cannot be read. It stays as it is.'));
    }
  }

  private draw(prescription: PrescriptionValue): void {
    const { fieldId, readOnly, change } = this.field;
    /** Reports the whole prescription. The marks for the other side of the meals become "0". */
    const report = (isTyping = false) => {
      const side = afterMeal.checked ? 'A' : 'B';
      const marks = boxes.map(([meal, box]) => [meal + side, box.checked ? '1' : '0']);
      const Meal_Def = afterMeal.checked ? '1' : '0';
      const Time = [...this.element.querySelectorAll<HTMLInputElement>('[type=radio]')].find(({ checked }) => checked);
      const entered = {
        ...blank,
        Time: Time?.value ?? prescription.Time,
        ...Object.fromEntries(marks),
        Meal_Def,
        Notes: notes.value,
      };
      change(JSON.stringify({ Perscription: [entered] }), isTyping);
    };
    const onchange = () => report();
    const isAfter = prescription.Meal_Def === '1';
    const afterMeal = h('input', { type: 'checkbox', role: 'switch', checked: isAfter, disabled: readOnly, onchange });
    const boxes = meals.map(([, meal]) => {
      const checked = prescription[`${meal}${isAfter ? 'A' : 'B'}`] === '1';
      return [meal, h('input', { type: 'checkbox', checked, disabled: readOnly, onchange })] as const;
    });
    const notes = h('textarea', { class: 'formatText', rows: 2, readonly: readOnly, onchange });
    notes.value = prescription.Notes;
    notes.addEventListener('input', () => report(true));
    const choices = days.map((count) => {
      const choice = { type: 'radio', name: `${fieldId}.days`, value: count, checked: count === prescription.Time };
      return h('label', {}, h('input', { ...choice, disabled: readOnly, onchange }), h('span', {}, count));
    });
    this.element.replaceChildren(
      h('fieldset', { class: 'days' }, h('legend', {}, 'For Next (In Days):'), ...choices),
      h(
        'div',
        { class: 'meals' },
        ...boxes.map(([, box], at) => h('label', {}, icon(meals[at]![2]), h('span', {}, meals[at]![0]), box)),
        h('label', {}, h('span', {}, 'After Meal'), afterMeal),
      ),
      h('label', { class: 'notes' }, h('span', {}, 'Notes:'), notes),
    );
  }
}
