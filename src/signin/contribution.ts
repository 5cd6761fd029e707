import { defineScreen } from '../base/index.ts';

export function contribute(): void {
  defineScreen('login', () => import('./index.ts').then(({ openLogin }) => openLogin));
  defineScreen('connections', () => import('./applications-panel.ts').then(({ openConnections }) => openConnections));
  defineScreen('changeApplication', () =>
    import('./application.ts').then(({ changeApplication }) => changeApplication),
  );
}
