import { deviceFolders, isPresentation, nativeShell } from '../../bridges/index.ts';
import { viewerServlet } from '../../contract/index.ts';
import { askFile } from '../../net/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';

interface Presentation {
  id: string;
  /** Extension of its name. */
  type: string;
}

/** Stored address of a presentation on the device. Its key begins with the connection. */
const storedAddress = (id: string) => deviceValue(lastSignIn.connection.text + id);

/** Address of a presentation that the device's players find without a network; null where it is not there. */
export async function findDeviceCopy(id: string): Promise<string | null> {
  const known = storedAddress(id).text;
  return isPresentation(known) && (await nativeShell.files.info(known)) ? known : null;
}

/**
 * Brings a presentation to the device, where it is not there yet, and gives its address.
 */
export async function copyToDevice({ id, type }: Presentation, quiet = false): Promise<string> {
  const known = await findDeviceCopy(id);
  if (known) return known;
  const parameters = { ACTION: 'GET_DOCUMENT', DOC_ID: id, DOC_TYPE: type, NO_EXTRACT: 'true' };
  const file = await askFile({ servlet: viewerServlet, parameters, quiet });
  // Only letters and digits, which are the same in a path and in an address: the device's players use both.
  const place = [lastSignIn.connection.text, id].map((part) => part.replace(/\W/g, '')).join('_');
  const path = `${deviceFolders.documents}/${place}.${type.replace(/\W/g, '')}`;
  await nativeShell.files.write(path, file);
  const address = (await nativeShell.files.folder()) + path;
  // If the address cannot be stored, the presentation is downloaded again next time.
  await storedAddress(id).keep(address);
  return address;
}
