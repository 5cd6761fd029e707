import { h, ownName, VeltoAlertBox } from '../../../kit/index.ts';
import type { API } from 'nouislider';
import type { SuitePage } from './page.ts';

const numberOf = (text: string | undefined): number => parseFloat(text ?? '') || 0;
const rowOf = (domId: string, column: string) => `Detail2.${domId}.${column}`;
const percentage = (value: number, max: number): string => `${(max ? (value * 100) / max : 0).toFixed(1)}%`;

/** Sliders, dials and totals of a survey's page. */
export class SurveyControls {
  private readonly sliders = new Map<string, API>();
  /** Answers that were accepted last, by row. */
  private readonly accepted = new Map<string, string>();

  constructor(
    private readonly page: SuitePage,
    private readonly isPhone: boolean,
  ) {}

  /** Makes controls of the marks in the page. */
  async loadSurveyData(): Promise<void> {
    const marks = this.page.findAll<HTMLElement>('.surveySlider[data-restype=S][data-resformat=I]');
    if (marks.length) {
      const { default: noUiSlider } = await import('nouislider');
      await import('nouislider/dist/nouislider.css');
      for (const mark of marks) this.createSlider(noUiSlider.create, mark);
    }
    this.setKnobByClass();
    this.setTotlResult();
  }

  private createSlider(create: typeof import('nouislider').create, mark: HTMLElement): void {
    const { idnum = '', minval, maxval, defval, interval } = mark.dataset;
    const [min, max] = [Math.trunc(numberOf(minval)), Math.trunc(numberOf(maxval))];
    const step = numberOf(interval) || 1;
    const place = h('div', { id: ownName(`slider${idnum}`) });
    mark.replaceChildren(place);
    const given = this.page.find(rowOf(idnum, 'result'))?.value;
    const slider = create(place, {
      start: given ? numberOf(given) : numberOf(defval || minval),
      range: { min, max },
      step,
      connect: 'lower',
      orientation: this.isPhone ? 'vertical' : 'horizontal',
      direction: this.isPhone ? 'rtl' : 'ltr',
      tooltips: { to: (value) => String(Number(value.toFixed(2))) },
      pips: { mode: 'count' as never, values: Math.min(11, Math.round((max - min) / step) + 1), density: 100 } as never,
      // A finger that scrolls the page across it changes nothing.
      behaviour: 'none',
      handleAttributes: [{ 'aria-label': mark.title || 'Answer' }],
    });
    this.sliders.set(idnum, slider);
    if (given) this.accepted.set(idnum, given);
    const take = (values: (number | string)[]) => this.setSurveyResult(idnum, Number(values[0]), min, max);
    slider.on('slide', take);
    slider.on('change', take);
    place.addEventListener('click', ({ target }) => {
      const { value } = (target as HTMLElement).dataset;
      if (value === undefined) return;
      slider.set(value);
      take([value]);
    });
  }

  /** Writes a row's answer, with its part of the highest one. */
  readonly setSurveyResult = (domId: string, value: number, _min: number, max: number): void => {
    const result = this.page.find(rowOf(domId, 'result'));
    if (result) result.value = String(value);
    this.accepted.set(domId, String(value));
    this.showPart(domId, percentage(value, max));
  };

  private showPart(domId: string, part: string): void {
    for (const column of ['result_pers', 'chart']) {
      const field = this.page.find(rowOf(domId, column));
      if (field) field.value = part;
    }
    this.page.find(rowOf(domId, 'chart'))?.dispatchEvent(new Event('change', { bubbles: true }));
    this.setTotlResult();
  }

  /** Follows an answer that is typed beside its slider. */
  readonly setSlidePos = (domId: string, minText: string, maxText: string, field: HTMLInputElement): void => {
    const row = String(domId);
    const slider = this.sliders.get(row);
    const [min, max] = [numberOf(String(minText)), numberOf(String(maxText))];
    // A comma counts as a decimal point, because the phones of people who write a comma offer no point.
    const text = field.value.trim().replace(',', '.');
    // He is still typing.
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
    this.showPart(row, text && percentage(Number(field.value), max));
  };

  /** Draws a dial for each field that holds a percentage. */
  readonly setKnobByClass = (): void => {
    for (const field of this.page.findAll('.dial')) {
      const dial = h('span', { class: 'knobcss', role: 'img' });
      const draw = () => {
        const part = Math.round(numberOf(field.value));
        dial.style.setProperty('--part', `${part}%`);
        dial.textContent = `${part}%`;
        dial.ariaLabel = `${part} percent`;
      };
      field.hidden = true;
      field.after(dial);
      field.addEventListener('change', draw);
      draw();
    }
  };

  readonly setTotlResult = (): void => {
    const values = (style: string) => this.page.findAll(`.${style}`).map(({ value }) => numberOf(value));
    const sum = (numbers: number[]) => numbers.reduce((one, other) => one + other, 0);
    const write = (id: string, text: string) => {
      const place = this.page.find<HTMLElement>(id);
      if (place instanceof HTMLInputElement) place.value = text;
      else if (place) place.textContent = text;
    };
    write('result', String(Number(sum(values('result')).toFixed(2))));
    const parts = values('result_pers');
    write('result_pers', `${(parts.length ? sum(parts) / parts.length : 0).toFixed(1)}%`);
  };

  /** Opens the details of a row, or closes them. */
  readonly openOverlay = (domId: string): void => {
    const overlay = this.page.find<HTMLElement>(`surveyOverlay${domId}`);
    if (overlay?.classList.toggle('slide-down'))
      overlay.closest('.surveyRow')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  };
}
