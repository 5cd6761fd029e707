import type { PanelSeries } from '../../../../contract/index.ts';

/**
 * Series of a ring that shows a percentage. The second one draws nothing. It keeps the ring in its place: the chart
 * library enlarges and moves a part of a ring that stands alone until it fills the element.
 */
export const shareRing = (percentage: number): PanelSeries[] => [
  { data: [percentage], circumference: Math.min(Math.max(percentage, 0), 100) * 3.6 },
  { data: [], circumference: 360, weight: 0 },
];
