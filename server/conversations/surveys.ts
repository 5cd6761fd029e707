/*
 * Answers the survey requests of a client with HTML, XML or JSON, depending on the action. A
 * survey is drawn from fixed question lists as numbered form fields, and a submission is saved as
 * an `emp_survey` record. The summary, the tiles, the list of weak points and the earlier total
 * are computed from those records again on every call. Their rows are matched by field names and
 * question texts, so a renamed field or a reworded question affects both drawing and evaluation.
 * Follow-up marks live apart from the records, in memory per company.
 */
import { escapeXml } from '../../src/base/index.ts';
import {
  errorAnswer,
  surveyServlet,
  SurveyRecord,
  TrackedSpec,
  writePophelpAnswer,
  writeSummaryTiles,
  type RowValues,
} from '../../src/contract/index.ts';
import { headOf, recordsOf, rowsOf, type Company } from '../company/index.ts';
import { dayFromToday } from '../company/samples.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';
import { saveOnce } from './sync.ts';

/** An HTML element with escaped attributes. */
const field = (kind: string, attributes: Record<string, string>, content = ''): string => {
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeXml(value)}"`);
  // `content` is inserted as markup, because callers nest elements in it, so plain text from a
  // request must be escaped before it is passed. An input has no closing tag and drops its
  // content.
  return `<${kind}${written.join('')}>${kind === 'input' ? '' : `${content}</${kind}>`}`;
};
const hidden = (name: string, value: string) => field('input', { type: 'hidden', name, value });

/** Returns the HTML inputs for the answer to a question. */
type Draw = (domId: string, question: string) => string;
/**
 * Question 3 gets the name `Detail2.3.result`. `drawSurvey` uses the same `Detail2.3.` prefix for
 * the hidden number and text, which keeps the three fields together as one row.
 */
const attributesOf = (domId: string, question: string, isReq = 'true') => {
  const name = `Detail2.${domId}.result`;
  return { name, isReq, validName: `question ${domId}`, 'aria-label': question };
};

/**
 * The first call fixes the options, and the function it returns is run once per question with its
 * number. The inputs of one question share a name, which is what makes radio buttons exclude each
 * other.
 */
const choice =
  (type: 'radio' | 'checkbox', ...options: string[]): Draw =>
  (domId, question) => {
    // The `aria-label` is taken out because it would override the text of the surrounding label,
    // and every option would then be announced as the question. Checkboxes get an empty `isReq`,
    // since ticking none is a possible answer.
    const { 'aria-label': _, ...attributes } = attributesOf(domId, question, type === 'radio' ? 'true' : '');
    return options.map((value) => `<label>${field('input', { type, ...attributes, value })} ${value}</label>`).join('');
  };
/**
 * The empty option comes first, so an untouched list holds an empty value instead of silently
 * answering with the first real option.
 */
const list =
  (...options: string[]): Draw =>
  (domId, question) =>
    field('select', attributesOf(domId, question), ['', ...options].map((one) => `<option>${one}</option>`).join(''));
/**
 * `more` is spread last, so its entries add to the common attributes or replace them. `??` lets an
 * empty `isReq` through, which is how the free text question differs from the required ones.
 */
const entered =
  (kind: 'input' | 'textarea', more: Record<string, string> = {}): Draw =>
  (domId, question) =>
    field(kind, { ...attributesOf(domId, question, more.isReq ?? 'true'), ...more });

/** A number from 0 to `max`. The user types it or sets it by a slider. A second field shows its percentage. */
const scale =
  (max: string, interval = '1'): Draw =>
  (domId, question) => {
    // The typed field, the percentage and the dial share this prefix. `percentageOf` later reads
    // `result_pers` from the stored rows, so that name has to stay the same in both places.
    const row = `Detail2.${domId}.`;
    const answer = { ...attributesOf(domId, question), id: `${row}result`, class: 'result', inputmode: 'decimal' };
    // The client puts a slider in place of an element with these attributes.
    const marks = { restype: 'S', resformat: 'I', idNum: domId, minVal: '0', maxVal: max, defVal: '', interval };
    // The range is written twice, in the `setSlidePos` call and in `marks`, and the two must
    // agree. With `scale('20', '0.5')` both say 0 to 20, and the interval of 0.5 goes to the
    // slider alone.
    return [
      '<div class="sldr">',
      field('input', { ...answer, onkeyup: `setSlidePos('${domId}','0','${max}',this)` }),
      field('input', { name: `${row}result_pers`, class: 'result_pers', readonly: '', 'aria-label': 'Part' }),
      field('input', { name: `${row}chart`, class: 'dial', 'aria-label': 'Dial' }),
      field('button', { type: 'button', onclick: `javascript:return openOverlay('${domId}')` }, 'Slide'),
      `</div><div class="overlaySurvey surveyOverlay" id="surveyOverlay${domId}">`,
      field('div', { class: 'surveySlider', title: question, ...marks }),
      '</div>',
    ].join('');
  };

/**
 * `PopupDataServlet` at the end of the list has suggestions for `item_descr` and answers other
 * field names with an empty list.
 */
const search = (column: string) =>
  entered('input', { onkeyup: `getAutocompleteData(this,'${column}','2')`, MINLENGTHAUTO: '2' });

/** Questions about each part of a store. */
const storeQuestions: [question: string, draw: Draw][] = [
  ['Is it clean and well lit?', choice('radio', 'Yes', 'No')],
  ['How full is it?', scale('10')],
  ['What is missing?', choice('checkbox', 'Labels', 'Prices', 'Own brand', 'Nothing')],
  ['How does it compare with the last visit?', list('Better', 'The same', 'Worse')],
  ['Which product sells best?', search('item_descr')],
  ['When was it last filled?', entered('input', { type: 'date' })],
  ['How many metres does it have?', scale('20', '0.5')],
  ['Who looks after it?', entered('input', { maxlength: '60' })],
  ['Do customers find it by themselves?', choice('radio', 'Always', 'Mostly', 'Seldom', 'Never')],
  ['Anything else?', entered('textarea', { isReq: '', maxlength: '250' })],
];
/**
 * Every place repeats the ten store questions, which makes 60 rows. The row number, not the
 * question text, tells them apart: the first question is 1 under Entrance and 11 under Shelves.
 */
const places = ['Entrance', 'Shelves', 'Cold store', 'Counter', 'Promotion', 'Storeroom'];
/**
 * These texts also serve as keys: `drawTiles` compares them with the question stored in each row.
 * After a rewording, earlier answers no longer count towards the average.
 */
const coachQuestions = ['Greets the customer', 'Knows the products', 'Asks for the order', 'Notes what was agreed'];

/** Surveys that users can fill in. A section is a title with its questions. */
const surveys: { id: string; type: string; title: string; sections: [string, typeof storeQuestions][] }[] = [
  {
    id: 'STORE',
    type: 'V',
    title: 'Store standards',
    sections: places.map((place) => [place, storeQuestions]),
  },
  {
    id: 'COACH',
    type: 'A',
    title: 'Joint visit',
    sections: [['Conversation', coachQuestions.map((question) => [question, scale('10')])]],
  },
];
/**
 * The validity dates are worked out on each call, so the period moves along with the current day
 * instead of being fixed when the module loads.
 */
const recordOf = ({ id, type, title }: (typeof surveys)[number]): Partial<SurveyRecord> => ({
  survey_id: id,
  survey_type: type,
  survey_templ_sh_descr: title,
  tran_id_form: `F-${id}`,
  templ_eff_from: dayFromToday(-30),
  templ_valid_upto: dayFromToday(60),
  format_xsl: 'survey.xsl',
});

function drawSurvey({ session: { user }, get }: SessionCall): string {
  const survey = surveys.find(({ id }) => id === get('SURVEY_ID'));
  if (!survey) return errorAnswer({ id: 'SURVEY', message: 'This survey is closed.', description: get('SURVEY_ID') });
  // The counter runs on across sections. Restarting it in each one would give two questions the
  // same field names.
  let domId = 0;
  const sections = survey.sections.map(([title, questions]) => {
    const rows = questions.map(([question, draw]) => {
      const id = String(++domId);
      const fields = hidden(`Detail2.${id}.question_no`, id) + hidden(`Detail2.${id}.question`, question);
      const parts = `<div class="container">${id}</div><div class="question">${question}</div>`;
      return `<div class="surveyRow">${fields}${parts}<div class="rng">${draw(id, question)}</div></div>`;
    });
    return `<h2 class="titlesSurvey">${title}</h2>${rows.join('')}`;
  });
  // The person assessed is the signed-in user. These header fields are the ones that `answersOf`
  // and the summaries filter by.
  const person = { survey_id: survey.id, survey_descr: survey.title, assessee: user.code };
  const head = Object.entries({ ...person, assessee_name: user.name }).map(([name, value]) =>
    hidden(`Detail1.1.${name}`, value),
  );
  const total = '<div class="survey-total">Total <b id="result"></b>, on average <b id="result_pers"></b></div>';
  return `<div>${head.join('')}${sections.join('')}${total}</div>`;
}

const answersOf = (company: Company, surveyId: string) =>
  recordsOf(company, 'emp_survey').filter((record) => headOf(record).survey_id === surveyId);

/**
 * `parseFloat` ignores a trailing percent sign, so "70%" gives 70. A missing or empty value gives
 * NaN, for which both `>= 0` and `< 50` are false, so such rows drop out of the summary and of the
 * weak points.
 */
const percentageOf = ({ result_pers = '' }: RowValues) => parseFloat(result_pers);

/**
 * Used both in the address that `drawSummary` writes and as the path of the conversation that
 * answers it, so the two cannot drift apart.
 */
const previousAmountPath = 'PreviousAmountServlet';

/** HTML with the answers to a survey about one person. */
function drawSummary({ suite: { company }, get }: SessionCall): string {
  const own = answersOf(company, get('SURVEY_ID')).filter((record) => headOf(record).assessee === get('ASSESEE_CODE'));
  // Rows without a percentage, such as those from choices or free text, are left out here, while a
  // real 0 is kept.
  const rows = own.flatMap((record) => rowsOf(record, 2)).filter(({ values }) => percentageOf(values) >= 0);
  const lines = rows.map(
    ({ values: { question = '', result = '', result_pers = '' } }) =>
      `<tr><td>${escapeXml(question)}</td><td>${escapeXml(result)}</td><td>${result_pers}</td></tr>`,
  );
  // Arguments of the client's `dateSlider`: earliest and latest day, the chosen period, and the fields that hold it.
  const bounds = [
    dayFromToday(-90),
    '',
    dayFromToday(-30),
    dayFromToday(0),
    'Detail1.1.eff_from',
    'Detail1.1.valid_upto',
  ];
  // The ids must equal the last two entries of `bounds`, by which the slider is told where to put
  // the chosen period.
  const dates = ['eff_from', 'valid_upto'].map((name) =>
    field('input', { type: 'text', id: `Detail1.1.${name}`, name: `Detail1.1.${name}` }),
  );
  return [
    '<div>',
    hidden('Detail1.1.assessee', get('ASSESEE_CODE')),
    hidden('Detail1.1.survey_id', get('SURVEY_ID')),
    `<div class="survey-people"><span id="Detail1.1.assessee_img" onload="setAlternateAssesseeImage('${escapeXml(get('ASSESEE'))}','1')"></span>`,
    `<h2 class="titlesSurvey">${escapeXml(get('ASSESEE'))}</h2></div>`,
    '<p>Total of the first assessment: ',
    field('b', {
      id: 'prv_amt',
      onload: `loadPageAdv('/tarvex/${previousAmountPath}?person=${encodeURIComponent(get('ASSESEE_CODE'))}')`,
    }),
    '</p>',
    dates.join(''),
    `<div id="dateslider_1" onload="dateSlider(${bounds.map((bound) => `'${bound}'`).join()},'1',true)"></div>`,
    '<table id="apprSpecTable"><tr></tr></table>',
    `<table class="summary">${lines.join('')}</table>`,
    '<div class="surveyRow"><div class="question">What was agreed?</div><div class="rng">',
    field('textarea', {
      name: 'Detail1.1.remarks',
      isReq: 'true',
      validName: 'what was agreed',
      'aria-label': 'Agreed',
    }),
    '</div></div></div>',
  ].join('');
}

/** Tiles about one person: the average for each question, and the number of assessments. */
function drawTiles({ suite: { company }, get }: SessionCall): string {
  // The person arrives inside an XML text, not as a parameter of its own. The lazy group ends at
  // the first `]]>`, and without a match `person` is undefined.
  const person = /<assessee><!\[CDATA\[(.*?)\]\]>/.exec(get('XML_STR'))?.[1];
  const own = answersOf(company, 'COACH').filter((record) => headOf(record).assessee === person);
  const questions = coachQuestions.map((question) => {
    const parts = own
      .flatMap((record) => rowsOf(record, 2))
      .map(({ values }) => values)
      .filter((row) => row.question === question)
      .map(percentageOf);
    // The divisor is at least 1, so a question without answers gives 0 and not NaN. Parts of 60
    // and 80 give 140 / 2 = 70, shown as "70%".
    const average = parts.reduce((sum, part) => sum + part, 0) / Math.max(1, parts.length);
    // The colour depends on the unrounded average: 49.6 is shown as "50%" but still gets the
    // colour for low values.
    const Color = average < 50 ? '#f8d7da' : '#d8f0df';
    return { Question: question, Average: `${average.toFixed(0)}%`, Color, Label_Color: '#52606d' };
  });
  const count = { Question: 'Count', Count: String(own.length), Color: '#e6e9ed', Label_Color: '#52606d' };
  return writeSummaryTiles([count, ...questions]);
}

/** Ids of the weak points ("specifications") that were followed up, by company. */
const followedUp = new WeakMap<Company, Set<string>>();

/** Weak points of all people: questions with less than 50 percent. */
function listTracked({ suite: { company } }: SessionCall): string {
  // Exactly 50 is not weak. The header is copied next to each row because flattening loses the
  // record it came from.
  const weak = answersOf(company, 'COACH').flatMap((record) =>
    rowsOf(record, 2)
      .filter(({ values }) => percentageOf(values) < 50)
      .map(({ values, domId }) => ({ head: headOf(record), values, domId })),
  );
  const rows = weak.map(({ head, values, domId }) => {
    const tran_id_ref = head.answer_no ?? '';
    // Row 3 of an answer numbered A7 gets the key "A7.3". `followUp` stores the key as it receives
    // it, so a change of this format would detach marks already set.
    const keys = { apprsal_spec: `${tran_id_ref}.${domId}`, ref_ser: 'SV', tran_id_ref, line_no_ref: String(domId) };
    const status = followedUp.get(company)?.has(keys.apprsal_spec) ? 'Y' : 'N';
    const { question: descr, result_pers: spec_details } = values;
    return { ...keys, descr, spec_details, assessee: head.assessee_name, eval_date: head.answered_on, status };
  });
  return `<Root>${rows.map((row) => TrackedSpec.write(row)).join('')}</Root>`;
}

function followUp({ suite: { company }, get }: SessionCall): Reply {
  const spec = /<apprsal_spec><!\[CDATA\[(.*?)\]\]>/.exec(get('XML_STR'))?.[1];
  if (!spec) return errorAnswer({ id: 'SPEC', message: 'This is not known.', description: get('XML_STR') });
  // The set is created at the first mark for a company. Marking the same point twice changes
  // nothing, and the marks last as long as the company object and the process.
  if (!followedUp.has(company)) followedUp.set(company, new Set());
  followedUp.get(company)!.add(spec);
  return 'Success';
}

/**
 * These conversations share one path and are told apart by their action. The two entries written
 * out in full have their own path and no action.
 */
const surveyConversation = (action: string, answer: (call: SessionCall) => Reply): Conversation => ({
  path: surveyServlet,
  action,
  answer,
});

export const conversations: Conversation[] = [
  surveyConversation('SURVEY_LIST', ({ suite: { company }, get }) => {
    const isSummary = get('OBJ_NAME') === 'emp_survey_summary';
    // The summary list shows surveys with at least one answer, the ordinary list shows them all.
    // If only COACH has been answered, the summary leaves STORE out.
    const open = surveys.filter(({ id }) => !isSummary || answersOf(company, id).length);
    return `<Root>${open.map((survey) => SurveyRecord.write(recordOf(survey))).join('')}</Root>`;
  }),
  surveyConversation('GETSURVEY', drawSurvey),
  surveyConversation('SUBMIT', ({ suite: { company }, session: { user }, get }) => {
    // An XML declaration is allowed only at the very start of a document, so it has to go before
    // the text is wrapped in `Root`.
    const xml = `<Root>${get('XML_STR').replace(/^\s*<\?xml[^>]*>/, '')}</Root>`;
    const answer = saveOnce(company, user, { objName: 'emp_survey', offlineId: get('OFFLINE_ID'), xml });
    // A `syncedId` in the answer means the record was taken, and the client gets the plain word.
    // Any other answer is passed on unchanged, so an error keeps its details.
    return answer.includes('<syncedId>') ? 'Success' : answer;
  }),
  surveyConversation('ASSESSEE_LIST', ({ suite: { company }, get }) => {
    // The map keeps one entry per code, however many answers a person has. If the name differs
    // between records, the last one wins.
    const people = new Map(
      answersOf(company, get('SURVEY_ID'))
        .map(headOf)
        .map(({ assessee = '', assessee_name = '' }) => [assessee, assessee_name]),
    );
    return writePophelpAnswer({ rows: [...people].map(([code, firstname]) => ({ code, firstname })) });
  }),
  surveyConversation('ASSESSEE_INFO', drawSummary),
  surveyConversation('ONCHANGE_SPEC', drawTiles),
  {
    path: previousAmountPath,
    answer({ suite: { company }, get }) {
      // `find` takes the first match in the order of `recordsOf`. Results of 7, 8, 5 and 6 give
      // "26", and a person without answers gives "0".
      const first = answersOf(company, 'COACH').find((record) => headOf(record).assessee === get('person'));
      return String(first ? rowsOf(first, 2).reduce((sum, { values }) => sum + Number(values.result), 0) : 0);
    },
  },
  surveyConversation('SUBMIT_SUMMARY', () => 'Success'),
  surveyConversation('GET_SUMMARY', listTracked),
  surveyConversation('SUBMIT_TRACK_STATUS', followUp),
  {
    path: 'PopupDataServlet',
    answer({ suite: { company }, get }) {
      const items = recordsOf(company, 'item').map(headOf);
      // The description serves as id, value and label, while the item code travels beside it in
      // `code`.
      const DETAILS = items.map(({ item_code, item_descr, item_group }) => ({
        id: item_descr,
        value: item_descr,
        label: item_descr,
        code: item_code,
        group: item_group,
      }));
      return get('FIELDNAME') === 'item_descr' ? JSON.stringify({ DETAILS }) : '{"DETAILS":[]}';
    },
  },
];
