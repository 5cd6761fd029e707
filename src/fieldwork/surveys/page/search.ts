import { checkNull, getRandomNumber, perSession } from '../../../base/index.ts';
import { h, ownName } from '../../../kit/index.ts';
import { askSuite, suiteAddress } from '../../../net/index.ts';
import { deviceValue } from '../../../storage/index.ts';
import { SuggestBox } from '../../../widgets/index.ts';
import { drawInitials } from './pictures.ts';
import type { SuitePage } from './page.ts';

/** A record that a search offers: what goes into the fields, and the columns that tell it from others. */
interface Found {
  id: string;
  value: string;
  columns: string[];
}
type Details = { DETAILS?: Record<string, unknown>[] };

function readFound(text: string): Found[] {
  const { DETAILS = [] } = JSON.parse(text) as Details;
  const isShown = ([name]: [string, unknown]) => !['id', 'value', 'label'].includes(name);
  return DETAILS.map((row) => ({
    id: checkNull(row.id).trim(),
    value: checkNull(row.value).trim(),
    columns: Object.entries(row)
      .filter(isShown)
      .map(([, text]) => checkNull(text)),
  }));
}

/** The records of a column that the device keeps for times without a network. */
function findKept(column: string): Found[] | null {
  const { DETAILS = [] } = deviceValue('OBJECT_offline_pophelp_data_survey').json<Details>({});
  const entry = DETAILS.find((one) => column in one);
  return entry ? readFound(checkNull(entry[column])) : null;
}

/** The answers of this session, by their questions. */
const answers = perSession(() => new Map<string, Promise<Found[]>>());

/** Fields that find their value among the suite's records. */
export class SurveySearch {
  private readonly boxes = new Set<HTMLElement>();

  constructor(
    private readonly page: SuitePage,
    private readonly objName: string,
  ) {}

  /** Makes a field offer records when the user types in it for the first time. */
  readonly getAutocompleteData = (field: HTMLInputElement, column: string, length: number): void => {
    const { minlengthauto, helpoption } = field.dataset;
    if (helpoption === '1' || this.boxes.has(field)) return;
    this.boxes.add(field);
    const box = new SuggestBox<Found>(field, {
      minLength: Number(minlengthauto || length) || 1,
      find: async (typed) => {
        const words = typed.toLowerCase().split(/\s+/);
        const found = await this.getPopupData(field, column);
        return found.filter((one) =>
          words.every((word) => [one.id, ...one.columns].join(' ').toLowerCase().includes(word)),
        );
      },
      draw: ({ value, columns }) => {
        const detail = columns.filter((text) => text !== value).join(' · ');
        const texts = [
          h('span', { class: 'velto-SuggestBoxValue' }, value),
          h('span', { class: 'recordDetail' }, detail),
        ];
        return [h('span', { class: 'recordTexts' }, ...texts)];
      },
      pick: (one) => {
        field.value = one.id;
        field.dispatchEvent(new Event('change', { bubbles: true }));
        this.setValues(field, column, one);
      },
    });
    this.page.onDispose(() => box.dispose());
    void box.suggest();
  };

  private getPopupData(field: HTMLInputElement, column: string): Promise<Found[]> {
    const parameters = this.readParameters(field.dataset.popupparameters ?? '');
    const question = JSON.stringify([this.objName, column, parameters]);
    const known = answers().get(question);
    if (known) return known;
    const kept = this.objName === 'emp_survey' ? findKept(column) : null;
    const asked = kept ? Promise.resolve(kept) : this.ask(column, field, parameters);
    answers().set(question, asked);
    // A failed search leaves nothing behind: the next one asks again.
    asked.catch(() => answers().delete(question));
    return asked;
  }

  private async ask(column: string, field: HTMLInputElement, more: Record<string, string>): Promise<Found[]> {
    const parameters = {
      OUTPUT_FORMAT: 'JSON',
      FIELDNAME: column,
      KEYSTRING: field.dataset.popupparameters ?? '',
      ...more,
      CORE_MDL_ID: getRandomNumber(),
      OBJ_NAME: this.objName,
    };
    const question = { servlet: 'PopupDataServlet', method: 'POST', parameters, quiet: true } as const;
    return readFound(await askSuite({ ...question, isRepeatable: true }));
  }

  /** Reads the values of the named fields. ":2.emp_code:site" names a field of form 2 and one of form 1. */
  private readParameters(text: string): Record<string, string> {
    const names = text.split(':').slice(1).filter(Boolean);
    return Object.fromEntries(
      names.map((told) => {
        const [, form = '1', name = told] = /^(\d+)\.(.+)$/.exec(told) ?? [];
        const field = this.page.find(name) ?? this.page.find(`Detail${form}.1.${name.toLowerCase()}`);
        return [name, field?.value ?? ''];
      }),
    );
  }

  /** The record's name goes into the field beside the search, and its picture stands before it. */
  private setValues(field: HTMLInputElement, column: string, { value }: Found): void {
    const row = field.name.slice(0, field.name.lastIndexOf('.') + 1).replace(ownName(''), '');
    const target = this.page.find(row + column);
    if (target && target !== field) target.value = value;
    const image = this.page.find<HTMLElement>(`${row}${column}_img`);
    const named = { fldValue: value, object: 'emp_survey', objName: 'emp_survey', ALT_FLD_VALUE: value };
    if (image) drawInitials(image, value, suiteAddress('CustomMenuImageServlet', named));
  }
}
