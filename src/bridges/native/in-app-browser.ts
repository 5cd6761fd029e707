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

/** A presentation ends by going to the page ClosePresentation.html. Without a toolbar it has the whole screen. */
export function inAppBrow(url: string, toolbar?: string): void {
  const bare = toolbar === 'false';
  if (bare) void hideStatusBar(1);
  const opened = openInAppBrowser(url.includes(' ') ? encodeURI(url) : url, `location=no${bare ? ',toolbar=no' : ''}`);
  const started = (event: { url?: string }) => event.url?.includes('ClosePresentation.html') && opened?.close();
  const ended = () => {
    opened?.removeEventListener?.('loadstart', started);
    opened?.removeEventListener?.('exit', ended);
    if (bare) void hideStatusBar(0);
  };
  opened?.addEventListener?.('loadstart', started);
  opened?.addEventListener?.('exit', ended);
}
