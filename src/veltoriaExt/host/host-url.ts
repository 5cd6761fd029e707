import { messageOf } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';

/** The module's own server is that of the page. */
const hostUrl = '';

/** Gives the server for plugins without a `HOST_URL`. Other scripts read it from the window and the document. */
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
