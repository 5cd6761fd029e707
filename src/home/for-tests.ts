import type { TestSuite } from '../../server/for-tests.ts';
import { startSession } from '../../test/session.ts';
import { defineScreen, replacePlainAlert, VeltoGlobal, type ScreenName } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';

/** Texts of the alerts that the user has seen. */
export const alerts: string[] = [];
/** Opened screens of other features: the name of each, then its arguments. */
export const opened: unknown[][] = [];

/** Defines empty screens in place of other features' screens. */
export function defineDoubles(...names: ScreenName[]): void {
  for (const name of names)
    defineScreen(name, async () => (...screenArguments: unknown[]) => {
      opened.push([name, ...screenArguments.filter((argument) => argument !== undefined)]);
      return new WallToWallPanel(name);
    });
}

/** Signs MAYA in to an app that has just started. */
export function beginSession(): TestSuite {
  const suite = startSession('MAYA');
  VeltoGlobal.getInstance().redirectPath = '';
  replacePlainAlert((message) => alerts.push(message));
  alerts.length = opened.length = 0;
  return suite;
}
