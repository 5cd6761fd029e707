import { whileBusy } from './busy.ts';

/** The object of the suite that a screen is about. */
export interface ShownObject {
  objName: string;
  objType: string;
  /** Id that the requests of an open transaction carry. */
  editorId?: string;
  /** Mode of an open transaction: "A" adds, "E" edits, "V" views. */
  mode?: string;
}

/** A full screen of the app. `enter` shows it (again), `close` takes it away for good. */
export interface AppScreen {
  /** Key by which the open screen can be entered again, "M_Social" for instance; empty if it cannot. */
  screenKey: string;
  readonly object?: ShownObject | null;
  /** Whether the screen holds entries that the user has not saved yet. */
  readonly isUnsaved?: boolean;
  enter(): void;
  close(): void;
}

/** Arguments of each screen, by its name. A feature adds its own in the `screens.ts` beside its `contribution.ts`. */
export interface Screens {}

export type ScreenName = keyof Screens;
type ScreenFactory<Name extends ScreenName> = (...args: Screens[Name]) => AppScreen | Promise<AppScreen>;

const definitions = new Map<ScreenName, () => Promise<ScreenFactory<never>>>();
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
export function defineScreen<Name extends ScreenName>(name: Name, load: () => Promise<ScreenFactory<Name>>): void {
  definitions.set(name, load);
}

/** Loads a screen's code ahead of time. A failure is reported when the screen is opened. */
export function preloadScreen(name: ScreenName): void {
  const load = definitions.get(name);
  load?.().catch(() => {});
}

export function isScreenDefined(name: ScreenName): boolean {
  return definitions.has(name);
}

/** Opens a screen by name and enters it: a new one, or one that its feature has kept open. */
export async function openScreen<Name extends ScreenName>(name: Name, ...args: Screens[Name]): Promise<AppScreen> {
  const load = definitions.get(name) as (() => Promise<ScreenFactory<Name>>) | undefined;
  if (!load) throw new Error(`No screen is defined under the name ${name}`);
  // Over a slow line the code takes a while to come.
  const create = await whileBusy(load);
  const screen = await create(...args);
  if (screen.screenKey) screenRegistry.put(screen.screenKey, screen);
  screen.enter();
  return screen;
}
