import { busyStack, closeFront, VeltoGlobal } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { findWayOut, pressButton } from './native-start/header-bar.ts';

/** Does what the screen's own Back does. False where there is no way back. */
function goBack(): boolean {
  const { currentScreen } = VeltoGlobal.getInstance();
  if (busyStack.size || closeFront()) return true;
  const wayOut = currentScreen instanceof WallToWallPanel ? findWayOut(currentScreen.headerGrid.getWidget(2)) : null;
  pressButton(wayOut);
  return wayOut !== null;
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
  // Forms of a wizard may have entries of their own.
  window.addEventListener('popstate', () => isSignedIn() && !history.state && goBack() && history.forward());
}
