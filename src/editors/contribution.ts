import { defineScreen, VeltoGlobal } from '../base/index.ts';
import { claimLaidAside, takeUp } from './transaction/laid-aside.ts';

export function contribute(): void {
  defineScreen('editor', () => import('./screen/index.ts').then(({ openEditor }) => openEditor));
  const { events } = VeltoGlobal.getInstance();
  events.on('signedIn', (signedIn) => signedIn && claimLaidAside());
  events.on('started', () => {
    const left = takeUp();
    if (left.length) void import('./screen/index.ts').then(({ goOnWith }) => left.forEach(goOnWith));
  });
}
