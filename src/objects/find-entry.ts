import { getRandomNumber } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { loadMenuInfo } from './metadata.ts';
import { userMenu } from './user-menu.ts';

/**
 * Finds an object's entry in the user's menus, or makes one of the server's menu information. Rejects without either.
 */
export async function findEntry(objName: string): Promise<MenuEntry> {
  const menuEntry = userMenu.find(objName);
  if (menuEntry) return menuEntry;
  const menuInfo = await loadMenuInfo(objName);
  if (!menuInfo?.objType) throw new Error(`Your menu has no ${objName}.`);
  const { objType, description: title } = menuInfo;
  // Entries that stand in no menu have such an id.
  return MenuEntry.of({ id: `ID001~${getRandomNumber()}`, objName, objType, title });
}
