import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { defineScreen, replacePlainAlert, VeltoGlobal, type ScreenName } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';

/** Texts of the alerts that the user has seen. */
export const alerts: string[] = [];
/** Screens of other features that have opened, with what they were given. */
export const opened: unknown[][] = [];

/** Stands for screens of other features. */
export function defineDoubles(...names: ScreenName[]): void {
  for (const name of names)
    defineScreen(name, async () => (...given: unknown[]) => {
      opened.push([name, ...given.filter((part) => part !== undefined)]);
      return new WallToWallPanel(name);
    });
}

/** Signs MAYA in, into an app that has just started. */
export function beginSession(): TestSuite {
  const suite = startSession('MAYA');
  VeltoGlobal.getInstance().redirectPath = '';
  replacePlainAlert((message) => alerts.push(message));
  alerts.length = opened.length = 0;
  return suite;
}
