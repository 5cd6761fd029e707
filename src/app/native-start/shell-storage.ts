import { VeltoGlobal } from '../../base/index.ts';
import { belongsToWaiting, tellPages } from '../../offline/index.ts';

/** How the shell's own page finds its files and its server again. */
const shellKeys = ['native_current_device_path', 'host_url', 'hostUrl', 'HOST_URL'];

/** Clears web storage for the shell, but for what belongs to work that waits to be sent. */
export async function resetStorage(): Promise<void> {
  for (const key of Object.keys(localStorage))
    if (!shellKeys.includes(key) && !belongsToWaiting(key)) localStorage.removeItem(key);
  if (VeltoGlobal.getInstance().isSignedIn()) await tellPages();
}
