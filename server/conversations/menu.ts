/*
 * Builds a user's menu for an application and serves the details and pictures that go with its
 * entries. `menuOf` joins the folders below with those of the company and drops objects that the
 * user has no rights to; the explorer request writes its result out. Pictures are drawn from
 * initials, unless a record has a stored one that the user may see. The picture paths are public,
 * so a session may be missing there.
 */
import { mdiAccount, mdiCheckBold, mdiFlash, mdiPencil, mdiPlus, mdiTrashCanOutline } from '@mdi/js';
import { xmlElement } from '../../src/base/index.ts';
import { errorAnswer, recordPicture, writeMenu, writeMenuInfo, type MenuEntry } from '../../src/contract/index.ts';
import { listDocuments, type StoredDocument } from '../company/documents.ts';
import { findObject, headOf, recordsOf, rightsOf, type Company, type User } from '../company/index.ts';
import type { Call, Conversation, Reply, Suite } from '../suite.ts';
import { sendFile } from './documents.ts';
import { initials } from './welcome.ts';

/** Menu entries by application and folder: names of objects, or whole entries. Areas add further ones. */
const folders: Record<string, Record<string, (string | Partial<MenuEntry>)[]>> = {
  SFA: {
    Sales: ['sales_order', 'customer', 'visit', { objName: 'sales_order', title: 'New Sales Order', openKind: 'A' }],
    Goods: [
      'item',
      'stock_move',
      'price_revision',
      {
        objName: 'stock_move',
        title: 'Stock-taking',
        freezOption: 'true',
        freezMessage: 'Stock-taking begins at the end of the quarter.',
      },
    ],
  },
  ESS: {
    'My work': ['leave_request', { objName: 'leave_request', title: 'Ask for Leave', openKind: 'A', adhocFlag: 'Y' }],
  },
};

export function menuOf(company: Company, user: User, application: string): Partial<MenuEntry>[] {
  // An application that the user does not have gives an empty menu, not an error.
  if (!user.applications.includes(application)) return [];
  const all: (typeof folders)[string] = {};
  // Folders with the same title are joined, with the company's entries after the ones above. Each
  // step builds a new array, so the shared samples are not changed.
  for (const menu of [folders, ...company.menu])
    for (const [title, samples] of Object.entries(menu[application] ?? {}))
      all[title] = [...(all[title] ?? []), ...samples];
  return Object.entries(all).flatMap(([title, samples], folder) => {
    // Folders and entries count from 1, and place 0 is the folder itself: the first folder of SFA
    // is "SFA.1.0.0.0.0" and its second entry "SFA.1.2.0.0.0". Places are counted before entries
    // are dropped, so an id does not depend on the user's rights.
    const idOf = (place: number) => `${application}.${folder + 1}.${place}.0.0.0`;
    const entries = samples.flatMap((sample, index): Partial<MenuEntry>[] => {
      const entry = typeof sample === 'string' ? { objName: sample } : sample;
      const id = idOf(index + 1);
      // Entries for pages, reports and dashboards have no object. They have their own title and type.
      if (entry.objType && entry.title) return [{ ...entry, id }];
      const object = findObject(company, entry.objName!);
      if (!object || !rightsOf(object, user)) return [];
      // The object gives the defaults and the entry replaces them, as "New Sales Order" does with
      // the title. The id comes last so that no entry can set its own.
      return [{ title: object.title, objType: object.type, imageFileName: `${object.name}.png`, ...entry, id }];
    });
    // A folder without any entry left is dropped as well, while the folders after it keep their
    // numbers.
    return entries.length ? [{ id: idOf(0), title, menuType: 'FOLDER', imageFileName: 'folder.png' }, ...entries] : [];
  });
}

/** Picture with the initials of an object's title: "sales_order.png" shows "SO". Others show those of the file name. */
const picture = ({ company }: Suite, fileName: string) => {
  const name = fileName.replace(/\.\w+$/, '');
  // Everything but letters and digits separates words, so a file name works like a title:
  // "stock_move" gives "SM".
  const words = (findObject(company, name)?.title ?? name).split(/[^a-z\d]+/i).filter(Boolean);
  return initials(words.map((word) => word.charAt(0).toUpperCase()).join(''), false);
};

/** The picture of a record, if it has one. `fldValue` is the record's key, or its value in `thumbImageCol`. */
function findRecordPicture({ suite: { company }, session, get }: Call): StoredDocument | undefined {
  const object = findObject(company, get('object') || get('objName'));
  const value = get('fldValue');
  // Without a session, a value or rights to the object there is no record picture, and the caller
  // draws initials instead.
  if (!object || !value || !session || !rightsOf(object, session.user)) return undefined;
  const column = object.forms[0]?.thumbImageCol ?? '';
  // The first record that matches by either key or column wins. The empty array leaves `head`
  // undefined if there is none.
  const [head] =
    recordsOf(company, object.name).find(
      (record) => record[0]?.dbId === value || (column && headOf(record)[column] === value),
    ) ?? [];
  const documents = head ? listDocuments(company, object.name, head.dbId) : [];
  // Of several pictures, the last one listed that is not deleted counts.
  return documents.findLast(({ entry }) => entry.docType === recordPicture && !entry.isDeleted);
}

/** Icons of the buttons below a summary, by the buttons' titles. Their files have names like "summary_Edit.svg". */
const buttonFaces: Record<string, string> = {
  New: mdiPlus,
  Edit: mdiPencil,
  Confirm: mdiCheckBold,
  Delete: mdiTrashCanOutline,
  Customer: mdiAccount,
};
function buttonPicture({ path }: { path: string }): Reply {
  // The title is the word after the first underscore, so "summary_Edit.svg" gives the pencil.
  // Unknown titles get the flash icon.
  const face = xmlElement('path', { fill: '#1a63d6', d: buttonFaces[/_(\w+)/.exec(path)?.[1] ?? ''] ?? mdiFlash });
  const body = xmlElement('svg', { xmlns: 'http://www.w3.org/2000/svg', viewBox: '0 0 24 24' }, { xml: face });
  return { type: 'image/svg+xml', body };
}

export const conversations: Conversation[] = [
  {
    path: 'RIAWizardHandlerServlet',
    action: 'EXPLORER',
    answer: ({ suite, session, get }) => writeMenu(menuOf(suite.company, session.user, get('APPL_NAME'))),
  },
  {
    path: 'WEBQXTRIARequestHandlerServlet',
    action: 'OBJ_QXT2MENU_DETAILS',
    answer({ suite, session, get }) {
      const object = findObject(suite.company, get('OBJ_NAME'));
      // An unknown object and one without rights get the same answer, so it does not tell whether
      // the object exists.
      if (!object || !rightsOf(object, session.user))
        return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description: get('OBJ_NAME') });
      const { name, title, type } = object;
      const iconPath = `images/menuImages/mob/${name}.png`;
      return writeMenuInfo({
        menuPath: object.application,
        iconPath,
        description: title,
        objName: name,
        objType: type,
      });
    },
  },
  {
    path: 'images/menuImages/mob/',
    isPublic: true,
    answer: ({ suite, path }) => picture(suite, path.slice(path.lastIndexOf('/') + 1)),
  },
  { path: 'webqxt/images/Summary/', isPublic: true, answer: buttonPicture },
  {
    path: 'CustomMenuImageServlet',
    isPublic: true,
    answer(call) {
      const own = findRecordPicture(call);
      return own ? sendFile(own) : picture(call.suite, call.get('fldValue'));
    },
  },
];
