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

/** A swipe begins at the edge when it begins so close to it. */
const edge = 20;
/** So far it goes before the menu opens. */
const enough = 15;

/** On a wide tablet the menu that the user has pushed off the page comes back from there. */
function isMenuPushedOff(): boolean {
  const { clientWidth, clientHeight } = document.documentElement;
  return isTablet() && clientWidth >= clientHeight && VeltoGlobal.getInstance().isMenuCollapsed();
}

/** A finger that comes in from the left edge opens the menu. What has begun to follow it, as a swiped row, lets go. */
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
