import { deviceFolders, isPresentation, nativeShell } from '../../bridges/index.ts';
import { documentRequest, documentServlet } from '../../contract/index.ts';
import { askFile } from '../../net/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { throwIfRefusal } from '../core/index.ts';

interface Presentation {
  id: string;
  /** Extension of its name. */
  type: string;
}

/** Stored address of a presentation on the device. Its key begins with the connection. */
const storedAddress = (id: string) => deviceValue(lastSignIn.connection.text + id);

/** Returns the address of a presentation on the device, for players without a network; null if it is not there. */
export async function findDeviceCopy(id: string): Promise<string | null> {
  const address = storedAddress(id).text;
  return isPresentation(address) && (await nativeShell.files.info(address)) ? address : null;
}

/** Downloads a presentation to the device, unless it is there already, and returns its address. */
export async function copyToDevice({ id, type }: Presentation, quiet = false): Promise<string> {
  const existingAddress = await findDeviceCopy(id);
  if (existingAddress) return existingAddress;
  const parameters = { ...documentRequest(id, type), NO_EXTRACT: 'true' };
  const file = await askFile({ servlet: documentServlet, parameters, quiet });
  await throwIfRefusal(file);
  // The name has only letters and digits, because players use it in paths and in addresses, which encode others.
  const name = [lastSignIn.connection.text, id].map((part) => part.replace(/\W/g, '')).join('_');
  const path = `${deviceFolders.documents}/${name}.${type.replace(/\W/g, '')}`;
  await nativeShell.files.write(path, file);
  const address = (await nativeShell.files.folder()) + path;
  // If the address cannot be stored, the presentation is downloaded again next time.
  await storedAddress(id).keep(address);
  return address;
}
