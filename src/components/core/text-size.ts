import { perTask } from '../../base/index.ts';

/** Factor by which the user's text is larger than usual: 2 is twice the size. Measures in pixels grow with it. */
export const textScale = perTask(() =>
  Math.max(parseFloat(getComputedStyle(document.documentElement).fontSize) / 16 || 1, 1),
);
