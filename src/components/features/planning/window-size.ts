import { computed, DestroyRef, inject, signal } from '@angular/core';
import { isBrowserPage } from '../../core/page.ts';

/**
 * Room for the grid of a form that fills the screen. It follows the window and the way the phone is held;
 * upright, a phone has its buttons further up, where a thumb reaches them.
 */
export function followWindow() {
  const read = () => ({ height: innerHeight, isLandscape: matchMedia('(orientation: landscape)').matches });
  const window = signal(read());
  const follow = () => window.set(read());
  addEventListener('resize', follow);
  inject(DestroyRef).onDestroy(() => removeEventListener('resize', follow));
  const isBrowser = isBrowserPage();
  return {
    tableHeight: computed(() => {
      // The height of all that stands above and below the grid.
      const surroundings = isBrowser ? 198 : window().isLandscape ? 146 : 176;
      const height = window().height - surroundings;
      // Some phones have a higher bar at the top of their screens.
      return `calc(${height}px + 45px - var(--header-height, 45px))`;
    }),
    buttonPadding: computed(() => (isBrowser || window().isLandscape ? 8 : 38)),
  };
}
