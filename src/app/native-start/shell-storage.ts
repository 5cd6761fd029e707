import { VeltoGlobal } from '../../base/index.ts';
import { belongsToWaiting, updateWaitingLists } from '../../offline/index.ts';

/** Keys under which the shell's own page stores the place of its files and its server. */
const shellKeys = ['native_current_device_path', 'host_url', 'hostUrl', 'HOST_URL'];

/** Clears web storage for the shell, except the data of waiting transactions. */
export async function resetStorage(): Promise<void> {
  for (const key of Object.keys(localStorage))
    if (!shellKeys.includes(key) && !belongsToWaiting(key)) localStorage.removeItem(key);
  if (VeltoGlobal.getInstance().isSignedIn()) await updateWaitingLists();
}
