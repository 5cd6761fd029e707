import { defineScreen, exportToWindow, messageOf, preloadScreen, VeltoGlobal, writeLog } from '../base/index.ts';
import { registerFeedPart } from '../objects/index.ts';
import { registerMenuButton } from '../widgets/index.ts';
import { createMenuButton, loadSlideMenu, watchEdge } from './slide-menu/opener.ts';

/**
 * Opens the menu of a transaction. Pages of the suite that host the app call it with the transaction's reference id,
 * object and series, and the position of the tap. For linked transactions, their states follow: see `openMenuAt`.
 */
function showObjActions(
  refId: string,
  objName: string,
  _series: string,
  x: number,
  y: number,
  ...stateTexts: string[]
): void {
  import('./flow/flow-page.ts').then(
    ({ openMenuAt }) => openMenuAt(refId, objName, Number(x), Number(y), stateTexts),
    (error) => writeLog(messageOf(error)),
  );
}

/** Selects the record of a card. Cards that the server has drawn call it with the record as JSON. */
function getRowFeedData(text: string): void {
  import('./feed/index.ts')
    .then(({ selectCardRecord }) => selectCardRecord(text, VeltoGlobal.getInstance().currentScreen))
    .catch((error) => writeLog(`Exception in getRowFeedData[${messageOf(error)}]`));
}

let isFollowing = false;

/** Follows what this device changes, from the first sign-in on. */
async function followChanges(): Promise<void> {
  if (isFollowing) return;
  isFollowing = true;
  try {
    (await import('./feed/changes.ts')).followChanges();
  } catch (error) {
    isFollowing = false;
    writeLog(messageOf(error));
  }
}

export function contribute(): void {
  defineScreen('sync', () => import('./sync/index.ts').then(({ openSyncScreen }) => openSyncScreen));

  const navigation = () => import('./navigation/index.ts');
  defineScreen('startPanel', () => navigation().then(({ openStartPanel }) => openStartPanel));
  defineScreen('home', () => navigation().then(({ openHome }) => openHome));
  defineScreen('redirect', () => navigation().then(({ openRedirect }) => openRedirect));
  defineScreen('visit', () => navigation().then(({ openVisit }) => openVisit));
  defineScreen('explorer', () => import('./menu/explorer.ts').then(({ openExplorer }) => openExplorer));
  defineScreen('favourites', () => import('./menu/favourites-panel.ts').then(({ openFavourites }) => openFavourites));
  defineScreen('inbox', () => import('./approvals/inbox-panel.ts').then(({ openInbox }) => openInbox));
  defineScreen('transactionFlow', () => import('./flow/flow-page.ts').then(({ openFlow }) => openFlow));
  defineScreen('assistant', () => import('./assistant/index.ts').then(({ openAssistant }) => openAssistant));
  exportToWindow({ showObjActions, getRowFeedData });
  defineScreen('object', () => import('./object/index.ts').then(({ openObject }) => openObject));
  defineScreen('feed', () => import('./feed/index.ts').then(({ openFeed }) => openFeed));
  defineScreen('page', () => import('./object/page.ts').then(({ openPage }) => openPage));

  registerFeedPart(() => import('./feed/row-swipes.ts').then(({ create }) => create));
  registerFeedPart(() => import('./feed/row-links.ts').then(({ create }) => create));
  registerMenuButton(createMenuButton);
  watchEdge();
  // The menu and the favourites are loaded at the start, so that they also open when the network is lost later.
  VeltoGlobal.getInstance().events.on('started', () => {
    preloadScreen('favourites');
    void loadSlideMenu().catch(() => {});
  });

  const state = VeltoGlobal.getInstance();
  state.events.on('sessionChanged', (signedIn) => {
    state.homeScreen = null;
    if (signedIn) return void followChanges();
    // When the server has ended the session, the next sign-in leads back to this screen. After a logout it leads home.
    if (state.sessionOut) state.redirectPath ||= state.currentPath;
    else Object.assign(state, { currentPath: '', redirectPath: '', returnScreenName: '' });
  });
}
