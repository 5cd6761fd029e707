import { VeltoConstants, writeLog } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { askInPopup } from '../forms/question-popup.ts';

/** Opens the app's page in the platform's store. */
export function openPlayStore(): void {
  const appId = VeltoConstants.applicationId || 'tarvex.android.Morvane';
  writeLog(`openPlayStore via appId[${appId}]`);
  location.assign(`market://details?id=${encodeURIComponent(appId)}`);
}

/** Shows that the installed app is too old, and offers the update. */
export const createCustomPopup = (message: string): Promise<unknown> =>
  askInPopup({ content: [h('p', {}, message)], cancel: 'Cancel', accept: 'Update Now', onAccept: openPlayStore });

/** Offers an update that is recommended. Returns true when the user goes on without it. */
export const showRecommendedMessagePanel = async (message: string): Promise<boolean> =>
  (await askInPopup({ content: [h('p', {}, message)], cancel: 'Later', accept: 'Ok', onAccept: openPlayStore })) ===
  null;
