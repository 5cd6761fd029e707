import { equalsIgnoreCase } from '../base/index.ts';
import type { MenuEntry } from '../contract/index.ts';

/** Every entry of the signed-in user's menus, filled by who reads them. */
export const userMenu = {
  entries: [] as MenuEntry[],
  find: (objName: string, objType?: string): MenuEntry | undefined =>
    userMenu.entries.find(
      (entry) =>
        equalsIgnoreCase(entry.objName, objName) && (objType === undefined || equalsIgnoreCase(entry.objType, objType)),
    ),
};
