import { mdiWeatherNight, mdiWeatherSunny, mdiWeatherSunsetUp } from '@mdi/js';
import { debugLog, messageOf } from '../../base/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import './health.css';

/** An empty prescription, as the field stores it. Each meal has two marks: taken before it and after it, "1" or "0". */
const blank = { Time: '', MB: '0', MA: '0', NB: '0', NA: '0', EB: '0', EA: '0', Meal_Def: '', Notes: '' };
type Prescribed = typeof blank;

const days = ['1', '3', '7', '15', '30'];
const meals = [
  ['Morning', 'M', mdiWeatherSunsetUp],
  ['Noon', 'N', mdiWeatherSunny],
  ['Evening', 'E', mdiWeatherNight],
] as const;

/** Reads the field's value. "Perscription" is how everything that uses the value spells the name of the list. */
const readPrescription = (value: string): Prescribed => {
  const told = value.trim() ? (JSON.parse(value) as { Perscription?: Partial<Prescribed>[] }) : {};
  return { ...blank, ...told.Perscription?.[0] };
};

/** Shows for how many days a medicine is taken, at which meals, and whether before or after them. */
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

  private draw(told: Prescribed): void {
    const { fieldId, readOnly, change } = this.field;
    /** Reports the whole prescription. The marks for the other side of the meals become "0". */
    const report = (isTyping = false) => {
      const side = defined.checked ? 'A' : 'B';
      const marks = boxes.map(([meal, box]) => [meal + side, box.checked ? '1' : '0']);
      const Meal_Def = defined.checked ? '1' : '0';
      const Time = [...this.element.querySelectorAll<HTMLInputElement>('[type=radio]')].find(({ checked }) => checked);
      const written = {
        ...blank,
        Time: Time?.value ?? told.Time,
        ...Object.fromEntries(marks),
        Meal_Def,
        Notes: notes.value,
      };
      change(JSON.stringify({ Perscription: [written] }), isTyping);
    };
    const onchange = () => report();
    const isAfter = told.Meal_Def === '1';
    const defined = h('input', { type: 'checkbox', role: 'switch', checked: isAfter, disabled: readOnly, onchange });
    const boxes = meals.map(([, meal]) => {
      const checked = told[`${meal}${isAfter ? 'A' : 'B'}`] === '1';
      return [meal, h('input', { type: 'checkbox', checked, disabled: readOnly, onchange })] as const;
    });
    const notes = h('textarea', { class: 'formatText', rows: 2, readonly: readOnly, onchange });
    notes.value = told.Notes;
    notes.addEventListener('input', () => report(true));
    const choices = days.map((count) => {
      const choice = { type: 'radio', name: `${fieldId}.days`, value: count, checked: count === told.Time };
      return h('label', {}, h('input', { ...choice, disabled: readOnly, onchange }), h('span', {}, count));
    });
    this.element.replaceChildren(
      h('fieldset', { class: 'days' }, h('legend', {}, 'For Next (In Days):'), ...choices),
      h(
        'div',
        { class: 'meals' },
        ...boxes.map(([, box], at) => h('label', {}, icon(meals[at]![2]), h('span', {}, meals[at]![0]), box)),
        h('label', {}, h('span', {}, 'After Meal'), defined),
      ),
      h('label', { class: 'notes' }, h('span', {}, 'Notes:'), notes),
    );
  }
}
