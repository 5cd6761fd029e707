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

/** Opens the slide menu, from the header of a screen. */
export const createMenuButton = (): HTMLButtonElement =>
  h('button', { type: 'button', class: 'menu-opener', 'aria-label': 'Menu', onclick: open }, icon(mdiMenu));

/** Largest distance from the edge at which a swipe counts as coming from there, in pixels. */
const edge = 20;
/** Distance that a finger moves before the menu opens, in pixels. */
const enough = 15;

/** True when a wide tablet's menu is pushed off the page. A swipe from the edge then brings that menu back. */
function isMenuPushedOff(): boolean {
  const { clientWidth, clientHeight } = document.documentElement;
  return isTablet() && clientWidth >= clientHeight && VeltoGlobal.getInstance().isMenuCollapsed();
}

/** Opens the menu when a finger comes in from the left edge. A row that has begun to follow the finger is released. */
export function watchEdge(): void {
  const begin = (start: PointerEvent): void => {
    const isWanted = VeltoGlobal.getInstance().isSignedIn() && !VeltoConstants.isNativeMode && !isSomethingInFront();
    if (start.pointerType !== 'touch' || start.clientX > edge || !isWanted || isMenuPushedOff()) return;
    const following = new AbortController();
    const follow = ({ clientX, clientY }: PointerEvent) => {
      const right = clientX - start.clientX;
      if (right < enough || right < Math.abs(clientY - start.clientY)) return;
      following.abort();
      const { pointerId, isPrimary } = start;
      start.target?.dispatchEvent(new PointerEvent('pointercancel', { pointerId, isPrimary, bubbles: true }));
      void open();
    };
    const { signal } = following;
    window.addEventListener('pointermove', follow, { signal });
    for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, () => following.abort(), { signal });
  };
  window.addEventListener('pointerdown', begin, { capture: true });
}
