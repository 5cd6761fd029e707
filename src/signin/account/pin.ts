import { equalsIgnoreCase } from '../../base/index.ts';
import { passwordDigest } from '../../contract/index.ts';
import { deviceValue, type DeviceValue } from '../../storage/index.ts';

/** The digest of a user's PIN. An empty value means that he doesn't want one. */
export const storedPin = (userId: string): DeviceValue => deviceValue(`iPin_${userId}`);

export const isPin = (pin: string, digest: string): boolean => equalsIgnoreCase(passwordDigest(pin), digest);

/** Rejects if the device is full, as the user relies on his PIN. */
export const savePin = (userId: string, pin: string): Promise<void> => storedPin(userId).save(passwordDigest(pin));

export const declinePin = (userId: string): Promise<boolean> => storedPin(userId).keep('');
