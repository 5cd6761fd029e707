/*
 * Describes the survey object with its two forms, two sample records, and two further objects that
 * have a title and links but no records. `answers` builds each sample record as one array of rows
 * per form, in the order of `survey.forms`: the head first, then the questions. When rows are
 * recomputed, `survey` first decodes their values and then fills in a missing date. `createArea`
 * joins objects, records and menu, and the menu and links refer to objects by name, so a renamed
 * object must be renamed there too.
 */
import { decodeAnswer, type RowValues } from '../../../src/contract/index.ts';
import { rowsOf, text, type Area, type SuiteObject } from '../definitions.ts';
import { dayFromToday } from '../samples.ts';

/** Answered surveys, as devices send them. */
const survey: SuiteObject = {
  name: 'emp_survey',
  title: 'Surveys',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'SV-',
  offline: true,
  forms: [
    {
      title: 'Survey',
      scrFlag: 'F',
      key: ['answer_no'],
      dispMetadata: '<survey_descr> - <assessee_name>',
      columns: [
        text('answer_no', 'Number', { fixed: true, hidden: true }),
        text('survey_id', 'Survey', { hidden: true }),
        text('survey_descr', 'Survey'),
        text('assessee', 'Code'),
        text('assessee_name', 'Person'),
        text('answered_on', 'Date', { fixed: true }),
      ],
    },
    {
      title: 'Answers',
      scrFlag: 'T',
      key: ['question_no'],
      dispMetadata: '<question> - <result>',
      columns: [
        text('question_no', 'Question'),
        text('question', 'Question'),
        text('result', 'Answer'),
        // The result as a percentage of the best possible one.
        text('result_pers', 'Part'),
        text('chart', 'Chart', { hidden: true }),
      ],
    },
  ],
  // Changes the rows in place. `Object.entries` takes a copy of the pairs first, so writing to
  // `values` does not disturb the loop.
  recompute({ rows }) {
    // Devices encode the texts of answers: see `encodeAnswer`.
    for (const { values } of rows)
      for (const [name, value] of Object.entries(values)) values[name] = decodeAnswer(value);
    // Runs after the decoding, so it tests the plain text. An empty or missing date becomes today,
    // while a date that is already there stays when the survey is saved again.
    for (const { values } of rowsOf(rows, 1)) values.answered_on ||= dayFromToday(0);
  },
};

/** An object without records: the client has a screen for it, which needs only its title and links. */
const objectWithScreen = (name: string, title: string, links: SuiteObject['links'] = []): SuiteObject => ({
  name,
  title,
  type: 'T',
  application: 'SFA',
  rights: { others: 'V' },
  forms: [{ title, scrFlag: 'F', key: ['survey_id'], columns: [text('survey_id', 'Survey')] }],
  links,
});

/**
 * Numbers the questions from 1 and turns a result out of ten into a percentage by adding a zero
 * place: '8' becomes '80.0%'. There are four question texts, so a fifth result would get an empty
 * question.
 */
const answers = (values: RowValues, results: string[]): RowValues[][] => [
  [values],
  results.map((result, index) => ({
    question_no: String(index + 1),
    question: ['Greets the customer', 'Knows the products', 'Asks for the order', 'Notes what was agreed'][index] ?? '',
    result,
    result_pers: `${Number(result) * 10}.0%`,
  })),
];

/**
 * Builds the records anew at each call, while `survey` itself is one object that all calls share.
 */
export const createArea = (): Area => ({
  objects: [
    [
      survey,
      [
        answers(
          {
            answer_no: 'SV-1001',
            survey_id: 'COACH',
            survey_descr: 'Joint visit',
            assessee: 'MAYA',
            assessee_name: 'Maya',
          },
          ['8', '6', '4', '9'],
        ),
        answers(
          {
            answer_no: 'SV-1002',
            survey_id: 'COACH',
            survey_descr: 'Joint visit',
            assessee: 'OMAR',
            assessee_name: 'Omar',
          },
          ['9', '9', '7', '3'],
        ),
      ],
    ],
    [
      objectWithScreen('emp_survey_summary', 'Assessment Summary', [
        { title: 'To be followed up', targetObj: 'survey_tracking', formNo: '1', lilnkType: '4', linkID: 'TRACK' },
      ]),
    ],
    [objectWithScreen('survey_tracking', 'Survey Tracking')],
  ],
  menu: {
    SFA: {
      Assessments: [
        { objName: 'emp_survey', title: 'Surveys', objType: 'S' },
        { objName: 'emp_survey_summary', title: 'Assessment Summary', objType: 'S', isOfflineEnabled: 'true' },
        { objName: 'survey_tracking', title: 'Survey Tracking', objType: 'S', isOfflineEnabled: 'true' },
      ],
    },
  },
});
