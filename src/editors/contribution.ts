import { defineScreen, plainAlert, VeltoGlobal } from '../base/index.ts';
import { prepareLaidAside, getTitlesLeftElsewhere, resumeLaidAside } from './transaction/laid-aside.ts';

/** Opens the transactions again that were unfinished when the app ended. */
async function resumeUnfinished(): Promise<void> {
  const { findUnfinished } = await import('./transaction/unfinished.ts');
  const unfinished = await findUnfinished();
  if (!unfinished.length) return;
  const { resumeEditor } = await import('./screen/index.ts');
  unfinished.forEach(resumeEditor);
}

export function contribute(): void {
  defineScreen('editor', () => import('./screen/index.ts').then(({ openEditor }) => openEditor));
  const { events } = VeltoGlobal.getInstance();
  events.on('sessionChanged', (signedIn) => signedIn && prepareLaidAside());
  events.on('started', () => {
    const unfinished = resumeLaidAside();
    if (unfinished.length)
      void import('./screen/index.ts').then(({ reopenEditor: goOnWith }) => unfinished.forEach(goOnWith));
    void resumeUnfinished();
    const others = getTitlesLeftElsewhere();
    // Without this message the user might take the transaction for lost, and enter it again.
    if (others.length)
      plainAlert(`Not finished yet: ${others.join(', ')}.\nYou can go on in the application and site where you began.`);
  });
}
