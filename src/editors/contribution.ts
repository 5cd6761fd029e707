import { defineScreen, messageOf, plainAlert, VeltoGlobal, writeLog } from '../base/index.ts';
import type { WaitingTransaction } from '../offline/index.ts';
import { prepareLaidAside, getTitlesLeftElsewhere, resumeLaidAside } from './transaction/laid-aside.ts';
import type { EditorStart } from './transaction/types.ts';

/**
 * Opens the user's unfinished transactions again: those that were open when his session ended ("laid aside"), and those
 * that were open when the app ended. They lie below a screen that a notification or the shell has opened meanwhile.
 * Transactions of another application or site are only named.
 */
async function resumeAll(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  const startScreen = state.currentScreen;
  const laidAside = resumeLaidAside();
  const others = getTitlesLeftElsewhere();
  let starts: EditorStart[] = [];
  let surveys: WaitingTransaction[] = [];
  // A page that the server hosts keeps no work on the device.
  if (!state.isHostedMode()) {
    const found = await (await import('./transaction/unfinished.ts')).findUnfinished();
    ({ starts, surveys } = found);
    others.push(...found.titlesElsewhere);
  }
  // Without this message the user might take the transaction for lost, and enter it again.
  if (others.length)
    plainAlert(`Not finished yet: ${others.join(', ')}.\nYou can go on in the application and site where you began.`);
  if (!laidAside.length && !starts.length && !surveys.length) return;
  const [{ reopenEditor, resumeEditor }, { navigateToEditor }] = await Promise.all([
    import('./screen/index.ts'),
    import('../offline/index.ts'),
  ]);
  const shownScreen = state.currentScreen;
  for (const survey of surveys) await navigateToEditor(survey).catch((error) => plainAlert(messageOf(error)));
  for (const transaction of laidAside) void reopenEditor(transaction);
  for (const start of starts) resumeEditor(start);
  if (shownScreen !== startScreen) shownScreen?.enter();
}

export function contribute(): void {
  defineScreen('editor', () => import('./screen/index.ts').then(({ openEditor }) => openEditor));
  const { events } = VeltoGlobal.getInstance();
  events.on('sessionChanged', (signedIn) => signedIn && prepareLaidAside());
  events.on('started', () => {
    resumeAll().catch((error) => writeLog(`Unfinished work stays on the device: ${messageOf(error)}`));
  });
}
