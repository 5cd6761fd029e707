import { messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from './shell.ts';

/** A page inside the in-app browser. Its events come from a native shell only. */
export interface InAppWindow {
  addEventListener?(name: string, listener: (event: { url?: string }) => void): void;
  removeEventListener?(name: string, listener: (event: { url?: string }) => void): void;
  close(): void;
}

export function openInAppBrowser(url: string, options: string): InAppWindow | null {
  type Opener = { open(url: string, target: string, options: string): InAppWindow };
  const shell = (window as { cordova?: { InAppBrowser?: Opener } }).cordova?.InAppBrowser;
  return shell ? shell.open(url, '_blank', options) : window.open(url, '_blank', 'noopener');
}

const hideStatusBar = (hidden: number) =>
  nativeShell
    .exec('showhideStatusBarplugin', 'setStatusbarHidden', [hidden])
    .catch((error) => writeLog(messageOf(error)));

/**
 * Opens a presentation in the in-app browser, which closes when the presentation goes to the page
 * ClosePresentation.html. If `toolbar` is "false", the presentation has the whole screen.
 */
export function inAppBrow(url: string, toolbar?: string): void {
  const isFullScreen = toolbar === 'false';
  if (isFullScreen) void hideStatusBar(1);
  const opened = openInAppBrowser(
    url.includes(' ') ? encodeURI(url) : url,
    `location=no${isFullScreen ? ',toolbar=no' : ''}`,
  );
  const closeAtEndPage = (event: { url?: string }) => event.url?.includes('ClosePresentation.html') && opened?.close();
  const onExit = () => {
    opened?.removeEventListener?.('loadstart', closeAtEndPage);
    opened?.removeEventListener?.('exit', onExit);
    if (isFullScreen) void hideStatusBar(0);
  };
  opened?.addEventListener?.('loadstart', closeAtEndPage);
  opened?.addEventListener?.('exit', onExit);
}
