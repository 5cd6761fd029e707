import { mdiMenu } from '@mdi/js';
import { isSomethingInFront, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { h, icon } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { isTablet } from '../../widgets/index.ts';

export const loadSlideMenu = () => import('./slide-menu.ts');

async function open(): Promise<void> {
  try {
    (await loadSlideMenu()).openSlideMenu();
  } catch (error) {
    tellFailure(error);
  }
}

/** The button in a screen's header that opens the slide menu. */
export const createMenuButton = (): HTMLButtonElement =>
  h('button', { type: 'button', class: 'menu-opener', 'aria-label': 'Menu', onclick: open }, icon(mdiMenu));

/** Width of the strip at the left edge where a swipe must begin, in pixels. */
const edgeWidth = 20;
/** Distance after which a swipe opens the menu, in pixels. */
const openingDistance = 15;

/**
 * Whether the menu beside the page is collapsed, on a wide tablet. A swipe from the edge then brings that menu back.
 */
function isMenuPushedOff(): boolean {
  const { clientWidth, clientHeight } = document.documentElement;
  return isTablet() && clientWidth >= clientHeight && VeltoGlobal.getInstance().isMenuCollapsed();
}

/** Opens the menu on a swipe from the left edge. A row that has begun to follow the finger is released. */
export function watchEdge(): void {
  const begin = (start: PointerEvent): void => {
    const mayOpen = VeltoGlobal.getInstance().isSignedIn() && !VeltoConstants.isNativeMode && !isSomethingInFront();
    if (start.pointerType !== 'touch' || start.clientX > edgeWidth || !mayOpen || isMenuPushedOff()) return;
    const tracking = new AbortController();
    const onMove = ({ clientX, clientY }: PointerEvent) => {
      const distance = clientX - start.clientX;
      if (distance < openingDistance || distance < Math.abs(clientY - start.clientY)) return;
      tracking.abort();
      const { pointerId, isPrimary } = start;
      start.target?.dispatchEvent(new PointerEvent('pointercancel', { pointerId, isPrimary, bubbles: true }));
      void open();
    };
    const { signal } = tracking;
    window.addEventListener('pointermove', onMove, { signal });
    for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, () => tracking.abort(), { signal });
  };
  window.addEventListener('pointerdown', begin, { capture: true });
}
