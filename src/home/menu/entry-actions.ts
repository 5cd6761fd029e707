import { mdiHeart, mdiMicrophone, mdiPlus } from '@mdi/js';
import { openScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { onLongPress, onRowSwipe, type SwipeAction } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { offerOptions } from '../../widgets/index.ts';
import { addToFavourite } from './favourites.ts';
import type { MenuRow } from './menu-row.ts';

/** Opens an entry. The row's list does it, because the slide menu must close first. */
type OpenEntry = (entry: MenuEntry) => void;

/** Actions of an entry besides opening it, by the side of the row on which they appear. */
function actionsOf(row: MenuRow, open: OpenEntry): Record<'left' | 'right', SwipeAction[]> {
  const { entry } = row;
  const action = (name: string, picture: string, colour: string, work: () => Promise<unknown>): SwipeAction => {
    return { name, picture, colour, run: () => void work().catch((error) => tellFailure(error)) };
  };
  const speak = action('Voice command', mdiMicrophone, '#1a63d6', () => openScreen('assistant', entry.title, true));
  const addFavourite = action('Add to Favourite', mdiHeart, '#b04f00', async () => {
    await addToFavourite(entry);
    row.showNote('Added to your favourites.');
  });
  const addNew = action('Add New', mdiPlus, '#1b7f4b', async () => open({ ...entry, openKind: 'A' }));
  // New records are offered for entries that open a list (T), a map of visits (M), or that have no type.
  const canAdd = ['', 'T', 'M'].includes(entry.objType.toUpperCase());
  return { left: [speak, addFavourite], right: canAdd ? [addNew] : [] };
}

/** Offers an entry's actions on a swipe, a long press and the menu key. */
export function offerActions(row: MenuRow, open: OpenEntry): void {
  const { left, right } = actionsOf(row, open);
  // In the slide menu, a swipe to the left closes the menu.
  const isInSlideMenu = () => row.element.closest('.menuSlidePopupPanelbase') !== null;
  onRowSwipe(row, () => ({ element: row.element, left, right: isInSlideMenu() ? [] : right }));

  const choices = [...left, ...right].map(({ name, run }) => ({ title: name, run }));
  onLongPress(row, () => offerOptions(row.element, choices));
}
