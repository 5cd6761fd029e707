import { addDays, differenceInCalendarDays, isToday, max, min, startOfDay } from 'date-fns';
import { debugLog, formatDate, messageOf, parseDate, VeltoConstants } from '../../../base/index.ts';
import { readSummaryTiles, surveyServlet, writeSurveyForm } from '../../../contract/index.ts';
import { originalName, h, prefixedName } from '../../../kit/index.ts';
import { askSuite } from '../../../net/index.ts';
import { FieldValues, VeltoDateBox } from '../../../widgets/index.ts';
import type { SurveyPage } from './page.ts';

/** Pattern of the days in the app's own date fields. */
const pattern = () => VeltoConstants.applDateFormat;
/** Other patterns in which pages of the suite write days. */
const otherPatterns = ['dd-MMM-yyyy', 'dd-MM-yyyy', 'dd-MM-yy', 'dd/MM/yyyy', 'dd/MM/yy', 'MM/dd/yy'];

/** Reads a day of the markup. Returns the pattern too, because the server expects that form again. */
function readDay(text: string): { day: Date; form: string } {
  const padded = text.trim().replace(/(?<!\w)\d(?!\w)/g, '0$&');
  for (const form of [pattern(), VeltoConstants.displayDateFormat, ...otherPatterns].filter(Boolean))
    try {
      const day = parseDate(padded, form);
      // The year "26" also fits four letters, as the year 26.
      if (formatDate(day, form).toLowerCase() === padded.toLowerCase()) return { day, form };
    } catch {
      // The next pattern may fit.
    }
  throw new Error(`"${text}" is no date`);
}

/** Puts the app's own date field in front of a field of the markup, which is hidden and holds the value. */
function addDateBox(page: SurveyPage, field: HTMLInputElement, label: string, onChange?: () => void): VeltoDateBox {
  const fieldId = `${field.id || prefixedName(originalName(field.name))}.date`;
  const values = new FieldValues([[fieldId, field.value]], () => {
    const text = values.getValue(fieldId);
    const isDate = !text || box.date !== null;
    field.value = text;
    field.dataset.fault = isDate ? '' : 'date';
    field.dispatchEvent(new Event('change', { bubbles: true }));
    if (isDate) onChange?.();
  });
  field.type = 'hidden';
  const box = new VeltoDateBox({ fieldId, host: values, label });
  field.before(box.element);
  page.onDispose(() => box.dispose());
  return box;
}

/** Gives the dates of the page the app's own date fields. */
export function createDateFields(page: SurveyPage): void {
  for (const field of page.findAll('input[data-date]')) addDateBox(page, field, field.title || 'Date');
}

/** The period of a coaching summary, and the tiles with the figures of this period. */
export class SummaryPeriod {
  /** The last request for the tiles. Answers to earlier ones show another period. */
  private lastRequest: symbol | undefined;
  /** Moves the slider to a period. It is there when the slider is. */
  private moveTo: ((from: string, to: string) => void) | undefined;

  constructor(
    /** Returns the page that shows at the moment. */
    private readonly getPage: () => SurveyPage,
    private readonly objName: string,
  ) {}

  private get page(): SurveyPage {
    return this.getPage();
  }

  /** Draws a period that the user changes by a slider or by two date fields. It ends today at the latest. */
  readonly dateSlider = (
    ...[earliest, , from, to, fromField, toField, dbId]: [
      earliest: string,
      latest: string,
      from: string,
      to: string,
      fromField: string,
      toField: string,
      dbId: string,
    ]
  ): Promise<void> => {
    const first = readDay(earliest).day;
    // A slider needs at least two days.
    const bounds = { first: isToday(first) ? addDays(first, -1) : first, last: startOfDay(new Date()) };
    return this.create(dbId, bounds, [from, to], [fromField, toField]);
  };

  /** Draws a period that can only be viewed. */
  readonly disableDateSlider = (earliest: string, latest: string, from: string, to: string, dbId: string) => {
    const [first, last] = [earliest, latest].map((text) => readDay(text).day) as [Date, Date];
    // A slider needs at least two days.
    const isOneDay = differenceInCalendarDays(last, first) === 0;
    return this.create(dbId, { first: isOneDay ? addDays(first, -1) : first, last }, [from, to], null);
  };

  /** Takes a period that the page has chosen. */
  readonly setDateValues = (from: string, to: string, fromField: string, toField: string): void => {
    if (this.moveTo) return this.moveTo(from, to);
    for (const [id, text] of [
      [fromField, from],
      [toField, to],
    ] as const)
      Object.assign(this.page.find(id) ?? {}, { value: text });
    void this.getAssesseeInfo();
  };

  private async create(
    dbId: string,
    { first, last }: { first: Date; last: Date },
    period: [string, string],
    fieldIds: [string, string] | null,
  ): Promise<void> {
    const container = this.page.find<HTMLElement>(`dateslider_${dbId}`);
    if (!container) return;
    const { default: noUiSlider } = await import('nouislider');
    await import('nouislider/dist/nouislider.css');
    const dayOf = (text: string) => differenceInCalendarDays(min([last, max([first, readDay(text).day])]), first);
    const { form } = readDay(period[0]);
    const textOf = (day: number, dayPattern = form) => formatDate(addDays(first, day), dayPattern);
    const tooltip = {
      to: (day: number) => formatDate(addDays(first, day), VeltoConstants.displayDateFormat || pattern()),
    };
    const track = h('div');
    container.replaceChildren(track);
    const slider = noUiSlider.create(track, {
      start: period.map(dayOf),
      range: { min: 0, max: Math.max(1, differenceInCalendarDays(last, first)) },
      step: 1,
      connect: true,
      behaviour: 'none',
      tooltips: [tooltip, tooltip],
      handleAttributes: [{ 'aria-label': 'From' }, { 'aria-label': 'To' }],
    });
    if (!fieldIds) return slider.disable();
    const fields = fieldIds.map((id) => this.page.find(id)!);
    const readDays = () => (slider.get(true) as number[]).map(Math.round);
    const boxes = fields.map((field, index) => {
      // The date box reads the field's text.
      field.value = textOf(readDays()[index]!, pattern());
      const box = addDateBox(this.page, field, index ? 'To' : 'From', () => {
        // A field without a valid date keeps its earlier one.
        const days = fields.map(({ value, dataset }, at) =>
          value && !dataset.fault ? dayOf(value) : readDays()[at]!,
        ) as [number, number];
        // If the begin is moved behind the end, the end moves with it.
        slider.set(index ? days : [days[0], Math.max(...days)]);
        writeDays();
      });
      field.value = textOf(readDays()[index]!);
      return box;
    });
    const writeDays = () => {
      readDays().forEach((day, index) => {
        fields[index]!.value = textOf(day);
        fields[index]!.dataset.fault = '';
        boxes[index]!.value = textOf(day, pattern());
      });
      void this.getAssesseeInfo();
    };
    slider.on('change', writeDays);
    this.moveTo = (from, to) => {
      slider.set([dayOf(from), dayOf(to)]);
      writeDays();
    };
    await this.getAssesseeInfo();
  }

  /** Asks for the tiles that belong to the current answers. They stay as they are if the server does not answer. */
  readonly getAssesseeInfo = async (): Promise<void> => {
    const table = this.page.find<HTMLTableElement>('apprSpecTable');
    if (!table) return;
    const XML_STR = writeSurveyForm({ objName: this.objName, answers: this.page.answers });
    const request = (this.lastRequest = Symbol('tiles'));
    try {
      const parameters = { ACTION: 'ONCHANGE_SPEC', XML_STR };
      const question = { servlet: surveyServlet, method: 'POST', parameters, quiet: true, isRepeatable: true } as const;
      const answer = await askSuite(question);
      // The answers on the page have changed since.
      if (request !== this.lastRequest) return;
      const tiles = readSummaryTiles(answer).map(({ question: name, figure, colour, labelColour }) => {
        const cell = h(
          'td',
          {},
          h('div', { class: 'surveysummarylbl averageLabel' }, figure),
          h('div', { class: 'surveysummarylbl' }, name),
        );
        (cell.firstElementChild as HTMLElement).style.backgroundColor = colour;
        (cell.lastElementChild as HTMLElement).style.backgroundColor = labelColour;
        return cell;
      });
      (table.rows[0] ?? table.insertRow()).replaceChildren(...tiles);
    } catch (error) {
      debugLog(`The tiles of the summary stay as they are: ${messageOf(error)}`);
    }
  };
}
