import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import { attributeRecord } from './records.ts';
import type { ApplicationEntry } from './signin.ts';

/**
 * The explorer's menu: `RIAWizardHandlerServlet?ACTION=EXPLORER&APPL_NAME=SFA&IS_MOBILE=true`. Settled: one flat list
 * in the order in which entries show, holding what the user may open in that application.
 *
 *   <Root><MenuEntry id="SFA.1.0.0.0.0" title="Sales" menuType="FOLDER"/>
 *     <MenuEntry id="SFA.1.1.0.0.0" title="Sales Orders" objName="sales_order" objType="T" imageFileName="order.png"/>
 *   </Root>
 */
const blankEntry = {
  /** Root and five levels, "SFA.1.2.0.0.0", for entries of the explorer; "ID001~" and a number for others. */
  id: '',
  objName: '',
  /** Letter that chooses the screen, in any letter case: `screensByType` in `objects/entries.ts` lists them. */
  objType: '',
  title: '',
  /** Set when the entry opens, by the list of the user's objects for offline work. */
  isOfflineEnabled: 'false',
  /** Mode that a wizard opens in: "A" adds, "E" edits, "V" only shows. */
  editMode: 'A',
  /** A further value for the wizard that it opens. */
  linkValue: '',
  /** Address of the entry's picture. The menu finds it where the server sends only the file's name. */
  clientImgPath: '',
  imageFileName: '',
  /** "FOLDER" for a folder. */
  menuType: '',
  /** "A": opens the object for adding, where the user's rights allow it. */
  openKind: '',
  /** "Y": access was granted for a while. */
  adhocFlag: '',
  /** "true": the entry does not open, it only shows its message. */
  freezOption: '',
  freezMessage: '',
  lineNo: '',
};
/** An entry of a menu. The screen that it opens gets it, too. */
export type MenuEntry = typeof blankEntry;
export const MenuEntry = attributeRecord('MenuEntry', blankEntry);

/** The menu as a tree. */
export interface MenuTree {
  /** Every entry by its id, in the order of the menu. */
  entries: Map<string, MenuEntry>;
  roots: MenuEntry[];
  children: Map<string, MenuEntry[]>;
}

/** Returns the id of the folder around an entry: its deepest level becomes 0. Null for an entry under the root. */
export function getParentMenuId(id: string): string | null {
  const levels = id.split('.');
  let deepest = levels.length - 1;
  while (deepest > 1 && Number(levels[deepest]) === 0) deepest--;
  if (deepest <= 1) return null;
  levels[deepest] = '0';
  return levels.join('.');
}

export const writeMenu = (entries: Partial<MenuEntry>[]): string =>
  `<Root>${entries.map((entry) => MenuEntry.write(entry)).join('')}</Root>`;

/** Reads the menu as a tree. Throws when the text is no XML. */
export function readMenu(text: string): MenuTree {
  const tree: MenuTree = { entries: new Map(), roots: [], children: new Map() };
  for (const entry of MenuEntry.readAll(parseXml(text))) {
    tree.entries.set(entry.id, entry);
    const parent = getParentMenuId(entry.id);
    if (parent === null) tree.roots.push(entry);
    else if (tree.children.has(parent)) tree.children.get(parent)!.push(entry);
    else tree.children.set(parent, [entry]);
  }
  return tree;
}

/**
 * `MVeltoFavouriteServlet?ACTION=FAVOURITE&APPL_NAME=SFA&LOGIN_MODE=MV`: the user's own short list, one for each
 * application. Settled: it is written as the menu is, with the title of its folder as an entry's `menuType`.
 * `ACTION=UPDATE` with `OBJ_NAME` and `UPDATE_FLAG=true` puts an object on it. Its answer may be the new list, or a
 * word. An empty answer to `FAVOURITE` is an empty list.
 */
export const readFavourites = (text: string): MenuEntry[] => (text.trim() ? MenuEntry.readAll(parseXml(text)) : []);

/**
 * `WEBQXTRIARequestHandlerServlet?ACTION=GET_APPL_MST_INFO`: the user's applications. Settled:
 *
 *   <Root><APPL_GROUP name="CRM"><APPLICATION name="SFA" description="Sales Force Automation"/></APPL_GROUP></Root>
 */
const Application = attributeRecord('APPLICATION', { name: '', description: '' });

export function writeApplicationGroups(applications: ApplicationEntry[]): string {
  const groups = applications.map(({ group: name, ...one }) =>
    xmlElement('APPL_GROUP', { name }, { xml: Application.write(one) }),
  );
  return xmlElement('Root', {}, { xml: groups.join('') });
}

/** Returns the applications by their group. A group may occur several times in the answer. */
export function readApplicationGroups(text: string): Map<string, ApplicationEntry[]> {
  const groups = new Map<string, ApplicationEntry[]>();
  for (const element of parseXml(text).getElementsByTagName('APPL_GROUP')) {
    const group = element.getAttribute('name') ?? '';
    const listed = Application.readAll(element).map((one) => ({ ...one, group }));
    groups.set(group, [...(groups.get(group) ?? []), ...listed]);
  }
  return groups;
}

/** Details of one object in the menus: `WEBQXTRIARequestHandlerServlet?ACTION=OBJ_QXT2MENU_DETAILS&OBJ_NAME=…`. */
export interface ObjMenuInfo {
  menuPath: string;
  iconPath: string;
  description: string;
  objName: string;
  objType: string;
}

export const writeMenuInfo = ({ menuPath, iconPath, description, objType }: ObjMenuInfo): string => {
  const texts = Object.entries({ menuPath, descr: description, iconPath, objType });
  return `<Root><detail>${texts.map(([name, text]) => xmlElement(name, {}, text)).join('')}</detail></Root>`;
};

export function readMenuInfo(text: string, objName: string): ObjMenuInfo {
  const detail = parseXml(text).getElementsByTagName('detail')[0];
  const textOf = (name: string) => (detail ? getValueByTagName(detail, name) : '');
  return {
    menuPath: textOf('menuPath'),
    iconPath: textOf('iconPath'),
    description: textOf('descr'),
    objName,
    objType: textOf('objType'),
  };
}
