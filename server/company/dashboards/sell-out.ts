/*
 * Describes a dashboard with one full-width tile fed by companySellOut, and a filter built from
 * the sold periods. The name SellOutServlet ties source, data_sources and tile together, so it
 * must be spelled alike in all three.
 */
import { choiceFilter, type DashboardArea } from '../dashboard-parts.ts';
import { companySellOut, soldPeriods } from '../planning.ts';

/**
 * Evaluated once, when the module loads. The list must hold at least one period: periods[0]!.code
 * below throws on an empty one.
 */
const periods = soldPeriods();

export const area: DashboardArea = {
  sources: { SellOutServlet: companySellOut },
  dashboards: [
    {
      result: 'success',
      name: 'sell_out',
      title: 'Sell-out',
      filters: {
        filter: [
          {
            ...choiceFilter('prd_code', 'Period', []),
            default_value: periods[0]!.code,
            values: { item: periods.map(({ code, name }) => ({ data: code, display: name })) },
          },
        ],
      },
      data_sources: [{ type: 'servlet', value: 'SellOutServlet' }],
      views: [
        {
          name: 'Sell-out',
          tiles: [
            {
              id: 'sell_out',
              kind: 'sell-performance',
              title: 'Sell-out by item group',
              data_source: 'SellOutServlet',
              width: 'full',
            },
          ],
        },
      ],
    },
  ],
};
