import type { Chart } from 'chart.js';
import { expect, test, vi } from 'vitest';
import { writeValues } from './texts.ts';

test.each([
  ['beside its bar', 100, 106],
  ['in its bar, where the edge of the chart would cut it', 150, 64],
])('the value of a horizontal bar stands %s', (_, end, left) => {
  const fillText = vi.fn();
  const context = { save() {}, restore() {}, measureText: () => ({ width: 80 }), fillText };
  const bar = { tooltipPosition: () => ({ x: end, y: 10 }) };
  writeValues(
    {
      ctx: context,
      width: 200,
      config: { type: 'bar' },
      options: { indexAxis: 'y' },
      getSortedVisibleDatasetMetas: () => [{ index: 0, data: [bar] }],
    } as unknown as Chart,
    () => '3,330',
  );
  // Texts are written by their middle.
  expect(fillText).toHaveBeenCalledExactlyOnceWith('3,330', left + 40, 10);
});
