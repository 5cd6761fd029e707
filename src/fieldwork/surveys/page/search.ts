import { checkNull, getRandomNumber, perSession } from '../../../base/index.ts';
import { h, originalName } from '../../../kit/index.ts';
import { askSuite, suiteAddress } from '../../../net/index.ts';
import { deviceValue } from '../../../storage/index.ts';
import { SuggestBox } from '../../../widgets/index.ts';
import { createPictureFunctions, drawInitials } from './pictures.ts';
import type { SurveyPage } from './page.ts';

/** A record that a search offers: the id for the fields, the value as its name, and the other columns. */
interface FoundRecord {
  id: string;
  value: string;
  columns: string[];
}
type Details = { DETAILS?: Record<string, unknown>[] | null };

function readRecords(text: string): FoundRecord[] {
  const { DETAILS } = JSON.parse(text) as Details;
  const isShown = ([name]: [string, unknown]) => !['id', 'value', 'label'].includes(name);
  return (DETAILS ?? []).map((row) => ({
    id: checkNull(row.id).trim(),
    value: checkNull(row.value).trim(),
    columns: Object.entries(row)
      .filter(isShown)
      .map(([, text]) => checkNull(text)),
  }));
}

/** The records of a column that are stored on the device for times without a network; null if there are none. */
function findStoredRecords(column: string): FoundRecord[] | null {
  const { DETAILS } = deviceValue('OBJECT_offline_pophelp_data_survey').json<Details>({});
  const entry = DETAILS?.find((one) => column in one);
  return entry ? readRecords(checkNull(entry[column])) : null;
}

/** The answers of this session, by their requests as JSON. */
const answers = perSession(() => new Map<string, Promise<FoundRecord[]>>());

/** Fields that find their value among the suite's records. */
export class SurveySearch {
  private readonly boxes = new Set<HTMLElement>();

  constructor(
    private readonly page: SurveyPage,
    private readonly objName: string,
  ) {}

  /** Makes a field offer records when the user types in it for the first time. */
  readonly getAutocompleteData = (field: HTMLInputElement, column: string, length: number): void => {
    const { minlengthauto, helpoption } = field.dataset;
    // The help option "1" turns the search off.
    if (helpoption === '1' || this.boxes.has(field)) return;
    this.boxes.add(field);
    const box = new SuggestBox<FoundRecord>(field, {
      minLength: Number(minlengthauto || length) || 1,
      find: async (typed) => {
        const words = typed.toLowerCase().split(/\s+/);
        const records = await this.getPopupData(field, column);
        return records.filter((one) =>
          words.every((word) => [one.id, one.value, ...one.columns].join(' ').toLowerCase().includes(word)),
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
        this.setValues(field, column, one);
        // The answers are stored at this event, so all fields have their values before it.
        field.dispatchEvent(new Event('change', { bubbles: true }));
      },
    });
    this.page.onDispose(() => box.dispose());
    void box.suggest();
  };

  /** Writes a value that the page itself has chosen. */
  readonly setPageValues = (field: HTMLInputElement, value: string, column: string, label: string): false => {
    this.setValues(field, column, { id: value.trim(), value: label.trim(), columns: [] });
    return false;
  };

  private getPopupData(field: HTMLInputElement, column: string): Promise<FoundRecord[]> {
    const parameters = this.readParameters(field.dataset.popupparameters ?? '');
    const question = JSON.stringify([this.objName, column, parameters]);
    const earlierAnswer = answers().get(question);
    if (earlierAnswer) return earlierAnswer;
    const storedRecords = this.objName === 'emp_survey' ? findStoredRecords(column) : null;
    const answer = storedRecords ? Promise.resolve(storedRecords) : this.requestRecords(column, field, parameters);
    answers().set(question, answer);
    // After a failure the next search asks the server again.
    answer.catch(() => answers().delete(question));
    return answer;
  }

  private async requestRecords(
    column: string,
    field: HTMLInputElement,
    fieldValues: Record<string, string>,
  ): Promise<FoundRecord[]> {
    const parameters = {
      OUTPUT_FORMAT: 'JSON',
      FIELDNAME: column,
      KEYSTRING: field.dataset.popupparameters ?? '',
      ...fieldValues,
      CORE_MDL_ID: getRandomNumber(),
      OBJ_NAME: this.objName,
    };
    const question = { servlet: 'PopupDataServlet', method: 'POST', parameters, quiet: true } as const;
    return readRecords(await askSuite({ ...question, isRepeatable: true }));
  }

  /** Reads the values of the fields in a list: ":2.emp_code:site" is emp_code of form 2 and site of form 1. */
  private readParameters(text: string): Record<string, string> {
    const names = text.split(':').slice(1).filter(Boolean);
    return Object.fromEntries(
      names.map((fieldName) => {
        const [, form = '1', name = fieldName] = /^(\d+)\.(.+)$/.exec(fieldName) ?? [];
        const field = this.page.find(name) ?? this.page.find(`Detail${form}.1.${name.toLowerCase()}`);
        return [name, field?.value ?? ''];
      }),
    );
  }

  /** Writes the record's id into the field that belongs to the search, and shows the record's picture. */
  private setValues(field: HTMLInputElement, column: string, { id, value }: FoundRecord): void {
    // "Detail2.1." of the field "Detail2.1.emp_code".
    const rowName = originalName(field.name.slice(0, field.name.lastIndexOf('.') + 1));
    const target = this.page.find(rowName + column);
    if (target && target !== field) target.value = id;
    // This column holds the owner of the summary, whose picture stands elsewhere on the page.
    if (column === 'emp_code__assign') createPictureFunctions(this.page).getOwnerImage(id, '1');
    const image = this.page.find<HTMLElement>(`${rowName}${column}_img`);
    const pictureParameters = { fldValue: value, object: 'emp_survey', objName: 'emp_survey', ALT_FLD_VALUE: value };
    if (image) drawInitials(image, value, suiteAddress('CustomMenuImageServlet', pictureParameters));
  }
}
