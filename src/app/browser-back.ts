import { busyStack, closeFront, isSomethingInFront, VeltoGlobal } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { findWayOut, pressButton } from './native-start/header-bar.ts';

/** Finds the button by which the user leaves the current screen. */
function findBack(): HTMLElement | null {
  const { currentScreen } = VeltoGlobal.getInstance();
  if (!(currentScreen instanceof WallToWallPanel)) return null;
  const { backButton, headerGrid } = currentScreen;
  // Some pages have a Back of their own at the left of the header (slot 2), after a successful action for instance.
  return findWayOut(headerGrid.getWidget(2)) ?? (backButton.hidden ? null : backButton);
}

/** Goes back as the screen's own button does. An open dialog closes first, and a wait is left. */
function goBack(): void {
  if (busyStack.size) busyStack.leave();
  else if (!closeFront()) pressButton(findBack());
}

/**
 * Lets links within a page, such as `href="#prices"`, scroll to their targets. The address stays as it is, because its
 * change would count as Back.
 */
export function followInnerLinks(): void {
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest?.('a[href^="#"]');
    if (!link) return;
    const isCancelled = event.defaultPrevented;
    event.preventDefault();
    const name = link.getAttribute('href')!.slice(1);
    if (isCancelled || !name) return;
    (document.getElementById(name) ?? document.getElementsByName(name)[0])?.scrollIntoView({ block: 'start' });
  });
}

/**
 * Makes the browser's Back lead to the previous screen. On the first screen it leaves the page. For that the app adds
 * an entry of its own to the browser's history, and returns to it after each Back.
 */
export function followBrowserBack(): void {
  const isSignedIn = () => VeltoGlobal.getInstance().isSignedIn();
  // Browsers skip an entry that is added without a press.
  const addEntry = () => isSignedIn() && !history.state && history.pushState({ app: 'open' }, '');
  document.addEventListener('click', addEntry, true);
  let isReturning = false;
  window.addEventListener('popstate', ({ isTrusted }) => {
    // Signing in and out dispatches a popstate event too, which is no Back.
    if (!isTrusted) return;
    // Goes back once the app's own entry is current again, because a screen may add another entry behind it.
    if (isReturning && history.state) goBack();
    isReturning = isSignedIn() && !history.state && (busyStack.size > 0 || isSomethingInFront() || findBack() !== null);
    if (isReturning) history.forward();
  });
}
