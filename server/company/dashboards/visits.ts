/*
 * Joins each visit with its customer's region and its follow-up, and shows the result as figures,
 * charts and a table. VisitsServlet builds the rows, and VisitFiguresServlet condenses those same
 * rows into three figures, so both depend on the upper-case keys and the wording set in the first
 * step. A second view lists customers from the data model outlet instead of these rows.
 */
import {
  choiceFilter,
  figure,
  lookupFilter,
  monthOf,
  recordLink,
  regions,
  text,
  withUpperCaseNames,
  wordOf,
  type DashboardArea,
} from '../dashboard-parts.ts';
import { rowsOf } from '../definitions.ts';
import { findMaster, headOf, recordsOf } from '../records.ts';

/** Number of the visits' form "Follow-up". */
const followUpForm = 5;

/**
 * In the visits table, a column's link repeats the first argument of a recordLink, 'Visit' or
 * 'Customer', so the two must be renamed together.
 */
export const area: DashboardArea = {
  sources: {
    VisitsServlet: (company) =>
      recordsOf(company, 'visit').map((record) => {
        const head = headOf(record);
        // A visit whose customer isn't found still gets a row: the fallback object leaves region
        // at its default, the empty text.
        const { region = '' } = findMaster(company, 'customer', head.cust_code) ?? {};
        // Only the first follow-up row counts. Without one, both values are undefined and the
        // visit is still listed.
        const { satisfied, next_date } = rowsOf(record, followUpForm)[0]?.values ?? {};
        // SATISFIED compares with the text 'true', so 'false' and a missing follow-up both give
        // 'Not satisfied'. PURPOSE and REGION carry words instead of codes, which the charts group
        // by and the filters offer.
        return {
          ...withUpperCaseNames(head),
          MONTH: monthOf(head.event_date),
          PURPOSE: wordOf(company, 'visit', 'purpose', head.purpose),
          REGION: wordOf(company, 'customer', 'region', region),
          SATISFIED: satisfied === 'true' ? 'Satisfied' : 'Not satisfied',
          NEXT_DATE: next_date,
        };
      }),
  },
  summaries: {
    VisitFiguresServlet: [
      'VisitsServlet',
      (rows) => {
        const picture = '/tarvex/images/menuImages/mob/visit.png';
        // Must match the word that VisitsServlet writes; if only one of them changes, this count
        // drops to 0.
        const satisfied = rows.filter(({ SATISFIED }) => SATISFIED === 'Satisfied').length;
        // The set counts each customer code once. Three visits with the codes C1, C1 and C2, of
        // which one is satisfied, give 3, 2 and 1; no rows give three zeros.
        return [
          figure('Visits', rows.length, '#12355b', picture),
          figure('Customers', new Set(rows.map(({ CUST_CODE }) => CUST_CODE)).size, '#1b7f5c'),
          figure('Satisfied', satisfied, '#ffd166'),
        ];
      },
    ],
  },
  dashboards: [
    {
      result: 'success',
      name: 'field_visits',
      title: 'Field Visits',
      sub_title: 'All visits',
      filters: {
        filter: [
          {
            ...choiceFilter('purpose', 'Purpose', ['New products', 'Order', 'Complaint', 'Payment']),
            type: '2',
            multi_opt: '1',
          },
          choiceFilter('region', 'Region', regions),
          lookupFilter('cust_code', 'Customer', 'visit'),
        ],
      },
      data_sources: [
        { type: 'servlet', value: 'VisitsServlet' },
        { type: 'servlet', value: 'VisitFiguresServlet' },
        { type: 'datamodel', value: 'outlet', callbackJSFunction: 'updateCacheDatamodel' },
      ],
      views: [
        {
          name: 'Visits',
          tiles: [
            {
              id: 'figures',
              kind: 'kpi-component',
              title: 'In figures',
              data_source: 'VisitFiguresServlet',
              width: 'full',
            },
            {
              id: 'mood',
              kind: 'chart-component',
              title: 'How it went',
              data_source: 'VisitsServlet',
              column_group: [{ id: 's', columns: { id: 's', value: 'SATISFIED', aggFunction: 'GROUP_BY' } }],
            },
            {
              id: 'purposes',
              kind: 'chart-component',
              title: 'Purposes',
              data_source: 'VisitsServlet',
              chart_type: 'H_BAR',
              column_group: [{ id: 'p', columns: { id: 'p', value: 'PURPOSE', aggFunction: 'GROUP_BY' } }],
            },
            {
              id: 'visits',
              kind: 'qv-table',
              title: 'Visits',
              data_source: 'VisitsServlet',
              width: 'full',
              obj_name: 'visit',
              links: [recordLink('Visit', 'visit', 'visit_no'), recordLink('Customer', 'customer', 'cust_code')],
              table: {
                columns: [
                  text('event_date', 'Date', { width: '7em', link: 'Visit' }),
                  text('cust_name', 'Customer', { link: 'Customer' }),
                  text('purpose', 'Purpose', { width: '8em' }),
                  text('satisfied', 'Outcome', { width: '8em' }),
                  text('next_date', 'Next visit', { width: '7em' }),
                ],
              },
            },
          ],
        },
        {
          name: 'Customers',
          tiles: [
            {
              id: 'all',
              kind: 'qv-table',
              title: 'Customers',
              data_source: 'outlet',
              width: 'full',
              table: {
                columns: [text('cust_name', 'Name'), text('city', 'City'), text('phone', 'Phone')],
                paginator: true,
              },
            },
          ],
        },
      ],
    },
  ],
};
