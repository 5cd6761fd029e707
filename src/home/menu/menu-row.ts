import { mdiChevronRight, mdiFolder, mdiLock, mdiPlus } from '@mdi/js';
import { equalsIgnoreCase, isTrue, type ShownObject } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget } from '../../kit/index.ts';
import { grantedBadge, menuPicture } from './menu-picture.ts';
import { isFolder, isForAdding } from './menu.ts';

/** Row of a menu entry. A frozen entry cannot be opened; its row shows the reason. */
export class MenuRow extends Panel {
  private readonly text = h('span', { class: 'menu-row-text' });

  constructor(
    readonly entry: MenuEntry,
    screenTitle: string,
    onTap: () => void,
  ) {
    super(h('li'));
    const { title } = entry;
    if (!title) {
      this.element.className = 'pendingLabelStyle';
      this.element.textContent = `Loading ${screenTitle} Menu...`;
      return;
    }
    const isFrozen = isTrue(entry.freezOption);
    const style = isFrozen ? 'Veltofavourite-list-freez' : 'favaAndOptionPanelSpan Veltofavourite-list';
    this.text.append(h('span', { class: style }, title));
    // In the favourites, `menuType` is the title of the entry's folder.
    const folderTitle = isFolder(entry) ? '' : entry.menuType.trim();
    const note = isFrozen ? entry.freezMessage : folderTitle;
    if (note) this.showNote(note);
    const picture = isFolder(entry) ? h('span', { class: 'menu-folder' }, icon(mdiFolder)) : menuPicture(entry);
    const row = h('button', { type: 'button', class: 'menu-row' }, picture, this.text);
    if (equalsIgnoreCase(entry.adhocFlag, 'Y')) row.append(grantedBadge());
    if (isFrozen) row.append(icon(mdiLock));
    else if (isFolder(entry)) row.append(icon(mdiChevronRight));
    else if (isForAdding(entry)) row.append(icon(mdiPlus));
    this.add(new TouchWidget(row, onTap));
  }

  /** Shows a text under the title. */
  showNote(note: string): void {
    this.text.querySelector('.menu-row-more')?.remove();
    this.text.append(h('span', { class: 'menu-row-more', role: 'status' }, note));
  }

  /** Whether the entry belongs to the open object. */
  isOfObject(openObject: ShownObject | null): boolean {
    const { objName, objType } = this.entry;
    // A calendar and the map of its visits are two entries of one object.
    const isMap = (type = '') => equalsIgnoreCase(type.trim(), 'M');
    return objName === openObject?.objName && isMap(objType) === isMap(openObject.objType);
  }

  mark(isOpen: boolean): void {
    const button = this.element.querySelector('.menu-row');
    if (button) button.ariaCurrent = isOpen ? 'true' : null;
  }
}
