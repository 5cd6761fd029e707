import { busyStack, closeFront, isSomethingInFront, VeltoGlobal } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { findWayOut, pressButton } from './native-start/header-bar.ts';

function findBack(): HTMLElement | null {
  const { currentScreen } = VeltoGlobal.getInstance();
  if (!(currentScreen instanceof WallToWallPanel)) return null;
  const { backButton, headerGrid } = currentScreen;
  // A page that tells of success has its Back elsewhere.
  return findWayOut(headerGrid.getWidget(2)) ?? (backButton.hidden ? null : backButton);
}

/** Does what the screen's own Back does. */
function goBack(): void {
  if (busyStack.size) busyStack.leave();
  else if (!closeFront()) pressButton(findBack());
}

/**
 * The browser's Back leads through the screens; only where none lies behind, the next one leaves the page. For that the
 * app stands on an entry of its own in the browser's history, and returns to it each time.
 */
export function followBrowserBack(): void {
  const isSignedIn = () => VeltoGlobal.getInstance().isSignedIn();
  // Browsers skip an entry that comes without a press.
  const addEntry = () => isSignedIn() && !history.state && history.pushState({ app: 'open' }, '');
  document.addEventListener('click', addEntry, true);
  let isReturning = false;
  window.addEventListener('popstate', ({ isTrusted }) => {
    // Signing in and out is told in the same way.
    if (!isTrusted) return;
    // Only when the app stands on its own entry again: a wizard's form that Back leads to adds another one behind it.
    if (isReturning && history.state) goBack();
    isReturning = isSignedIn() && !history.state && (busyStack.size > 0 || isSomethingInFront() || findBack() !== null);
    if (isReturning) history.forward();
  });
}
