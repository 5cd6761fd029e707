/*
 * Describes stock movements, whose columns are all fixed, and generates them from the given items.
 * Each value follows from the index of the movement, so a restart changes only the dates.
 */
import type { RowValues } from '../../src/contract/index.ts';
import { day, list, number, text, type SuiteObject } from './definitions.ts';
import { dayFromToday, pick } from './samples.ts';

const kinds = { IN: 'Received', OUT: 'Delivered', ADJ: 'Counted' };

/** Stock movements. There are 5,000 of them, so that the feed loads them page by page. */
export const stockMove: SuiteObject = {
  name: 'stock_move',
  title: 'Stock Movements',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'V', OMAR: 'V' },
  forms: [
    {
      title: 'Movement',
      scrFlag: 'F',
      key: ['move_no'],
      dispMetadata: '<move_no> - <item_descr> - <kind> - <qty>',
      columns: [
        text('move_no', 'Movement', { fixed: true }),
        day('move_date', 'Date', { fixed: true }),
        text('item_code', 'Item', { lookup: 'item', fixed: true }),
        text('item_descr', 'Description', { fixed: true }),
        list('kind', 'Kind', kinds, { fixed: true }),
        number('qty', 'Quantity', { fixed: true }),
        text('site', 'Site', { fixed: true }),
      ],
    },
  ],
};

/**
 * `items` must not be empty, since `pick` would then find no item to take apart.
 */
export function stockMoves(items: RowValues[]): RowValues[][][] {
  // 250 days of 20 movements make up the 5,000: index 0 falls 249 days ago, index 4999 today. More
  // movements need more days here, or the later ones get no date. Formatting each day once also
  // saves 4,750 calls.
  const days = Array.from({ length: 250 }, (_, index) => dayFromToday(index - 249));
  return Array.from({ length: 5000 }, (_, index) => {
    const { item_code = '', item_descr = '' } = pick(items, index * 7);
    const move = {
      move_no: `M-${10001 + index}`,
      move_date: days[Math.floor(index / 20)]!,
      item_code,
      item_descr,
      kind: pick(Object.keys(kinds), index * 5),
      qty: String(1 + ((index * 37) % 240)),
      site: pick(['S001', 'S002'], Math.floor(index / 3)),
    };
    return [[move]];
  });
}
