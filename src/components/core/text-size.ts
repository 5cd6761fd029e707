import { perTask } from '../../base/index.ts';

/** How much larger than usual the user reads: 2 is twice the size. What is measured in pixels grows with it. */
export const textScale = perTask(() =>
  Math.max(parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1, 1),
);
