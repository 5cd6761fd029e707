import type { PluginTable } from './core/plugin-host.ts';

/** Components that the page can open, by their names. Each loads when it is first opened. */
export const plugins: PluginTable = {
  dashboard: () => import('./dashboards/page/dashboard.ts').then(({ DashboardComponent }) => DashboardComponent),
  'dashboard-filter': () =>
    import('./dashboards/filters/dashboard-filter.ts').then(({ DashboardFilterComponent }) => DashboardFilterComponent),
};
