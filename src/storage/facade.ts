import { globalKeys } from './keys.ts';
import { pageStore } from './web-storage.ts';
import { deviceValue, removeCopies, setOwner, storedNames, userCopy, userValue } from './values.ts';

/** Forms of keys that were global before each value was declared. Goes with their last caller. */
const globalForms = [
  /^([^/]*_)?h:/,
  /(^|\.\/)(BUILD_NO|AuthenticateURL)$/,
  /^(iPin_|APP_GROUP_|OFFLINE-OBJ-)/,
  /_isPasswordStore$/,
  /_\/tarvex\/AuthenticateServlet\?USER=/,
];

const isGlobal = (key: string) => globalKeys.has(key) || globalForms.some((form) => form.test(key));
const valueOf = (key: string) => (isGlobal(key) ? deviceValue(key) : userValue(key));

/** Key/value storage of the signed-in user on the site at hand, by names. The app's own values are declared. */
export const VeltoStorage = {
  /** An absent key reads as the empty text. */
  getItem: (key: string): Promise<string> => valueOf(key).read(),
  findItem: (key: string): Promise<string | null> => valueOf(key).find(),
  /** Rejects with NotSaved when the value was not saved. Web storage has it as soon as this returns. */
  setItem: (key: string, value: string): Promise<void> => valueOf(key).save(value),
  removeItem: (key: string): Promise<void> => valueOf(key).remove(),
  /** The value in web storage under exactly this key. */
  getItemSync: (key: string): string | null => pageStore().getItem(key),
  getKeys: storedNames,

  async keepCopy(key: string, value: string): Promise<void> {
    await (isGlobal(key) ? deviceValue(key) : userCopy(key)).keep(value);
  },
  removeAnswers: removeCopies,
  setOwner,
  globalKeys,
  /** Marks a key as shared by all users of the device, until the page closes. */
  addGlobalKey: (key: string): void => void globalKeys.add(key),
};
