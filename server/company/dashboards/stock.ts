/*
 * Turns stock_move records into flat rows and describes a ledger dashboard that lists them in one
 * table with a summed quantity. The rows are built from the company passed to the source function,
 * while the layout is constant. StockMovesServlet links the two and must read the same in sources,
 * data_sources and the tile.
 */
import {
  choiceFilter,
  lookupFilter,
  number,
  text,
  withUpperCaseNames,
  wordOf,
  type DashboardArea,
} from '../dashboard-parts.ts';
import { headOf, recordsOf } from '../records.ts';

export const area: DashboardArea = {
  sources: {
    StockMovesServlet: (company) =>
      recordsOf(company, 'stock_move').map((record) => {
        const head = headOf(record);
        // QTY and KIND come after the spread so that they replace entries of the same name. A qty
        // of '12' becomes the number 12, an empty text becomes 0, and a missing one NaN. KIND
        // holds the word for the code, because the kind filter offers words such as 'Received'.
        return {
          ...withUpperCaseNames(head),
          QTY: Number(head.qty),
          KIND: wordOf(company, 'stock_move', 'kind', head.kind),
        };
      }),
  },
  dashboards: [
    {
      result: 'success',
      name: 'stock_ledger',
      title: 'Stock Ledger',
      filters: {
        filter: [
          choiceFilter('kind', 'Kind', ['Received', 'Delivered', 'Counted'], { show_ontitle: '1' }),
          lookupFilter('item_code', 'Item', 'stock_move'),
          { col_name: 'move_date', col_descr: 'Date', type: '4' },
          { col_name: 'site', col_descr: 'Site', type: '8' },
        ],
      },
      data_sources: [{ type: 'servlet', value: 'StockMovesServlet' }],
      views: [
        {
          name: 'Movements',
          tiles: [
            {
              id: 'moves',
              kind: 'qv-table',
              title: 'Movements',
              data_source: 'StockMovesServlet',
              width: 'full',
              table: {
                columns: [
                  text('move_no', 'Movement', { width: '8em' }),
                  text('move_date', 'Date', { width: '7em' }),
                  text('item_descr', 'Item'),
                  text('kind', 'Kind', { width: '7em' }),
                  number('qty', 'Quantity'),
                  text('site', 'Site', { width: '5em' }),
                ],
                sum: ['qty'],
                freeze: 1,
              },
            },
          ],
        },
      ],
    },
  ],
};
