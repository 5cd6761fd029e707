import { pageStore } from '../base/index.ts';
import { globalKeys } from './keys.ts';
import { deviceValue, storedNames, userValue } from './values.ts';

const valueOf = (key: string) => (globalKeys.has(key) ? deviceValue(key) : userValue(key));

/**
 * Key/value storage for callers that know only the name of a value. The value stays until it is removed. The app's own
 * values are declared in their folders.
 */
export const VeltoStorage = {
  /** An absent key reads as the empty text. */
  getItem: (key: string): Promise<string> => valueOf(key).read(),
  /** Rejects with NotSaved when the value was not saved. Web storage has it as soon as this returns. */
  setItem: (key: string, value: string): Promise<void> => valueOf(key).save(value),
  removeItem: (key: string): Promise<void> => valueOf(key).remove(),
  /** The value in web storage under exactly this key. */
  getItemSync: (key: string): string | null => pageStore().getItem(key),
  getKeys: storedNames,
  /** Keys that all users of the device share. */
  globalKeys,
};
