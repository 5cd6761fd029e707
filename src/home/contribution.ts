import { defineScreen, VeltoGlobal } from '../base/index.ts';

export function contribute(): void {
  defineScreen('sync', () => import('./sync/index.ts').then(({ openSyncScreen }) => openSyncScreen));

  const navigation = () => import('./navigation/index.ts');
  defineScreen('options', () => navigation().then(({ openOptions }) => openOptions));
  defineScreen('home', () => navigation().then(({ openHome }) => openHome));
  defineScreen('redirect', () => navigation().then(({ openRedirect }) => openRedirect));
  defineScreen('explorer', () => navigation().then(({ openExplorer }) => openExplorer));
  defineScreen('object', () => import('./object/index.ts').then(({ openObject }) => openObject));
  defineScreen('feed', () => import('./feed/index.ts').then(({ openFeed }) => openFeed));
  defineScreen('page', () => import('./object/page.ts').then(({ openPage }) => openPage));

  const state = VeltoGlobal.getInstance();
  state.events.on('signedIn', (signedIn) => {
    state.homeScreen = null;
    // When the server has ended the session, the next sign-in leads back to where the user was.
    if (!signedIn && state.sessionOut) state.redirectPath ||= state.currentPath;
  });
}
