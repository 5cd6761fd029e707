import { equalsIgnoreCase } from '../../base/index.ts';
import { passwordDigest } from '../../contract/index.ts';
import { VeltoStorage } from '../../storage/index.ts';
import { storeForAll } from './connections.ts';

/** Storage key of a user's PIN, of which only the digest is stored. An empty value means that he doesn't want one. */
export const pinKey = (userId: string): string => `iPin_${userId}`;

export const isPin = (pin: string, digest: string): boolean => equalsIgnoreCase(passwordDigest(pin), digest);

/** Rejects if the device is full, as the user relies on his PIN. */
export const savePin = (userId: string, pin: string): Promise<void> =>
  VeltoStorage.setItem(pinKey(userId), passwordDigest(pin));

export const declinePin = (userId: string): Promise<void> => storeForAll(pinKey(userId), '');
