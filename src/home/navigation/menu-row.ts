/*
 * Builds the row of one menu entry, with picture, title and a sign at its end for what a tap leads
 * to. Everything is settled in the constructor from the entry's fields, so a changed entry needs a
 * new row; what a tap does is left to the caller's onTap.
 */
import { mdiChevronRight, mdiFolder, mdiLock, mdiPlus } from '@mdi/js';
import { equalsIgnoreCase, isTrue } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget } from '../../kit/index.ts';
import { grantedBadge, menuPicture } from './menu-picture.ts';
import { isFolder, isForAdding } from './menu.ts';

/** An entry of a menu; a frozen one tells why at once. */
export class MenuRow extends Panel {
  constructor(
    readonly entry: MenuEntry,
    screenTitle: string,
    onTap: () => void,
  ) {
    super(h('li'));
    const { title } = entry;
    // Without a title the row is plain text: it has no button and onTap is never attached.
    if (!title) {
      this.element.className = 'pendingLabelStyle';
      this.element.textContent = `Loading ${screenTitle} Menu...`;
      return;
    }
    const isFrozen = isTrue(entry.freezOption);
    const style = isFrozen ? 'Veltofavourite-list-freez' : 'favaAndOptionPanelSpan Veltofavourite-list';
    const text = h('span', { class: 'menu-row-text' }, h('span', { class: style }, title));
    if (isFrozen) text.append(h('span', { class: 'menu-row-reason' }, entry.freezMessage));
    const picture = isFolder(entry) ? h('span', { class: 'menu-folder' }, icon(mdiFolder)) : menuPicture(entry);
    const row = h('button', { type: 'button', class: 'menu-row' }, picture, text);
    if (equalsIgnoreCase(entry.adhocFlag, 'Y')) row.append(grantedBadge());
    // The order matters: a frozen folder gets the lock and no arrow. The badge above is
    // independent of this, so a row can carry both.
    if (isFrozen) row.append(icon(mdiLock));
    else if (isFolder(entry)) row.append(icon(mdiChevronRight));
    else if (isForAdding(entry)) row.append(icon(mdiPlus));
    this.add(new TouchWidget(row, onTap));
  }
}
