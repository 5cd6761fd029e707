import { escapeHtml, parseDate } from '../../src/base/index.ts';
import {
  batchExportServlet,
  compliancePage,
  errorAnswer,
  workSummaries,
  writeDashboardPages,
  writeReportRows,
} from '../../src/contract/index.ts';
import { headOf, recordsOf } from '../company/index.ts';
import { dataSources, pagesOf, reports } from '../company/reports.ts';
import { datePattern } from '../company/samples.ts';
import { dayReport, summariesOf } from '../company/work-days.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (body: string): Reply => ({ type: 'application/json; charset=utf-8', body });
const unknown = (name: string) => errorAnswer({ id: 'REPORT', message: 'This is not known here.', description: name });

export const conversations: Conversation[] = [
  { path: 'StaticDashboardServlet', answer: ({ session }) => writeDashboardPages(pagesOf(session.application)) },
  {
    path: 'ParentMetaDataServlet',
    answer({ get }) {
      const report = reports[get('fileName')];
      return report ? json(JSON.stringify(report)) : unknown(get('fileName'));
    },
  },
  {
    path: 'DashboardDataServlet',
    answer({ suite, session, get }) {
      const read = dataSources[get('dataSourceName')];
      return read ? json(writeReportRows(read(suite.company, get, session.user))) : unknown(get('dataSourceName'));
    },
  },
  ...workSummaries.map((path): Conversation => ({
    path,
    answer: ({ suite, session }) =>
      json(writeReportRows(summariesOf(recordsOf(suite.company, dayReport.name), session.user)[path])),
  })),
  {
    path: batchExportServlet,
    answer: ({ files, get }) =>
      files.length && files.length === get('imgNameList').split(',').length
        ? 'success'
        : unknown('Charts are missing.'),
  },
  {
    // Visits, in two cases: the user has tapped a person (`personName`), or the link in a customer's card (`name`).
    path: compliancePage,
    answer({ suite: { company }, get }) {
      const customer = get('name');
      const planned = recordsOf(company, 'planned_visit').map(headOf);
      const visits = planned.filter(({ cust_name }) => !customer || cust_name === customer);
      const rows = visits.slice(0, 12).map(({ start_at = '', cust_name = '' }) => {
        const day = parseDate(start_at.slice(0, 10), datePattern);
        return [start_at.slice(0, 16), cust_name, day < new Date() ? 'Seen' : 'Planned'];
      });
      const cells = rows.map((row) => `<tr>${row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join('')}</tr>`);
      const body = `<h3>${escapeHtml(get('personName') || customer)}</h3><table>${cells.join('')}</table>`;
      return { type: 'text/html', body: `<!doctype html><body style="font-family: sans-serif">${body}</body>` };
    },
  },
];
