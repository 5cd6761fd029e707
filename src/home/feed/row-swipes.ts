import { mdiCheck, mdiClose, mdiEyeOutline, mdiFlash, mdiPencil, mdiTrashCanOutline } from '@mdi/js';
import type { ActionInfoBean } from '../../contract/index.ts';
import { h, onRowSwipe, type SwipeAction } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findActions, type FeedHost, type FeedPart, type FeedRow } from '../../objects/index.ts';
import { mainForm } from './home-page.ts';

/** Picture and colour by an action's letter; under "" those of the object's own. White letters can be read on each. */
const looks: Record<string, [picture: string, colour: string]> = {
  E: [mdiPencil, '#1a63d6'],
  V: [mdiEyeOutline, '#52606d'],
  C: [mdiCheck, '#1b7f4b'],
  X: [mdiClose, '#b04f00'],
  D: [mdiTrashCanOutline, '#c62828'],
  '': [mdiFlash, '#5b4bb7'],
};

/** The object's actions that have a place beside its rows: below 0 at the left, above 0 at the right. */
function placeActions(actions: readonly ActionInfoBean[]): Record<'left' | 'right', ActionInfoBean[]> {
  const placed = actions
    .map((action) => ({ action, place: parseInt(action.swipePosition, 10) || 0 }))
    .sort((one, other) => one.place - other.place);
  return {
    left: placed.filter(({ place }) => place < 0).map(({ action }) => action),
    right: placed.filter(({ place }) => place > 0).map(({ action }) => action),
  };
}

/** Shows the object's actions beside a record that a finger pulls aside. */
export function create(host: FeedHost): FeedPart {
  /** Finds a row's actions each time, because the object's details may be reloaded while the list shows. */
  const placedAt = (row: FeedRow) => placeActions(findActions(host.details, [row.values], mainForm));
  const run = async (action: ActionInfoBean, row: FeedRow) => {
    const mode = action.id === 'E' || action.id === 'V' ? action.id : null;
    await (mode ? host.openRow(row, mode) : host.performAction(action, [row])).catch(tellFailure);
  };
  const actionsOf = (row: FeedRow, side: 'left' | 'right'): SwipeAction[] =>
    placedAt(row)[side].map((action) => {
      const [picture, colour] = looks[action.id] ?? looks['']!;
      return { name: action.title, picture, colour, run: () => void run(action, row) };
    });
  onRowSwipe(host.list, ({ target }) => {
    const row = host.rowAt(target);
    const element = target.closest<HTMLElement>('[role=option]');
    // Transactions that wait on the device can only be opened, and chosen rows have their actions in the bar.
    if (!row || !element || row.kept || host.chosen.length) return null;
    return { element, left: actionsOf(row, 'left'), right: actionsOf(row, 'right') };
  });
  return {
    // The other actions stand in the bar of the chosen rows anyway.
    offer([row, ...others]) {
      if (!row || others.length) return [];
      const { left, right } = placedAt(row);
      const edit = [...left, ...right].find(({ id }) => id === 'E');
      if (!edit) return [];
      return [h('button', { type: 'button', class: 'doneButtonIcon', onclick: () => void run(edit, row) }, edit.title)];
    },
  };
}
