/*
 * Pulls rows aside with simulated touches and checks which action buttons appear and what they do.
 * The first test follows one order from the swipe to the changed record and on to the editor,
 * whose stub notes how it was started. The second compares two requests of the same object in
 * different states.
 */
import { expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import { startSession } from '../../../test/session.ts';
import { defineScreen } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { openFeed } from './index.ts';

contribute();

/** Buttons that show when a finger pulls a row by these distances in pixels. */
function pullRow(row: Element, ...path: number[]): HTMLButtonElement[] {
  const clientY = row.getBoundingClientRect().top + 5;
  // The distances count from the starting point, not from each other: -40, -90 gives x = 200, 160,
  // 110. The leading 0 becomes the pointerdown.
  [0, ...path].forEach((right, index) => {
    const place = { clientX: 200 + right, clientY, pointerId: 1, isPrimary: true, pointerType: 'touch' };
    row.dispatchEvent(new PointerEvent(index ? 'pointermove' : 'pointerdown', { ...place, bubbles: true }));
  });
  row.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  // Read after the finger is lifted, so these are the buttons that stay open.
  return [...document.querySelectorAll<HTMLButtonElement>('.swipe-strip button')];
}

test('a record that is pulled aside shows the actions of its object, and the last one runs when it is pulled far', async () => {
  const suite = startSession('OMAR');
  const editor = vi.fn();
  defineScreen('editor', async () => (_, start?: object) => {
    editor(start);
    return new WallToWallPanel('Editor');
  });
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  (openFeed(MenuEntry.of({ objName: 'sales_order', objType: 'T', title: 'Orders' })) as WallToWallPanel).enter();
  await vi.waitFor(() => expect(document.querySelector('.feed-row')).not.toBeNull());
  // Finds the row anew for each pull, because the list may have redrawn it after an action.
  const pull = (...path: number[]) => pullRow(document.querySelector('.feed-row')!, ...path);
  expect(pull(-40, -90).map(({ textContent }) => textContent)).toEqual(['Edit']);
  const [confirm] = pull(40, 90);
  expect(confirm!.textContent).toBe('Confirm');
  confirm!.click();
  // A function, so that each retry of the wait reads the record's present values.
  const head = () => recordsOf(suite.company, 'sales_order').at(-1)![0]!.values;
  await vi.waitFor(() => expect(head().order_status).toBe('C'));
  // A pull this long leaves no buttons to press: it runs Edit itself, which opens the editor in
  // mode 'E'.
  expect(pull(-40, -2000)).toEqual([]);
  await vi.waitFor(() => expect(editor).toHaveBeenCalledWith(expect.objectContaining({ mode: 'E' })));
});

test('an action shows beside the records that it suits', async () => {
  startSession('OMAR');
  (openFeed(MenuEntry.of({ objName: 'purchase_request', objType: 'T', title: 'Requests' })) as WallToWallPanel).enter();
  const rowOf = (name: string) =>
    vi.waitFor(() => {
      const row = [...document.querySelectorAll('.feed-row')].find(({ textContent }) => textContent.includes(name));
      // Failing here makes `waitFor` try again until the row has loaded.
      return row ?? expect.fail(`no ${name}`);
    });
  // An approved request stays as it is.
  expect(pullRow(await rowOf('Harbour Motors'), -40, -90)).toEqual([]);
  // The same pull on another request does show Edit, so the empty result above comes from the
  // record's state and not from the object.
  expect(pullRow(await rowOf('Copper & Quill'), -40, -90).map(({ textContent }) => textContent)).toEqual(['Edit']);
});
