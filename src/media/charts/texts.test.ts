import type { Chart } from 'chart.js';
import { expect, test, vi } from 'vitest';
import { writeValues } from './texts.ts';

// Texts are 80 wide and the chart 200. A bar ending at 100 leaves room, as 100 + 6 + 80 = 186; one
// ending at 150 would need 236, so its text starts at 150 - 6 - 80 = 64.
test.each([
  ['beside its bar', 0, 100, 106],
  ['beside its bar, which is below zero', 100, 40, 106],
  ['in its bar, where the edge of the chart would cut it', 0, 150, 64],
])('the value of a horizontal bar stands %s', (_, base, end, left) => {
  const fillText = vi.fn();
  const context = { save() {}, restore() {}, measureText: () => ({ width: 80 }), fillText };
  const bar = { base, tooltipPosition: () => ({ x: end, y: 10 }) };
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
