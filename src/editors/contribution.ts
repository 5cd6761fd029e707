import { defineScreen } from '../base/index.ts';

export function contribute(): void {
  defineScreen('editor', () => import('./core/index.ts').then(({ openEditor }) => openEditor));
}
