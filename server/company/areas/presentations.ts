/*
 * Defines visits at which brands are presented, and the "plays" that record each presentation with
 * its feedback. Both objects fill in dependent values in `recompute`: a visit gets the names for
 * its codes, and a play gets its user and, if it was sent before, the number of its saved record.
 * `createArea` registers visits without records and plays with six, which `plays` makes from the
 * list of feedbacks and the brands. Object names and the title of the last form come from the
 * contract, which the client shares.
 */
import { formatDate } from '../../../src/base/index.ts';
import { detailing, playObject, type RowValues } from '../../../src/contract/index.ts';
import { brands } from '../brands.ts';
import { day, number, rowsOf, text, type Area, type SuiteObject } from '../definitions.ts';
import { findMaster, headOf, recordsOf } from '../records.ts';
import { datePattern, dayFromToday } from '../samples.ts';

/** A visit at which the user presents brands. The client shows their presentations in the last form. */
const detailingVisit: SuiteObject = {
  name: detailing.objName,
  title: 'Detailing Visits',
  type: 'W',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'DT-',
  offline: true,
  summary: 'html',
  forms: [
    {
      title: 'Visit',
      scrFlag: 'F',
      key: ['visit_no'],
      dispMetadata: '<event_date> - <cust_name>',
      columns: [
        text('visit_no', 'Visit', { fixed: true, hidden: true }),
        day('event_date', 'Date', { required: true }),
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
      ],
    },
    {
      title: 'Team',
      scrFlag: 'T',
      key: ['person'],
      dispMetadata: '<person> - <role>',
      columns: [text('person', 'Who came along', { required: true }), text('role', 'Role')],
    },
    {
      title: 'Samples',
      scrFlag: 'T',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <qty>',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('qty', 'Quantity', { required: true }),
      ],
    },
    {
      title: 'Requirements',
      scrFlag: 'T',
      key: ['requirement'],
      dispMetadata: '<requirement>',
      columns: [text('requirement', 'What is needed', { required: true, limit: 250 })],
    },
    { title: detailing.title, scrFlag: 'T', key: ['brand'], columns: [text('brand', 'Brand')] },
  ],
  // Worked out on each call, so a new visit gets the day on which it is begun. The other forms
  // start empty.
  initialValues: (formNo): RowValues => (formNo === 1 ? { event_date: dayFromToday(0) } : {}),
  // Form 1 is the visit and form 3 the samples, by their position in `forms`. An unknown code
  // gives an empty name, so that no name of an earlier choice remains.
  recompute({ company, rows }) {
    for (const { values } of rowsOf(rows, 1))
      values.cust_name = findMaster(company, 'customer', values.cust_code)?.cust_name ?? '';
    for (const { values } of rowsOf(rows, 3))
      values.item_descr = findMaster(company, 'item', values.item_code)?.item_descr ?? '';
  },
};

/** A "play": one presentation of a brand on a visit, with the customer's feedback. */
const play: SuiteObject = {
  name: playObject,
  title: 'Brands Presented',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AV' },
  prefix: 'BP-',
  offline: true,
  forms: [
    {
      title: 'Presentation',
      scrFlag: 'F',
      key: ['play_no'],
      dispMetadata: '<brand_name> - <played_at> - <feedback>',
      columns: [
        text('play_no', 'Number', { fixed: true, hidden: true }),
        text('play_id', 'Play', { hidden: true }),
        text('brand_doc_id', 'Brand', { hidden: true }),
        text('brand_name', 'Brand', { required: true }),
        text('played_at', 'Shown at'),
        text('feedback', 'Feedback', { edit: 'textarea', limit: 500 }),
        text('user_name', 'Shown by', { fixed: true }),
      ],
    },
  ],
  // The clock is read on each call, not once when the object is defined. Otherwise plays would all
  // get the time at which the server started.
  initialValues: (): RowValues => ({ played_at: formatDate(new Date(), `${datePattern} HH:mm:ss`) }),
  // Prevents a second record when a play is sent again. It works by giving the incoming row the
  // `dbId` of the saved one, so the order of the steps matters: first the user's name, then the
  // search, then the merge.
  recompute({ company, user, rows }) {
    for (const row of rowsOf(rows, 1)) {
      const { values } = row;
      // Set before the search below, which compares this name. A name that is already there stays.
      values.user_name ||= user.name;
      // The same play may come twice, with and without the feedback. Both belong to one record.
      if (row.dbId || !values.play_id) continue;
      // The user counts as well as the play: the same `play_id` from two users makes two records.
      // The first records made by `plays` have no `play_id`, so they match no incoming play.
      const isSame = (other: RowValues) => other.play_id === values.play_id && other.user_name === values.user_name;
      const savedPlay = recordsOf(company, playObject).map(headOf).find(isSame);
      // Nothing saved yet: the row stays without a `dbId` and keeps the values it came with.
      if (!savedPlay) continue;
      // From here on the row stands for the saved record, whose number is its key.
      row.dbId = savedPlay.play_no!;
      // Saved values replace the incoming ones, apart from the feedback. New feedback wins if
      // there is any: saved '' and incoming 'Likes it' give 'Likes it', while saved 'Likes it' and
      // incoming '' keep 'Likes it'. So the two messages may arrive in either order.
      Object.assign(values, savedPlay, { feedback: values.feedback || savedPlay.feedback });
    }
  },
};

/**
 * Oldest first, so that the numbers given out in `plays` rise with the dates.
 */
const feedbacks: [daysAgo: number, brand: string, feedback: string][] = [
  [9, 'Old Quay Coffee', 'Serves it at breakfast from next month on.'],
  [7, 'Ellery Flour', 'Asks for bags of 25 kg.'],
  [6, 'Linden Tea', 'Likes it, and waits for the new price list.'],
  [3, 'Harbour Oats', 'Takes two boxes to try.'],
  [2, 'North Field Honey', 'Wants to know more about the glasses that come back.'],
  [1, 'Bright Day Soap', 'Too dear beside what they have.'],
];
const plays = (): RowValues[][][] =>
  feedbacks.map(([daysAgo, brand_name, feedback], index) => {
    // The names in `feedbacks` must be spelled exactly as in `brands`. With an unknown name,
    // `find` gives undefined and taking `brand_doc_id` from it throws, so the area can't be
    // created.
    const { brand_doc_id } = brands.find((brand) => brand.brand_name === brand_name)!;
    // The index is the second digit of the hour: the first play is at 10:20:00, the sixth at
    // 15:20:00. This gives valid hours for ten entries at most.
    const played_at = `${dayFromToday(-daysAgo)} 1${index}:20:00`;
    return [
      [{ play_no: `BP-${1001 + index}`, brand_doc_id, brand_name, played_at, feedback, user_name: 'Maya Lindqvist' }],
    ];
  });

export const createArea = (): Area => ({
  objects: [[detailingVisit], [play, plays()]],
  menu: { SFA: { Detailing: [detailing.objName, playObject] } },
});
