/*
 * Describes a dashboard with a single full-width course library; it defines no source itself and
 * names the one from the contract in both data_sources and the tile.
 */
import { coursesSource } from '../../../src/contract/index.ts';
import type { DashboardArea } from '../dashboard-parts.ts';

export const area: DashboardArea = {
  dashboards: [
    {
      result: 'success',
      name: 'courses',
      title: 'Courses',
      data_sources: [{ type: 'servlet', value: coursesSource }],
      views: [
        {
          name: 'Courses',
          tiles: [
            { id: 'courses', kind: 'course-library', title: 'Courses', data_source: coursesSource, width: 'full' },
          ],
        },
      ],
    },
  ],
};
