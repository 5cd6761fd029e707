/** A full screen of the app. `enter` shows it (again), `close` takes it away for good. */
export interface AppScreen {
  screenKey: string;
  enter(): void;
  close(): void;
}

type ScreenFactory = (...args: never[]) => AppScreen | Promise<AppScreen>;

const definitions = new Map<string, () => Promise<ScreenFactory>>();
const alive = new Map<string, AppScreen>();

/** Screens that can be entered again, by screen key. */
export const screenRegistry = {
  get: (screenKey: string) => alive.get(screenKey) ?? null,
  put: (screenKey: string, screen: AppScreen) => void alive.set(screenKey, screen),
  remove(screen: AppScreen) {
    if (alive.get(screen.screenKey) === screen) alive.delete(screen.screenKey);
  },
  clear: () => alive.clear(),
};

/** Names a screen; its code loads when it is first opened. */
export function defineScreen(name: string, load: () => Promise<ScreenFactory>): void {
  definitions.set(name, load);
}

/** Loads a screen's code ahead of time; opening it tells what went wrong. */
export function preloadScreen(name: string): void {
  const load = definitions.get(name);
  load?.().catch(() => {});
}

export function isScreenDefined(name: string): boolean {
  return definitions.has(name);
}

/**
 * Opens a screen by name. The factory gives a new screen, or one that is still alive; either way it is entered.
 */
export async function openScreen(name: string, ...args: unknown[]): Promise<AppScreen> {
  const load = definitions.get(name);
  if (!load) throw new Error(`No screen is defined under the name ${name}`);
  const create = await load();
  const screen = await create(...(args as never[]));
  if (screen.screenKey) screenRegistry.put(screen.screenKey, screen);
  screen.enter();
  return screen;
}
