import { messageOf, writeLog } from '../../base/index.ts';
import { deviceFolders, isPresentation, nativeShell } from '../../bridges/index.ts';
import { viewerServlet } from '../../contract/index.ts';
import { askFile } from '../../net/index.ts';
import { rawStore } from '../../storage/index.ts';

interface Presentation {
  id: string;
  /** Extension of its name. */
  type: string;
}

/** Address of a presentation that the device's players find without a network; null where it is not there. */
export async function findDeviceCopy(id: string): Promise<string | null> {
  const known = rawStore.get(rawStore.get('curConnection') + id);
  return isPresentation(known) && (await nativeShell.files.info(known)) ? known : null;
}

/**
 * Brings a presentation to the device, where it is not there yet, and gives its address. Web storage notes it under the
 * name of the connection and the document.
 */
export async function copyToDevice({ id, type }: Presentation, quiet = false): Promise<string> {
  const known = await findDeviceCopy(id);
  if (known) return known;
  const parameters = { ACTION: 'GET_DOCUMENT', DOC_ID: id, DOC_TYPE: type, NO_EXTRACT: 'true' };
  const file = await askFile({ servlet: viewerServlet, parameters, quiet });
  // Plain letters: the device's players take paths and addresses alike.
  const connection = rawStore.get('curConnection');
  const place = [connection, id].map((part) => part.replace(/\W/g, '')).join('_');
  const path = `${deviceFolders.documents}/${place}.${type.replace(/\W/g, '')}`;
  await nativeShell.files.write(path, file);
  const address = (await nativeShell.files.folder()) + path;
  try {
    rawStore.set(connection + id, address);
  } catch (error) {
    writeLog(`${id} will be downloaded again: ${messageOf(error)}`);
  }
  return address;
}
