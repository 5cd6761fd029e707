/** Key/value storage of the signed-in user; an absent key reads as the empty text. */
export const VeltoStorage = {
  getItem: async (key: string): Promise<string> => localStorage.getItem(key) ?? '',
  findItem: async (key: string): Promise<string | null> => localStorage.getItem(key),
  setItem: async (key: string, value: string): Promise<void> => localStorage.setItem(key, value),
  removeItem: async (key: string): Promise<void> => localStorage.removeItem(key),
  getItemSync: (key: string): string | null => localStorage.getItem(key),
  getKeys: async (): Promise<string[]> => Object.keys(localStorage),
  /** Keys that all users of the device share. */
  addGlobalKey: (_key: string): void => {},
};

/** Web storage as it is, without a user in the key. */
export const rawStore = {
  get: (key: string): string => localStorage.getItem(key) ?? '',
  set: (key: string, value: string): void => localStorage.setItem(key, value),
  remove: (key: string): void => localStorage.removeItem(key),
  /** Reads the list afresh, changes it and writes it, in one step. */
  updateList(key: string, change: (list: string[]) => string[]): void {
    const list = rawStore.get(key).split(/\s*,\s*/).filter(Boolean); // prettier-ignore
    rawStore.set(key, change(list).join(', '));
  },
};
