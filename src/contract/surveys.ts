import { cdata, parseXml, xmlElement } from '../base/index.ts';
import { attributeRecord } from './records.ts';
import type { TransactionRow } from './rows.ts';

/**
 * Surveys and assessments: `VeltoSurveyServlet`, with `OBJ_NAME`. Settled:
 *
 * - `SURVEY_LIST` gives the surveys that are open to the user, `<Root><survey survey_id="…" …/></Root>`. With the
 *   object of the summary it gives the surveys that have answers.
 * - `GETSURVEY` and `ASSESSEE_INFO` give a web page, or only its content. It passes the sanitiser, which leaves fields
 *   in it. Its events name functions of the page with plain values: `onchange="setSlidePos('7','0','10',this)"`;
 *   `onload` of any element runs when the page stands. Nothing else of a page runs. A date is an `<input type="date">`,
 *   which shows and sends the user's form of dates. What belongs together stands in an element with the class
 *   "surveyRow".
 * - `SUBMIT` and `SUBMIT_SUMMARY` take the page's answers as `XML_STR` (`writeSurveyForm`) and answer "Success". The
 *   suite takes what comes under one `OFFLINE_ID` once, even when it was kept on the device and arrives with its sync
 *   run.
 * - `ASSESSEE_LIST` answers as a look-up does, with the columns `code` and `firstname`.
 * - `ONCHANGE_SPEC` gives the tiles of a summary for its answers.
 * - `GET_SUMMARY` gives the specifications that are tracked, `<Root><track apprsal_spec="…" …/></Root>`;
 *   `SUBMIT_TRACK_STATUS` takes one of them as `XML_STR` and answers "Success".
 */
export const surveyServlet = 'VeltoSurveyServlet';

const blankSurvey = {
  survey_id: '',
  survey_template: '',
  /** Code of the survey's type, which requests repeat. */
  survey_type: '',
  survey_templ_descr: '',
  /** Id of the form with the questions. */
  tran_id_form: '',
  create_date: '',
  user_id: '',
  last_status_date: '',
  templ_eff_from: '',
  templ_valid_upto: '',
  /** Style sheet by which the server draws the survey's page. */
  format_xsl: '',
  /** Short name for lists and titles. */
  survey_templ_sh_descr: '',
  /** Id of the answers that wait on the device. */
  offline_id: '',
};
export type SurveyRecord = typeof blankSurvey;
export const SurveyRecord = attributeRecord('survey', blankSurvey);

const blankTracked = {
  /** Code of the point. */
  apprsal_spec: '',
  /** Series, key and line of the assessment that the point belongs to. */
  ref_ser: '',
  tran_id_ref: '',
  line_no_ref: '',
  descr: '',
  /** Employees who have assigned the point, and who evaluate it. */
  emp_code_assign: '',
  emp_code_eval: '',
  /** Name of the person who was assessed. */
  assessee: '',
  /** "Y" for a point that is done. */
  status: '',
  status_date: '',
  spec_details: '',
  spec_category: '',
  tracking_type: '',
  eval_date: '',
  from_date: '',
  to_date: '',
  remarks: '',
};
/** A point of an assessment that a colleague follows up. */
export type TrackedSpec = typeof blankTracked;
export const TrackedSpec = attributeRecord('track', blankTracked);

const declaration = "<?xml version='1.0' encoding='UTF-8'?>";

/** Writes the request that marks a tracked point as done: its fields, with the status "Y". */
export function writeTrackStatus(row: TrackedSpec): string {
  const fields = Object.entries({ ...row, status: 'Y' }).map(
    ([name, value]) => `<${name}>${cdata(value.trim())}</${name}>`,
  );
  return `${declaration}<Detail1>${fields.join('')}</Detail1>`;
}

/** A tile of the coaching summary. */
export interface SummaryTile {
  question: string;
  /** The average, or how many there are. */
  figure: string;
  colour: string;
  labelColour: string;
}

const tileNames = ['Question', 'Result', 'Count', 'Average', 'Color', 'Label_Color'] as const;
type TileTexts = Record<(typeof tileNames)[number], string>;

export const writeSummaryTiles = (tiles: Partial<TileTexts>[]): string => {
  const write = (tile: Partial<TileTexts>) =>
    Object.entries(tile)
      .map(([name, text]) => xmlElement(name, {}, text))
      .join('');
  return `<Root>${tiles.map((tile) => `<DETAIL>${write(tile)}</DETAIL>`).join('')}</Root>`;
};

/** Reads the tiles of a summary. A tile without a colour has that of the tile before it. */
export function readSummaryTiles(text: string): SummaryTile[] {
  let [colour, labelColour] = ['', ''];
  return [...parseXml(text).getElementsByTagName('DETAIL')].map((detail) => {
    const textOf = (name: keyof TileTexts) => detail.getElementsByTagName(name)[0]?.textContent ?? '';
    const question = textOf('Question');
    const figure = textOf(question === 'Count' ? 'Count' : 'Average');
    colour = textOf('Color') || colour;
    labelColour = textOf('Label_Color') || labelColour;
    return { question, figure, colour, labelColour };
  });
}

/** Encodes an answer. Letters, digits and @*_+-./ stay, other characters become their codes: "a&b" is "a%26b". */
export const encodeAnswer = (text: string): string =>
  text.replace(/[^A-Za-z0-9@*_+\-./]/g, (unit) => {
    const code = unit.charCodeAt(0);
    const digits = code.toString(16).toUpperCase();
    return code < 256 ? `%${digits.padStart(2, '0')}` : `%u${digits.padStart(4, '0')}`;
  });
export const decodeAnswer = (text: string): string =>
  text.replace(/%u([\dA-F]{4})|%([\dA-F]{2})/gi, (_, long: string, short: string) =>
    String.fromCharCode(parseInt(long ?? short, 16)),
  );

/** Whether markup has a field for an answer. Other web pages have none, that of a network's sign-in for instance. */
export const hasSurveyFields = (markup: string): boolean =>
  [...new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('[name^=Detail]')].some((field) =>
    /^Detail\d+\..*\./.test(field.getAttribute('name')!),
  );

/** Value of a field on a survey's page. The field's name tells the form, the row and the column: "Detail2.7.result". */
export interface SurveyAnswer {
  name: string;
  value: string;
  /**
   * Only for a field that describes the circumstances of the survey, not an answer. Its `name` begins with the number
   * of a context ("scope_context.1."); this is the name of its element there.
   */
  contextName?: string;
}

export interface SurveyForm {
  objName: string;
  answers: SurveyAnswer[];
  forcedSave?: boolean;
  /** Writes an id into each row. A survey has them, its summary does not. */
  withId?: boolean;
}

const answerElement = (name: string, value: string) => `<${name}>${cdata(encodeAnswer(value))}</${name}>`;

/** Writes an element for each context from 1 to the highest number, also if it has no fields. */
function writeContexts(answers: SurveyAnswer[]): string {
  const numberOf = (name: string) => Number(/scope_context\.(\d+)\./.exec(name)?.[1] ?? 0);
  const highest = Math.max(0, ...answers.map(({ name }) => numberOf(name)));
  if (!highest) return '';
  const contexts = Array.from({ length: highest }, (_, index) => {
    const own = answers.filter(({ name, contextName }) => contextName && numberOf(name) === index + 1);
    return `<context id='${index + 1}'>${own.map((one) => answerElement(one.contextName!, one.value)).join('')}</context>`;
  });
  return `<scope_context>${contexts.join('')}</scope_context>`;
}

/** Writes the answers of three forms. Answers of a row share one element if no other row's answer is between them. */
export function writeSurveyForm({ objName, answers, forcedSave = false, withId = false }: SurveyForm): string {
  const details: string[] = [];
  for (const formNo of [1, 2, 3]) {
    let open: string | null = null;
    for (const { name, value } of answers) {
      const [, form, domId = '', column = ''] = /^Detail(\d+)\.(.*)\.([^.]+)$/.exec(name) ?? [];
      if (Number(form) !== formNo) continue;
      if (domId !== open) {
        const id = withId ? " id='2'" : '';
        const place = `dbID='' domID='${domId}' objName='${objName}' objContext='${form}'`;
        const state = "<attribute pkNames='' status='N' updateFlag='A' selected='Y'></attribute>";
        details.push(`${open === null ? '' : `</Detail${formNo}>`}<Detail${form}${id} ${place}>${state}`);
      }
      open = domId;
      details.push(answerElement(column, value));
    }
    if (open !== null) details.push(`</Detail${formNo}>`);
  }
  return (
    `${declaration}<DocumentRoot><description>Datawindow Root</description><group0><description>Group0 description` +
    `</description><Header0><description>Header0 members</description><forcedSave>${forcedSave}</forcedSave>` +
    `${writeContexts(answers)}${details.join('')}</Header0></group0></DocumentRoot>`
  );
}

/** Returns the answers by their field names, from the rows of a form that `writeSurveyForm` has written. */
export const readSurveyRows = (rows: TransactionRow[]): Map<string, string> =>
  new Map(
    rows.flatMap(({ formNo, domId, values }) =>
      Object.entries(values).map(([column, value]): [string, string] => [
        `Detail${formNo}.${domId}.${column}`,
        decodeAnswer(value),
      ]),
    ),
  );
