/*
 * Answers what dashboards ask for: their metadata, filtered and summarised rows, and the layouts
 * that users save for reports. Rows are taken from the company on each request, whereas layouts
 * live in memory, in one map per company. Saving, reading and deleting a layout meet through a key
 * of user, object and name joined by commas, so all of them must build it in the same way.
 */
import type { DashboardRow } from '../../src/contract/index.ts';
import type { Company } from '../company/index.ts';
import { dashboards, matchesFilter, sources, summaries } from '../company/dashboards.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

const metadataPath = 'rest/dashboard/metadata/';
const reportPath = 'rest/exploreReport/';
const deletePath = 'rest/deleteExploreReport/';
/**
 * `rest/exploreReport/sales/mine` with `reportPath` as its folder gives `sales` and `mine`.
 */
const partsOf = (path: string, folder: string) => path.slice(folder.length).split('/');

/** A user's saved settings for a report. */
interface Layout {
  userId: string;
  objName: string;
  prefName: string;
  prefValue: unknown;
}
/** Layouts by company, and then by user, object and name. */
const layoutsByCompany = new WeakMap<Company, Map<string, Layout>>();
function layoutsOf(company: Company): Map<string, Layout> {
  // The map is made on first use. As the company is a weak key, its layouts can be freed together
  // with it.
  if (!layoutsByCompany.has(company)) layoutsByCompany.set(company, new Map());
  return layoutsByCompany.get(company)!;
}

export const conversations: Conversation[] = [
  {
    path: metadataPath,
    answer: ({ path }) =>
      json(dashboards.find(({ name }) => name === path.slice(metadataPath.length)) ?? { result: 'unknown' }),
  },
  ...[...Object.keys(sources), ...Object.keys(summaries)].map((path): Conversation => ({
    path,
    answer({ suite: { company }, parameters }) {
      // A summary names the source that it draws on. A path without one is itself a source, and
      // its rows pass unchanged.
      const [source, summarise] = summaries[path] ?? [path, (rows: DashboardRow[]) => rows];
      const filters = [...parameters];
      // A row must match all filters, and without filters each row stays. Filtering comes before
      // the summary, so that its figures cover the matching rows alone.
      const rows = sources[source]!(company).filter((row) =>
        filters.every(([column, filter]) => matchesFilter(row, column, filter)),
      );
      const data = rows.length ? summarise(rows) : [];
      return json({
        result: { status: 'success', message: data.length ? '' : 'Nothing matches these filters.' },
        data,
      });
    },
  })),
  {
    // POST OBJECT/NAME saves a layout, GET OBJECT/layouts lists the user's own, and GET USER/OBJECT/NAME answers one.
    path: reportPath,
    answer({ path, method, body, suite: { company }, session: { user } }) {
      const parts = partsOf(path, reportPath);
      const layouts = layoutsOf(company);
      if (method === 'POST') {
        const [objName = '', prefName = ''] = parts;
        // Saving under the same object and name again replaces the layout, as the key is the same,
        // for instance `OMAR,sales,mine`.
        layouts.set([user.code, ...parts].join(), {
          userId: user.code,
          objName,
          prefName,
          prefValue: JSON.parse(body),
        });
        return json({ result: 'success' });
      }
      if (parts[1] === 'layouts') {
        const own = [...layouts.values()].filter(({ userId, objName }) => userId === user.code && objName === parts[0]);
        return json({ result: 'success', allLayoutPref: { MY_LAYOUT: own } });
      }
      // This path begins with the user, so its parts already form the whole key.
      const report = layouts.get(parts.join())?.prefValue;
      return json(report ? { result: 'success', report } : { result: 'unknown' });
    },
  },
  {
    path: deletePath,
    answer({ path, suite: { company }, session: { user } }) {
      const isDeleted = layoutsOf(company).delete([user.code, ...partsOf(path, deletePath)].join());
      return json({ result: isDeleted ? 'success' : 'unknown' });
    },
  },
];
