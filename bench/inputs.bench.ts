/*
 * Compares forms made of the input widgets with the same elements built bare, and measures how
 * long a list of 5,000 options takes to open. `draw` builds the forms for both sides and gets a
 * function that makes one field from its name and place. Both sides choose the kind of field by
 * `at % 6`, so the order of `kinds` and the numbers in `plainField` have to change together.
 */
import { h } from '../src/kit/index.ts';
import {
  FieldValues,
  ListField,
  NumberField,
  VeltoCheckBox,
  VeltoDateBox,
  VeltoTextBox,
} from '../src/widgets/index.ts';
import type { BenchRow } from './row.ts';

const host = new FieldValues();
const options = new Map([
  ['Cash', 'CASH'],
  ['14 days', 'D14'],
]);
/**
 * The text box stands here twice, so 60 names give 20 text boxes and 10 fields of each other kind.
 */
const kinds = [VeltoTextBox, VeltoTextBox, NumberField, VeltoDateBox, ListField, VeltoCheckBox];
const names = Array.from({ length: 60 }, (_, at) => `field_${at}`);

/** Draws ten forms, because a single one is too fast to be measured. */
function draw(field: (name: string, at: number) => HTMLElement): void {
  for (let form = 0; form < 10; form++) document.body.append(h('form', {}, ...names.map(field)));
}

/** The icon of a date field, and the device's own date input, which lies over the field on phones. */
const picker = () => [h('span', { class: 'uiCalenderIcon' }), h('input', { type: 'date', 'aria-label': 'Choose' })];
const track = () => h('label', { class: 'onoffswitch-label' }, h('div', {}), h('div', {}));

/** Draws the same elements as an input, without its functions. */
function plainField(name: string, at: number): HTMLElement {
  const id = `Detail1.1.${name}`;
  // The numbers are their places in `kinds`.
  const [isDate, isList, isSwitch] = [3, 4, 5].map((kind) => at % 6 === kind);
  const control = h(isList ? 'select' : 'input', { id, class: 'uiTextFieldEditor fontstylewidget', placeholder: ' ' });
  // An empty choice comes first, followed by the entries of `options`, whose keys are the texts
  // and whose values become the `value` attributes.
  if (isList) control.append(...[['', ''], ...options].map(([text, value]) => h('option', { value }, text!)));
  const label = h('label', { for: id, class: 'uiLabelflickerEditor' }, name);
  const held = isSwitch ? h('div', { class: 'onoffswitch' }, control, track()) : control;
  return h('div', { class: 'veltoCustomInputPanel' }, held, label, ...(isDate ? picker() : []));
}

export const rows: BenchRow[] = [
  {
    name: 'Forms of 60 inputs against their bare elements',
    limit: 1.5,
    ours: () =>
      draw((name, at) => new kinds[at % 6]!({ fieldId: `Detail1.1.${name}`, host, label: name, options }).element),
    baseline: () => draw(plainField),
    tidy: () => document.body.replaceChildren(),
    runs: 15,
  },
  {
    name: 'A list of 5,000 options opens',
    limit: 60,
    unit: 'ms',
    slowdown: 4,
    figure() {
      const many = new Map(Array.from({ length: 5000 }, (_, at) => [`Option ${at}`, `O${at}`]));
      const { control, element } = new ListField({ fieldId: 'Detail1.1.long', host, options: many });
      document.body.append(element);
      const times = Array.from({ length: 7 }, () => {
        const start = performance.now();
        // `dispatchEvent` runs the listeners before it returns, so what they draw is laid out by
        // the next line and falls within the time.
        control.dispatchEvent(new MouseEvent('mousedown', { cancelable: true }));
        document.body.getBoundingClientRect();
        const time = performance.now() - start;
        // Closes the list after the clock has stopped, so that the next round opens it anew.
        document.querySelector<HTMLElement>('.cancelButton')!.click();
        return time;
      });
      // The fourth of seven sorted times is the median, so one slow opening doesn't decide the
      // result.
      return times.toSorted((one, other) => one - other)[3]!;
    },
  },
];
