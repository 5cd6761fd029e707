import { openScreen, VeltoGlobal, type AppScreen, type Screens } from '../../base/index.ts';
import { Widget } from '../../kit/index.ts';

/** Opens an object for somebody outside: the native shell, or a page around the app. */
export async function openVisit(...[name, entry, start]: Screens['visit']): Promise<AppScreen> {
  const state = VeltoGlobal.getInstance();
  state.returnScreenName = 'Dashboard';
  const screen = await openScreen(name, entry, start);
  // In a native start there is no other home than the first screen.
  state.homeScreen ??= screen;
  if (screen instanceof Widget)
    screen.onDispose(() => {
      if (state.homeScreen === screen) state.homeScreen = null;
    });
  return screen;
}
