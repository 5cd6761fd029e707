import { messageOf } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';

/** The default server is that of the page. */
const hostUrl = '';

/**
 * Returns the server for plugins without a `HOST_URL`. Other scripts of the page need it too: they find it as `hostURL`
 * on the window and the document, and the page's function `getGlobalHostUrl` gets it (despite its name).
 */
export function getHostUrl(): string {
  try {
    Object.assign(window, { hostURL: hostUrl });
    Object.assign(document, { hostURL: hostUrl });
    const { getGlobalHostUrl } = window as { getGlobalHostUrl?: unknown };
    if (typeof getGlobalHostUrl === 'function') getGlobalHostUrl(hostUrl);
  } catch (error) {
    void VeltoAlertBox.getInstance().showAlert(`Exception in getHostUrl: ${messageOf(error)}`);
  }
  return hostUrl;
}
