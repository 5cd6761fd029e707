import { defineScreen } from '../base/index.ts';

export function contribute(): void {
  defineScreen('login', () => import('./index.ts').then(({ openLogin }) => openLogin));
}
