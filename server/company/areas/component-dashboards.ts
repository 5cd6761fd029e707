import { dashboards } from '../dashboards.ts';
import type { Area } from '../definitions.ts';

/** Dashboards of the component bundle in the menu: marked by the beginning of their names. */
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
