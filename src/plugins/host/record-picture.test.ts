/*
 * Tries the popup for a record's picture together with the picture of the same record in a list
 * row, in a browser page with a fresh test session. `open` puts both on the page, and `add` drops
 * an image file into the popup. `typeOf` then fetches the address that the row shows: svg stands
 * for a customer without a picture on the server, png for one whose picture has arrived there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSession } from '../../../test/session.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { loadObjDetails } from '../../objects/index.ts';
import { compileRowPicture } from '../../widgets/index.ts';
import { hostPlugins } from '../core/surroundings.ts';
import { getInitialsLabel, openRecordPicture } from './record-picture.ts';
import { appSurroundings } from './surroundings.ts';
import { syncLoose } from './waiting-files.ts';

let suite: TestSuite;
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * Undefined means that the popup shows a picture, because `draw` adds this element just for an
 * empty list.
 */
const initials = () => document.querySelector('.docViewCustomMenuIcon')?.textContent;

beforeEach(() => {
  suite = startSession();
  hostPlugins(() => appSurroundings);
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  document.body.replaceChildren();
});

// A blank wins over the other separators, so "sales-order report" splits into SALES-ORDER and
// REPORT and gives SR, not SO. In "a_b:c" the "_" is tried before ":", which leaves A and B:C.
test.each([
  ['sales order', 'SO'],
  ['sales-order report', 'SR'],
  ['a_b:c', 'AB'],
  ['invoice', 'I'],
  ['  ', 'C'],
  ['null', 'C'],
])('the initials of "%s" are %s', (name, expected) => expect(getInitialsLabel(name, 'customer')).toBe(expected));

/** The popup of a customer's picture, and the picture of his row in a list. */
async function open() {
  const details = await loadObjDetails('customer', { quiet: true });
  const values = { cust_code: 'C1001', cust_name: 'Albion Stores' };
  const [row] = compileRowPicture(details, 1)(values) as [HTMLImageElement];
  document.body.append(row);
  await openRecordPicture({ objName: 'customer', key: 'C1001', values });
  // AS shows that the name came from `values`, since the key C1001 as a fallback would give C.
  await expect.poll(initials).toBe('AS');
  return row;
}
const typeOf = async (row: HTMLImageElement) => (await fetch(row.src)).headers.get('content-type');

async function add(): Promise<void> {
  await button('Add new attachment.').click();
  await expect.poll(() => document.querySelector('.addPage')).toBeTruthy();
  expect(page.getByText('Content Library').elements()).toEqual([]);
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['x'], 'shop.png'));
  document.querySelector('.addPage')!.dispatchEvent(new DragEvent('drop', { dataTransfer }));
  await button('Done').click();
}

test('a record has one picture, which lists show as soon as it is there, beside its other documents', async () => {
  const row = await open();
  expect(await typeOf(row)).toContain('svg');
  await add();
  await expect.poll(initials).toBeUndefined();
  // `MAX_ALLOWED` is 1, so one picture takes the button away.
  expect(button('Add new attachment.').elements()).toEqual([]);
  expect(await typeOf(row)).toBe('image/png');
  await button('Change').click();
  await button('Delete').click();
  await expect.poll(initials).toBe('AS');
  expect(await typeOf(row)).toContain('svg');
});

test('a picture that was chosen without a network is sent later, and a refused one stays chosen', async () => {
  const row = await open();
  suite.try('errors', { match: 'UPLOAD_D0CMENT' });
  await add();
  await expect.element(page.getByText('Description : Set by a trial.')).toBeVisible();
  // The refused file is still in the popup, so trying again without a network lets it wait on the
  // device.
  VeltoGlobal.getInstance().offline = true;
  await button('Try again').click();
  await expect.poll(() => document.querySelector('.waitingMark')).toBeTruthy();
  // Lists would lose their pictures if they loaded them without a network.
  expect(row.src).not.toContain('Reload');
  VeltoGlobal.getInstance().offline = false;
  expect(await typeOf(row)).toContain('svg');
  // The row changes after this sync, because the popup's plugin reloads the lists when it hears
  // `sent` for the local id.
  await syncLoose(false);
  await expect.poll(() => typeOf(row)).toBe('image/png');
});
