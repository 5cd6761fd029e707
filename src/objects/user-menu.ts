import { equalsIgnoreCase, perSession } from '../base/index.ts';
import type { MenuEntry } from '../contract/index.ts';

const menu = perSession(() => ({ entries: [] as MenuEntry[] }));

/** All entries of the signed-in user's menus. The module that reads the menus fills them. */
export const userMenu = {
  get entries(): MenuEntry[] {
    return menu().entries;
  },
  set entries(entries) {
    menu().entries = entries;
  },
  find: (objName: string, objType?: string): MenuEntry | undefined =>
    userMenu.entries.find(
      (entry) =>
        equalsIgnoreCase(entry.objName, objName) && (objType === undefined || equalsIgnoreCase(entry.objType, objType)),
    ),
};
