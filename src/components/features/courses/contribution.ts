/*
 * Registers the course library as a tile: its code is loaded on demand, its courses come from the
 * tile's rows, and its refresh event reloads the host.
 */
import { readCourses } from '../../../contract/index.ts';
import { rowsOf } from '../../dashboards/engine/rows.ts';
import { defineTile, type TileTable } from '../../dashboards/engine/tile-kind.ts';

export const tiles: TileTable = {
  'course-library': defineTile({
    load: () => import('./course-library.ts').then(({ CourseLibraryComponent }) => CourseLibraryComponent),
    inputs: (tile, host) => ({
      courseLibData: readCourses(rowsOf(tile.data)),
      backActions: host.backActions,
    }),
    outputs: { onRefreshCourseData: (host) => host.reload() },
  }),
};
