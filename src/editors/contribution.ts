import { defineScreen, plainAlert, VeltoGlobal } from '../base/index.ts';
import { prepareLaidAside, getTitlesLeftElsewhere, resumeLaidAside } from './transaction/laid-aside.ts';

export function contribute(): void {
  defineScreen('editor', () => import('./screen/index.ts').then(({ openEditor }) => openEditor));
  const { events } = VeltoGlobal.getInstance();
  events.on('signedIn', (signedIn) => signedIn && prepareLaidAside());
  events.on('started', () => {
    const unfinished = resumeLaidAside();
    if (unfinished.length)
      void import('./screen/index.ts').then(({ reopenEditor: goOnWith }) => unfinished.forEach(goOnWith));
    const others = getTitlesLeftElsewhere();
    // Without this message the user might take the transaction for lost, and enter it again.
    if (others.length)
      plainAlert(`Not finished yet: ${others.join(', ')}.\nYou can go on in the application and site where you began.`);
  });
}
