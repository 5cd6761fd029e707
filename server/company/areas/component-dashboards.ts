import { dashboards } from '../dashboards.ts';
import type { Area } from '../definitions.ts';

/** Menu entries of the dashboards. The client recognises them by "dashboard_" at the beginning of their names. */
export const createArea = (): Area => ({
  menu: {
    SFA: {
      Dashboards: dashboards.map(({ name, title }) => ({
        objName: `dashboard_${name}`,
        objType: 'A',
        title,
        imageFileName: `${name}.png`,
      })),
    },
  },
});
