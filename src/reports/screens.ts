import type { MenuEntry } from '../contract/index.ts';
import type { ObjectStart } from '../objects/index.ts';

declare module '../base/screens.ts' {
  interface Screens {
    /** The app's own dashboard, one for the session; pages count from 1. */
    dashboard: [title: string, page?: number];
    /** One report of the kind that stands in the app's own dashboard, from a menu. */
    dashboardReport: [entry: MenuEntry, start?: ObjectStart];
    /** Asks for a report's parameters, and shows its PDF. */
    report: [entry: MenuEntry, start?: ObjectStart];
    /** A component of the bundle, or one of its dashboards, from a menu. */
    component: [entry: MenuEntry, start?: ObjectStart];
    /**
     * A dashboard of the component bundle. `pages` are the titles of the static dashboard that it is a page of, `row`
     * is the record that it is opened for.
     */
    componentDashboard: [dashboard: { name: string; title: string; pages?: string[]; row?: Record<string, unknown> }];
  }
}
