import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { VeltoConstants } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoStorage } from '../storage/index.ts';
import { readForAll, storeForAll } from './connections.ts';

/*
 * Without a network a user signs in on the answer to the last sign-in with the same password. The answer's key holds a
 * verifier of the password, which says nothing without this device's own secret.
 */

const secretName = 'offlineSignInKey';

async function deviceSecret(): Promise<Uint8Array> {
  const known = await nativeShell.readSecret(secretName);
  if (known) return hexToBytes(known);
  const secret = crypto.getRandomValues(new Uint8Array(32));
  await nativeShell.writeSecret(secretName, bytesToHex(secret));
  return secret;
}

const verifierOf = async (digest: string) => bytesToHex(hmac(sha256, await deviceSecret(), utf8ToBytes(digest)));

const userPart = (userId: string) => `${userId}_/tarvex/AuthenticateServlet?USER=${userId}`;
const passwordPart = (userId: string, verifier: string) => `${userPart(userId)}&PASSWORD=${verifier}&`;
const credentialKey = (userId: string, verifier: string) =>
  `${passwordPart(userId, verifier)}action=MVLOGIN&isSHA256Appld=true&conApplNm=${VeltoConstants.conApplNm}`;

/** The entry's own key, whoever has signed in since. */
async function remove(key: string): Promise<void> {
  VeltoStorage.addGlobalKey(key);
  await VeltoStorage.removeItem(key);
}

/** Keys of the answers that passwords of the user open, in whatever letter case he has typed his name. */
async function keysOf(userId: string): Promise<string[]> {
  const start = `${userPart(userId)}&PASSWORD=`.toLowerCase();
  return (await VeltoStorage.getKeys()).filter((key) => key.toLowerCase().startsWith(start));
}

/** Keeps the answer of an online sign-in; what earlier passwords of the user opened is gone. */
export async function keepAnswer(userId: string, answer: string): Promise<void> {
  const verifier = await verifierOf(VeltoConstants.currentPassword);
  for (const key of await keysOf(userId)) if (!key.startsWith(passwordPart(userId, verifier))) await remove(key);
  await storeForAll(`${userPart(userId)}&conApplNm=${VeltoConstants.conApplNm}`, '');
  await storeForAll(credentialKey(userId, verifier), answer);
}

/** Null where the session's password has never signed the user in. */
export async function findAnswer(userId: string): Promise<string | null> {
  const start = passwordPart(userId, await verifierOf(VeltoConstants.currentPassword)).toLowerCase();
  const key = (await keysOf(userId)).find((known) => known.toLowerCase().startsWith(start));
  return key === undefined ? null : readForAll(key);
}

/** After a password change the kept answers open with the new password, and with no other. */
export async function moveAnswers(userId: string, digest: string): Promise<void> {
  const verifier = await verifierOf(digest);
  for (const key of await keysOf(userId)) {
    const answer = await readForAll(key);
    await remove(key);
    await storeForAll(key.replace(/&PASSWORD=[0-9a-f]*&/, `&PASSWORD=${verifier}&`), answer ?? '');
  }
}
