import { openScreen, VeltoGlobal, type AppScreen, type Screens } from '../../base/index.ts';
import { Widget } from '../../kit/index.ts';

/** Opens an object for the native shell or a page around the app. */
export async function openVisit(...[name, entry, start]: Screens['visit']): Promise<AppScreen> {
  const state = VeltoGlobal.getInstance();
  state.returnScreenName = 'Dashboard';
  const screen = await openScreen(name, entry, start);
  // A native start has no start panel, so its first screen becomes the home.
  state.homeScreen ??= screen;
  if (screen instanceof Widget)
    screen.onDispose(() => {
      if (state.homeScreen === screen) state.homeScreen = null;
    });
  return screen;
}
