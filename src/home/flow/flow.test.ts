/*
 * Drives the transaction flow screen and the object menu through the page, and checks the outcome
 * in the suite's company data. Before each test a session starts for OMAR, confirmations are
 * answered with yes, and a stub takes the place of the editor and notes in `opened` what it was
 * asked to show. Menus come up asynchronously, so the tests wait for their options before they
 * press one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { findRecord, headOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { defineScreen, openScreen } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();
let suite: TestSuite;
const opened = vi.fn();

beforeEach(() => {
  suite = startSession('OMAR');
  opened.mockClear();
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  defineScreen('editor', async () => ({ objName }, start) => {
    opened(objName, start?.mode, start?.keyValues);
    return new WallToWallPanel('Editor');
  });
});
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
const options = () => all('#slidePopupPanel .optionLabel').map(({ textContent }) => textContent);
/**
 * The last match in the document is clicked. Without a match the test fails here with a TypeError.
 */
const press = (text: string) =>
  all('button')
    .findLast(({ textContent }) => textContent === text)!
    .click();

test('linked transactions show in sections, each with the menu that its state allows', async () => {
  await openScreen('transactionFlow', 'sales_order', 'SO-1140');
  await vi.waitFor(() => expect(all('.accordion').length).toBeGreaterThan(1));
  const [order, invoice] = all('.accordion');
  order!.click();
  expect([order!.ariaExpanded, order!.nextElementSibling!.classList.contains('show')]).toEqual(['true', true]);
  invoice!.click();
  expect(order!.nextElementSibling!.classList.contains('show')).toBe(false);
  // Opening the invoice has closed the order's section, so it is opened again before its button is
  // used.
  order!.click();
  order!.nextElementSibling!.querySelector('button')!.click();
  await vi.waitFor(() => expect(options()).toEqual(['Edit', 'Confirm', 'Customer']));
  press('Confirm');
  // Read from the company's record, so the confirmation has reached the data and not just the
  // page.
  await vi.waitFor(() => expect(headOf(findRecord(suite.company, 'sales_order', 'SO-1140')!).order_status).toBe('C'));
  // The page follows, with the same section open.
  const menu = () => all('.accordion + .show > button')[0];
  // The value of a confirmed order, and its own.
  await vi.waitFor(() => expect(menu()?.getAttribute('data-onclick')!.match(/'C'/g)).toHaveLength(2));
  menu()!.click();
  await vi.waitFor(() => expect(options()).toEqual(['Edit', 'Customer']));
  press('Customer');
});

test('a page that hosts the app opens the menu of a record with tags', async () => {
  const page = window as unknown as { showObjActions(...values: unknown[]): void };
  page.showObjActions('SO-1139', 'sales_order', 'S-ORD', 300, -30);
  await vi.waitFor(() => expect(options()).toContain('Edit'));
  // The call passes -30, yet the panel may not begin above the top edge of the window.
  expect(document.querySelector<HTMLElement>('#slidePopupPanel')!.getBoundingClientRect().top).toBeGreaterThanOrEqual(
    0,
  );
  press('Edit');
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith('sales_order', 'E', 'SO-1139:'));
  // The page says that another order is confirmed.
  page.showObjActions('SO-1138', 'sales_order', 'S-ORD', '300', '30', 'order_status', 'C', 'C', '', '', '');
  // With status C, Confirm is missing from the options, as in the first test after confirming.
  await vi.waitFor(() => expect(options()).toEqual(['Edit', 'Customer']));
  press('Customer');
});
