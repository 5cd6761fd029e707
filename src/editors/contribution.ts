import { defineScreen, VeltoGlobal } from '../base/index.ts';
import { takeUp } from './core/laid-aside.ts';

export function contribute(): void {
  defineScreen('editor', () => import('./core/index.ts').then(({ openEditor }) => openEditor));
  VeltoGlobal.getInstance().events.on('started', () => {
    const left = takeUp();
    if (left.length) void import('./core/index.ts').then(({ goOnWith }) => left.forEach(goOnWith));
  });
}
