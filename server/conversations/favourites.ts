/*
 * Answers requests for a user's favourite menu entries and for the applications that the user may
 * choose. Favourites are stored per company as lists of object names, one for each user and
 * application. Reading them filters the user's present menu, so a name that is no longer in the
 * menu stays stored but is not shown.
 */
import { writeApplicationGroups, writeMenu, type MenuEntry } from '../../src/contract/index.ts';
import type { Conversation, SessionCall } from '../suite.ts';
import { menuOf } from './menu.ts';

const keyOf = ({ session, get }: SessionCall) => `${session.user.code} ${get('APPL_NAME')}`;

/** The user's favourites as the menu writes them, except that `menuType` is the title of an entry's folder. */
function favouritesOf(call: SessionCall): string {
  const { suite, session, get } = call;
  const listed = suite.company.favourites.get(keyOf(call)) ?? [];
  const entries: Partial<MenuEntry>[] = [];
  let folder = '';
  // This relies on `menuOf` giving a folder before its entries. An object that occurs several
  // times in the menu is taken once, with the first folder that has it.
  for (const entry of menuOf(suite.company, session.user, get('APPL_NAME'))) {
    if (entry.menuType === 'FOLDER') folder = entry.title ?? '';
    else if (listed.includes(entry.objName ?? '') && !entries.some(({ objName }) => objName === entry.objName))
      entries.push({ ...entry, menuType: folder });
  }
  // In the order in which they were added.
  return writeMenu(entries.sort((one, other) => listed.indexOf(one.objName!) - listed.indexOf(other.objName!)));
}

export const conversations: Conversation[] = [
  { path: 'MVeltoFavouriteServlet', action: 'FAVOURITE', answer: favouritesOf },
  {
    path: 'MVeltoFavouriteServlet',
    action: 'UPDATE',
    answer(call) {
      const { favourites } = call.suite.company;
      const listed = favourites.get(keyOf(call)) ?? [];
      const name = call.get('OBJ_NAME');
      // A name that is already listed keeps its place in the order.
      if (!listed.includes(name)) favourites.set(keyOf(call), [...listed, name]);
      return favouritesOf(call);
    },
  },
  // The applications that the slide menu offers.
  {
    path: 'WEBQXTRIARequestHandlerServlet',
    action: 'GET_APPL_MST_INFO',
    answer: ({ suite, session }) =>
      writeApplicationGroups(suite.company.applications.filter(({ name }) => session.user.applications.includes(name))),
  },
];
