import { messageOf, writeLog } from '../../../base/index.ts';
import type { GeofenceRecord } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';

/** The native shell of a phone, which watches areas and notices when the user enters or leaves one. */
interface GeofenceShell {
  syncgeofence(action: string, data: unknown, done: () => void, failed: (reason: unknown) => void): void;
}
interface ShellWindow {
  plugins?: { syncgeofence?: GeofenceShell };
}
const shell = () => ('_getHostURL' in window ? (window as ShellWindow).plugins?.syncgeofence : undefined);

const callShell = (action: string, data: unknown): void =>
  shell()?.syncgeofence(
    action,
    data,
    () => {},
    (reason) => writeLog(`The phone has not taken "${action}": ${String(reason)}`),
  );

/** The shell's file plugin replaces the browser's reader by one of its own, which holds the real one. */
function createReader(): FileReader {
  const reader = new FileReader() as FileReader & { _realReader?: FileReader };
  return reader._realReader ?? reader;
}

export async function fetchAsDataUrl(url: string): Promise<string> {
  const blob = await page.askFile({ servlet: url, quiet: true });
  const reader = createReader();
  return new Promise((resolve, reject) => {
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('The picture cannot be read.'));
    reader.readAsDataURL(blob);
  });
}

/** The phone shows an area's picture also without a network, so it gets the picture itself. */
async function withPicture(record: GeofenceRecord): Promise<GeofenceRecord> {
  let imgURL = '';
  try {
    const { imgURL: address } = record.XMLData;
    if (address) imgURL = (await fetchAsDataUrl(address)).replace(/^data:image\/[a-z]+;base64,/, '');
  } catch (error) {
    writeLog(`An area has no picture: ${messageOf(error)}`);
  }
  return { ...record, XMLData: { ...record.XMLData, imgURL } };
}

/** Gives areas to the phone, which watches them. An area whose picture cannot be loaded goes without it. */
export async function keepGeofences(records: GeofenceRecord[] = []): Promise<void> {
  if (shell() && records.length) callShell('addgeofence', await Promise.all(records.map(withPicture)));
}

export const dropGeofence = (pteId: string): void => callShell('deletegeofence', pteId);
