/*
 * Tests the actions and links that a record list offers, first through the list on screen and then
 * through the functions beneath it. Before each test a new session starts, confirmations are
 * answered with yes, and stub screens report to `opened` what they are asked to show. The first
 * two tests open a list and work it with events on rows and buttons. The others build links or
 * object details by hand and call the functions directly, so they need no list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { defineScreen } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { LinkActionInfoBean, MenuEntry, writeObjectDetails } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { choicesOf, findActions, findLinks, ObjDetails, performLinkAction, readChange } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { openFeed } from './index.ts';

contribute();
let suite: TestSuite;
const opened = vi.fn();

beforeEach(() => {
  suite = startSession('OMAR');
  // Drops the calls of the test before, so that `lastCall` can't pass on a stale one.
  opened.mockClear();
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  for (const name of ['editor', 'object'] as const)
    defineScreen(name, async () => ({ objName, objType }, { mode, keyValues, presets } = {}) => {
      // The last argument is the key if one is given, else the presets: 'C7:' for a link of type
      // 1, { cust_code: 'C7' } for type 4.
      opened(name, objName, objType, mode, keyValues ?? presets);
      return new WallToWallPanel(name);
    });
});

async function open(objName: string): Promise<WallToWallPanel> {
  const screen = openFeed(MenuEntry.of({ objName, objType: 'T', title: 'Records' })) as WallToWallPanel;
  screen.enter();
  // Rows arrive asynchronously. The object needs at least four records, or this wait fails.
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(3));
  return screen;
}
const rows = () => [...document.querySelectorAll<HTMLElement>('.feed-row')];
/**
 * Gives undefined if no row has the text, despite the `!`. The check for a deleted record relies
 * on that.
 */
const rowOf = (text: string) => rows().find(({ textContent }) => textContent!.includes(text))!;
/**
 * Stands for a long press. The events bubble, so a listener on an ancestor of the row gets them
 * too.
 */
const hold = (row: Element) =>
  ['pointerdown', 'contextmenu'].forEach((name) => row.dispatchEvent(new MouseEvent(name, { bubbles: true })));
/**
 * The last match in the document wins. The label goes before the text, because a button such as
 * "More" holds just an icon.
 */
const press = (name: string) =>
  [...document.querySelectorAll('button')].findLast((one) => (one.ariaLabel ?? one.textContent) === name)!.click();
const offered = () => [...document.querySelectorAll('.optionLabel')].map(({ textContent }) => textContent);

test('chosen records offer the actions that suit all of them; what is deleted is gone, what is refused stays', async () => {
  const screen = await open('purchase_request');
  hold(rowOf('Harbour Motors'));
  // An approved request can only be downloaded.
  press('More');
  expect(offered()).toEqual(['As a table']);
  const saveForUser = vi.spyOn(DeviceFileUtil, 'saveForUser').mockResolvedValue();
  press('As a table');
  await vi.waitFor(() =>
    expect(saveForUser).toHaveBeenCalledWith(expect.any(Blob), 'purchase_request_PQ-1001.csv', 'TXT'),
  );

  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  hold(rowOf('Copper & Quill'));
  // While a row is chosen, a plain click adds another, which makes the two records of "1 of 2
  // done".
  rowOf('Lumen Office').click();
  press('More');
  // Must be set before Delete is pressed. It makes one of the two deletions fail, that of Copper &
  // Quill, whose row then stays and is still selected.
  suite.try('errors', { match: 'REF_ID=PQ-1003' });
  press('Delete');
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith(expect.stringMatching(/^1 of 2 done\./), 'Delete'));
  expect([rowOf('Copper & Quill').ariaSelected, rowOf('Lumen Office')]).toEqual(['true', undefined]);
  // Looks at the company's own records, so a row that merely vanished from the list would not
  // pass.
  expect(recordsOf(suite.company, 'purchase_request')).toHaveLength(5);
  // The helpers search the whole document, so a list left open could answer the queries of the
  // next test.
  screen.close();
});

test('a link stands at each record, and leads on with its values', async () => {
  const screen = await open('customer');
  // `open` is content with four rows, and this one may come later.
  await vi.waitFor(() => expect(rowOf('York Road Minimart')).toBeDefined());
  rowOf('York Road Minimart').querySelector<HTMLElement>('.feed-link')!.click();
  await vi.waitFor(() =>
    expect(opened.mock.lastCall).toEqual(['editor', 'sales_order', 'T', 'A', { cust_code: 'C1024' }]),
  );
  screen.close();
});

// Each case has the link type and then what `opened` receives: screen, object, object type, mode,
// and key or presets. Types 1 and 2 open an existing record by its key, while 3, 4 and 6 pass the
// column with its value.
test.each([
  ['1', ['editor', 'customer', 'T', 'V', 'C7:']],
  ['2', ['editor', 'customer', 'T', 'E', 'C7:']],
  ['3', ['object', 'customer', 'R', undefined, { cust_code: 'C7' }]],
  ['4', ['editor', 'customer', 'T', 'A', { cust_code: 'C7' }]],
  ['6', ['object', 'customer', 'P', undefined, { cust_code: 'C7' }]],
])('a link of type %s', async (lilnkType, expected) => {
  // In `linkArg` the target's column stands left and the record's own field right, so buyer 'C7'
  // becomes cust_code 'C7'.
  const link = LinkActionInfoBean.of({ title: 'Buyer', targetObj: 'customer', lilnkType, linkArg: 'cust_code=buyer' });
  const record = { details: ObjDetails.of('sales_order'), key: 'SO-1', values: { buyer: 'C7' } };
  await performLinkAction(link, record);
  expect(opened.mock.lastCall).toEqual(expected);
  const nobody = { ...record, values: { buyer: '' } };
  // Types 1 and 2 need a key, so an empty field rejects with the link's title in the message.
  if (lilnkType < '3') await expect(performLinkAction(link, nobody)).rejects.toThrow('Buyer: nothing is entered here.');
});

test('menus show the pictures that the server names', () => {
  const details = ObjDetails.of('thing');
  const images = ['tarvex/images/a.png', 'images/a.png', '/images/a.png', 'null', ''];
  const actions = images.map((image) => {
    return { title: `Open ${image}`, image, actionType: 'U', serviceHandler: '2', objContext: '1' };
  });
  details.setDetails(writeObjectDetails({ object: { objName: 'thing' }, forms: [], actions }));
  const choices = choicesOf([{ details, key: '1', values: {} }]).filter(({ kind }) => kind === 'call');
  // The character before "/tarvex" must not be an x, so an address with the folder doubled, as in
  // "/tarvex/tarvex/images/a.png", fails.
  const address = expect.stringMatching(/[^x]\/tarvex\/images\/a\.png$/);
  expect(choices.map(({ image }) => image)).toEqual([address, address, address, undefined, undefined]);
});

test('who came by a link is not offered it again; a record offers what suits its state', () => {
  const details = ObjDetails.of('thing');
  // A record counts as confirmed when its `state` is 'C'.
  const object = { objName: 'thing', confirmCol: 'state', confirmVal: 'C' };
  const links = [
    { title: 'One', linkID: 'L1', formNo: '1' },
    { title: 'Two', linkID: 'L2', formNo: '1', showConfirm: 'Y' },
  ];
  const call = { actionType: 'U', serviceHandler: '2', objContext: '1' };
  const actions = [
    { ...call, title: 'Close', showConfirm: 'N' },
    { ...call, title: 'Print', multiRowOpt: '0' },
  ];
  details.setDetails(writeObjectDetails({ object, forms: [], links, actions }));
  const titles = (found: { title: string }[]) => found.map(({ title }) => title);
  const [open, confirmed] = [{ state: 'O' }, { state: 'C' }];
  expect(titles(findLinks(details, open))).toEqual(['One']);
  // Both links would suit a confirmed record, but L1 is the one the user came by, so just "Two" is
  // left.
  expect(titles(findLinks(details, confirmed, 1, 'L1'))).toEqual(['Two']);
  expect(titles(findActions(details, [open]))).toEqual(['Close', 'Print']);
  // "Print" drops out because its `multiRowOpt` of '0' limits it to a single record.
  expect(titles(findActions(details, [open, open]))).toEqual(['Close']);
  // One confirmed record is enough to rule out "Close" for the whole choice, and two records rule
  // out "Print".
  expect(titles(findActions(details, [open, confirmed]))).toEqual([]);
  // If the answer names no column, the action's own column is set.
  const [close] = findActions(details, [open]);
  expect(readChange(close!, 'Success')).toEqual({ column: 'CLOSE_COL', value: 'Y' });
  // The answer splits at ~SEP~ into the result, the column and its new value.
  expect(readChange(close!, 'Success~SEP~CONFIRMED~SEP~X')).toEqual({ column: 'CONFIRMED', value: 'X' });
});
