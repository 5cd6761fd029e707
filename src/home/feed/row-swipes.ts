import { mdiCheck, mdiClose, mdiEyeOutline, mdiFlash, mdiPencil, mdiTrashCanOutline } from '@mdi/js';
import type { ActionInfoBean } from '../../contract/index.ts';
import { h, onRowSwipe, type SwipeAction } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findActions, type FeedHost, type FeedPart, type FeedRow } from '../../objects/index.ts';
import { mainForm } from './home-page.ts';

/**
 * Picture and colour of an action, by its id: E edits, V views, C confirms, X cancels, D deletes. Under "" are those of
 * all other actions. White text is readable on each colour.
 */
const actionLooks: Record<string, [picture: string, colour: string]> = {
  E: [mdiPencil, '#1a63d6'],
  V: [mdiEyeOutline, '#52606d'],
  C: [mdiCheck, '#1b7f4b'],
  X: [mdiClose, '#b04f00'],
  D: [mdiTrashCanOutline, '#c62828'],
  '': [mdiFlash, '#5b4bb7'],
};

/** Sorts actions by their swipe position: below 0 to the left of a row, above 0 to the right. Others have none. */
function splitBySide(actions: readonly ActionInfoBean[]): Record<'left' | 'right', ActionInfoBean[]> {
  const byPosition = actions
    .map((action) => ({ action, position: parseInt(action.swipePosition, 10) || 0 }))
    .sort((one, other) => one.position - other.position);
  return {
    left: byPosition.filter(({ position }) => position < 0).map(({ action }) => action),
    right: byPosition.filter(({ position }) => position > 0).map(({ action }) => action),
  };
}

/** Shows the object's actions beside a row when the user swipes it. */
export function create(host: FeedHost): FeedPart {
  /** The actions of a row. Worked out each time, because the object's details may be reloaded while the list shows. */
  const actionsBeside = (row: FeedRow) => splitBySide(findActions(host.details, [row.values], mainForm));
  const run = async (action: ActionInfoBean, row: FeedRow) => {
    const mode = action.id === 'E' || action.id === 'V' ? action.id : null;
    await (mode ? host.openRow(row, mode) : host.performAction(action, [row])).catch(tellFailure);
  };
  const actionsOf = (row: FeedRow, side: 'left' | 'right'): SwipeAction[] =>
    actionsBeside(row)[side].map((action) => {
      const [picture, colour] = actionLooks[action.id] ?? actionLooks['']!;
      return { name: action.title, picture, colour, run: () => void run(action, row) };
    });
  onRowSwipe(host.list, ({ target }) => {
    const row = host.rowAt(target);
    const element = target.closest<HTMLElement>('[role=option]');
    // Transactions that wait on the device can only be opened, and chosen rows have their actions in the bar.
    if (!row || !element || row.waiting || host.chosen.length) return null;
    return { element, left: actionsOf(row, 'left'), right: actionsOf(row, 'right') };
  });
  return {
    // Adds a button for Edit. The other actions stand in the bar of the chosen rows anyway.
    createButtons([row, ...others]) {
      if (!row || others.length) return [];
      const { left, right } = actionsBeside(row);
      const edit = [...left, ...right].find(({ id }) => id === 'E');
      if (!edit) return [];
      return [h('button', { type: 'button', class: 'doneButtonIcon', onclick: () => void run(edit, row) }, edit.title)];
    },
  };
}
