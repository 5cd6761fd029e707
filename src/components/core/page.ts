import { pageStore, VeltoGlobal } from '../../base/index.ts';
import type { PageFunctions } from '../../contract/index.ts';

/** Functions that the page offers. In the app they are all there: they load with the bundle. */
export const page = window as unknown as PageFunctions;

/** Returns the address of a picture. The server names its own pictures by a path, which gets the server's address. */
export const pictureAddress = (path: string): string => (path.startsWith('/') ? page.getQVHostURL() + path : path);

export const userName = (): string => pageStore().getItem('userName') ?? '';

/** Whether this is the page for desktop browsers. The other pages are laid out for phones. */
export const isBrowserPage = (): boolean =>
  location.pathname.includes('VeltoBROWSER') || VeltoGlobal.getInstance().callerInterface === 'BROWSER';

/** The application's date format, as the page tells it. */
export function applDateFormat(): string {
  const { veltonavigator } = window as { veltonavigator?: { applDateFormat: string } };
  return (veltonavigator?.applDateFormat ?? pageStore().getItem('APPL_DATE_FORMAT')) || 'dd/MM/yyyy';
}
