import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { deviceValue, storedNames } from '../../storage/index.ts';

/*
 * Without a network, a user signs in with the server's answer to his last sign-in. It is stored under a key that is
 * made from his password and a secret of this device, so only the same password on the same device finds it.
 */

const secretName = 'offlineSignInKey';

async function deviceSecret(): Promise<Uint8Array> {
  const storedSecret = await nativeShell.readSecret(secretName);
  if (storedSecret) return hexToBytes(storedSecret);
  const secret = crypto.getRandomValues(new Uint8Array(32));
  await nativeShell.writeSecret(secretName, bytesToHex(secret));
  return secret;
}

const verifierOf = async (digest: string) => bytesToHex(hmac(sha256, await deviceSecret(), utf8ToBytes(digest)));

const userPart = (userId: string) => `${userId}_/tarvex/AuthenticateServlet?USER=${userId}`;
const passwordPart = (userId: string, verifier: string) => `${userPart(userId)}&PASSWORD=${verifier}&`;
const credentialName = (userId: string, verifier: string) =>
  `${passwordPart(userId, verifier)}action=MVLOGIN&isSHA256Appld=true&conApplNm=${VeltoConstants.conApplNm}`;

/** Names of the user's stored answers. The letter case of his name doesn't matter. */
async function answerNames(userId: string): Promise<string[]> {
  const start = `${userPart(userId)}&PASSWORD=`.toLowerCase();
  return (await storedNames()).filter((name) => name.toLowerCase().startsWith(start));
}

/** Stores the answer of an online sign-in, and removes those of earlier passwords. */
async function storeAnswer(userId: string, answer: string): Promise<void> {
  const verifier = await verifierOf(VeltoConstants.currentPassword);
  for (const key of await answerNames(userId))
    if (!key.startsWith(passwordPart(userId, verifier))) await deviceValue(key).remove();
  // The app does not read this empty value. Its key is given from outside, as are those of the answers.
  await deviceValue(`${userPart(userId)}&conApplNm=${VeltoConstants.conApplNm}`).keep('');
  await deviceValue(credentialName(userId, verifier)).keep(answer);
}

/** Stores the answer of an online sign-in. If the device has no room for it, the next sign-in needs a network too. */
export const keepAnswer = (userId: string, answer: string): Promise<void> =>
  storeAnswer(userId, answer).catch((error) => writeLog(`No sign-in without a network: ${messageOf(error)}`));

/** Removes the answer to a sign-in with the current password, which the server refuses by now. */
export async function forgetAnswer(userId: string): Promise<void> {
  const start = passwordPart(userId, await verifierOf(VeltoConstants.currentPassword)).toLowerCase();
  for (const key of await answerNames(userId)) if (key.toLowerCase().startsWith(start)) await deviceValue(key).remove();
}

/** Whether the user has signed in on this device before. */
export const hasAnswers = async (userId: string): Promise<boolean> => (await answerNames(userId)).length > 0;

/** Finds the answer to a sign-in with the current password. Null if there was none on this device. */
export async function findAnswer(userId: string): Promise<string | null> {
  const start = passwordPart(userId, await verifierOf(VeltoConstants.currentPassword)).toLowerCase();
  const key = (await answerNames(userId)).find((name) => name.toLowerCase().startsWith(start));
  return key === undefined ? null : deviceValue(key).find();
}

/** After a password change: moves the stored answers to keys made from the new password. */
export async function moveAnswers(userId: string, digest: string): Promise<void> {
  const verifier = await verifierOf(digest);
  for (const key of await answerNames(userId)) {
    const answer = await deviceValue(key).read();
    await deviceValue(key).remove();
    await deviceValue(key.replace(/&PASSWORD=[0-9a-f]*&/, `&PASSWORD=${verifier}&`)).keep(answer);
  }
}
