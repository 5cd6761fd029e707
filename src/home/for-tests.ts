import { startSuite, type TestSuite } from '../../server/for-tests.ts';
import { defineScreen, replacePlainAlert, screenRegistry, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';

/** What the user has been told. */
export const alerts: string[] = [];
/** Screens of other features that have opened, with what they were given. */
export const opened: unknown[][] = [];

/** Stands for screens of other features. */
export function defineDoubles(...names: string[]): void {
  for (const name of names)
    defineScreen(name, async () => (...given: unknown[]) => {
      opened.push([name, ...given.filter((part) => part !== undefined)]);
      return new WallToWallPanel(name);
    });
}

/** Signs MAYA in, into an app that has just started. */
export function beginSession(): TestSuite {
  const suite = startSuite();
  localStorage.clear();
  localStorage.setItem('GEO_POS_OPTION', '0');
  suite.signIn('MAYA');
  Object.assign(VeltoConstants, {
    userId: 'MAYA',
    conApplNm: 'SFA',
    applicationGroup: '',
    hostUrl: location.origin,
    explorerEntryId: '',
  });
  const state = VeltoGlobal.getInstance();
  Object.assign(state, { offline: false, connectionMode: 'ONLINE', deviceType: 'Mobile', redirectPath: '' });
  state.setSignedIn(true);
  screenRegistry.clear();
  replacePlainAlert((message) => alerts.push(message));
  alerts.length = opened.length = 0;
  return suite;
}
