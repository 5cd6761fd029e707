import { h, prefixedName, VeltoAlertBox } from '../../../kit/index.ts';
import type { API } from 'nouislider';
import type { SurveyPage } from './page.ts';

const numberOf = (text: string | undefined): number => parseFloat(text ?? '') || 0;
const rowOf = (domId: string, column: string) => `Detail2.${domId}.${column}`;
const percentage = (value: number, max: number): string => `${(max ? (value * 100) / max : 0).toFixed(1)}%`;

/** Sliders, dials and totals of a survey's page. */
export class SurveyControls {
  private readonly sliders = new Map<string, API>();
  /** The last valid answer of each row. */
  private readonly accepted = new Map<string, string>();

  constructor(
    private readonly page: SurveyPage,
    private readonly isPhone: boolean,
  ) {}

  /** Puts the sliders, dials and totals into the page. */
  async loadSurveyData(): Promise<void> {
    // These types mark the answers that are given by a slider.
    const placeholders = this.page.findAll<HTMLElement>('.surveySlider[data-restype=S][data-resformat=I]');
    if (placeholders.length) {
      const { default: noUiSlider } = await import('nouislider');
      await import('nouislider/dist/nouislider.css');
      for (const placeholder of placeholders) this.createSlider(noUiSlider.create, placeholder);
    }
    this.setKnobByClass();
    this.setTotlResult();
  }

  private createSlider(create: typeof import('nouislider').create, placeholder: HTMLElement): void {
    const { idnum = '', minval, maxval, defval, interval } = placeholder.dataset;
    const [min, max] = [Math.trunc(numberOf(minval)), Math.trunc(numberOf(maxval))];
    const step = numberOf(interval) || 1;
    const sliderElement = h('div', { id: prefixedName(`slider${idnum}`) });
    placeholder.replaceChildren(sliderElement);
    const answer = this.page.find(rowOf(idnum, 'result'))?.value;
    const slider = create(sliderElement, {
      start: answer ? numberOf(answer) : numberOf(defval || minval),
      range: { min, max },
      step,
      connect: 'lower',
      orientation: this.isPhone ? 'vertical' : 'horizontal',
      direction: this.isPhone ? 'rtl' : 'ltr',
      tooltips: { to: (value) => String(Number(value.toFixed(2))) },
      pips: { mode: 'count' as never, values: Math.min(11, Math.round((max - min) / step) + 1), density: 100 } as never,
      // A finger that scrolls the page across it changes nothing.
      behaviour: 'none',
      handleAttributes: [{ 'aria-label': placeholder.title || 'Answer' }],
    });
    this.sliders.set(idnum, slider);
    if (answer) this.accepted.set(idnum, answer);
    const accept = (values: (number | string)[]) => this.setSurveyResult(idnum, Number(values[0]), min, max);
    slider.on('slide', accept);
    slider.on('change', accept);
    sliderElement.addEventListener('click', ({ target }) => {
      const { value } = (target as HTMLElement).dataset;
      if (value === undefined) return;
      slider.set(value);
      accept([value]);
    });
  }

  /** Writes a row's answer, and its percentage of the highest possible one. */
  readonly setSurveyResult = (domId: string, value: number, _min: number, max: number): void => {
    const result = this.page.find(rowOf(domId, 'result'));
    if (result) result.value = String(value);
    this.accepted.set(domId, String(value));
    this.showShare(domId, percentage(value, max));
  };

  private showShare(domId: string, share: string): void {
    for (const column of ['result_pers', 'chart']) {
      const field = this.page.find(rowOf(domId, column));
      if (field) field.value = share;
    }
    this.page.find(rowOf(domId, 'chart'))?.dispatchEvent(new Event('change', { bubbles: true }));
    this.setTotlResult();
  }

  /** Moves a slider to the answer that is typed beside it. */
  readonly setSlidePos = (domId: string, minText: string, maxText: string, field: HTMLInputElement): void => {
    const row = String(domId);
    const slider = this.sliders.get(row);
    const [min, max] = [numberOf(String(minText)), numberOf(String(maxText))];
    // A comma counts as a decimal point, because some phones offer only a comma.
    const text = field.value.trim().replace(',', '.');
    // The user is still typing the number.
    if (/[.-]$/.test(text)) return;
    const value = Number(text);
    if (text && !(value >= min && value <= max)) {
      field.value = this.accepted.get(row) ?? '';
      void VeltoAlertBox.getInstance()
        .showAlert(`Please Enter Value between ${minText} and ${maxText}.`)
        .then(() => field.focus());
      return;
    }
    const isWhole = slider && Number.isInteger(slider.options.step);
    field.value = text && isWhole ? String(Math.round(value)) : text;
    this.accepted.set(row, field.value);
    slider?.set(text ? field.value : min);
    this.showShare(row, text && percentage(Number(field.value), max));
  };

  /** Draws a dial in place of each field with the class "dial", whose value is a percentage. */
  readonly setKnobByClass = (): void => {
    for (const field of this.page.findAll('.dial')) {
      // Pages call this again after each change.
      if (field.nextElementSibling?.classList.contains('knobcss')) {
        field.dispatchEvent(new Event('change'));
        continue;
      }
      const dial = h('span', { class: 'knobcss', role: 'img' });
      const draw = () => {
        const percent = Math.round(numberOf(field.value));
        dial.style.setProperty('--part', `${percent}%`);
        dial.textContent = `${percent}%`;
        dial.ariaLabel = `${percent} percent`;
      };
      field.hidden = true;
      field.after(dial);
      field.addEventListener('change', draw);
      draw();
    }
  };

  /** Writes the sum of all answers, and the average of their percentages. */
  readonly setTotlResult = (): void => {
    const values = (style: string) => this.page.findAll(`.${style}`).map(({ value }) => numberOf(value));
    const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0);
    const write = (id: string, text: string) => {
      const element = this.page.find<HTMLElement>(id);
      if (element instanceof HTMLInputElement) element.value = text;
      else if (element) element.textContent = text;
    };
    write('result', String(Number(sum(values('result')).toFixed(2))));
    const shares = values('result_pers');
    write('result_pers', `${(shares.length ? sum(shares) / shares.length : 0).toFixed(1)}%`);
  };

  /** Opens the details of a row, or closes them. */
  readonly openOverlay = (domId: string): false => {
    const overlay = this.page.find<HTMLElement>(`surveyOverlay${domId}`);
    if (!overlay) return false;
    const isOpen = overlay.classList.toggle('slide-down');
    // The page may have hidden it by a style of its own.
    overlay.style.display = isOpen ? 'block' : 'none';
    // In a low window the details would open out of sight.
    if (isOpen) overlay.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    return false;
  };
}
