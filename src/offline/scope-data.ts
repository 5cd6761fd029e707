import { checkNull, debugLog, messageOf, plainAlert, VeltoConstants } from '../base/index.ts';
import { askSuite, SuiteFailure } from '../net/index.ts';
import { userCopy } from '../storage/index.ts';
import type { MVeltoOffline } from './transaction.ts';

const isPage = (text: string) => text.trimStart().startsWith('<');

function isJson(text: string): boolean {
  try {
    return Boolean(JSON.parse(text));
  } catch {
    return false;
  }
}

/** Name of the copy of a file that all users share. */
const sharedName = (name: string) => `SCOPE_DATA/${name}`;

/**
 * Options of an object's list fields, as a JSON text: the device's copy, else the server's file, which is then copied.
 * Files that all users share and those of one user have the same names, so their copies have different ones.
 */
export async function readScopeFile(name: string, isShared = false): Promise<string> {
  const copy = userCopy(isShared ? sharedName(name) : name);
  const storedText = checkNull(await copy.read());
  if (storedText) return storedText;
  const path = ['SCOPE_DATA', ...(isShared ? [] : [VeltoConstants.userId]), `${name}.json`].map(encodeURIComponent);
  const text = await askSuite({ servlet: `resource/HeaderDataFiles/${path.join('/')}`, quiet: true });
  if (isJson(text)) await copy.keep(text);
  return text;
}

/**
 * Options of one list field, as a JSON text: the user's own file or, where there is none, the one that all users share.
 */
export async function readOptionFile(name: string): Promise<string> {
  const hasOwnCopy = Boolean(checkNull(await userCopy(name).read()));
  const hasSharedCopy = !hasOwnCopy && Boolean(checkNull(await userCopy(sharedName(name)).read()));
  try {
    const text = await readScopeFile(name, hasSharedCopy);
    if (isJson(text)) return text;
  } catch (error) {
    // Servers tell of a missing file by a status or a page. One that fails may still have the user's own file.
    const hasAnswered = error instanceof SuiteFailure && ['answer', 'errors'].includes(error.reason);
    const isMissing = hasAnswered && (error.answer?.status ?? 500) < 500;
    if (hasSharedCopy || !isMissing) throw error;
  }
  return readScopeFile(name, true);
}

/**
 * Copies the options in a scope file into the transaction's scope. An object with the options of one field gets the key
 * "NAME_FIELD". A plain list, as in the file of a single field, gets the key "NAME_NAME".
 */
export function setScopeData({ scope }: MVeltoOffline, name: string, text: string): void {
  try {
    const data: unknown = JSON.parse(text);
    if (!data || typeof data !== 'object' || Array.isArray(data)) throw new Error('not a JSON object');
    for (const [key, value] of Object.entries(data)) {
      if (value && typeof value === 'object')
        scope.set(`${name}_${Array.isArray(value) ? name : checkNull(key)}`, JSON.stringify(value));
    }
  } catch (error) {
    debugLog(`Exception :: setScopeData [${messageOf(error)}]`);
    throw error;
  }
}

/** Gets the options of a scope object for a form. Rejects when there are none, after it has told the user. */
export async function getScopeData(transaction: MVeltoOffline, name: string): Promise<void> {
  const text = await readScopeFile(name).catch((error) => {
    plainAlert(`RequestException : Reading json file.\n\n${messageOf(error)}`);
    throw error;
  });
  if (isPage(text)) {
    const message = 'Scope data download Fail.\nPlease go online to sync scope data.';
    plainAlert(message);
    throw new Error(message);
  }
  try {
    setScopeData(transaction, name, text);
  } catch {
    // The form opens without these options.
    plainAlert('Scope data download Fail.\nPlease go online to sync scope data again.');
  }
}
