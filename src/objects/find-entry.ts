import { getRandomNumber } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { loadMenuInfo } from './metadata.ts';
import { userMenu } from './user-menu.ts';

/** Entry of an object of which only the name is known: from the user's menus, else by what the server says of it. */
export async function findEntry(objName: string): Promise<MenuEntry> {
  const known = userMenu.find(objName);
  if (known) return known;
  const told = await loadMenuInfo(objName);
  if (!told?.objType) throw new Error(`Your menu has no ${objName}.`);
  const { objType, description: title } = told;
  return MenuEntry.of({ id: `ID001~${getRandomNumber()}`, objName, objType, title });
}
