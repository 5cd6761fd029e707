/*
 * Checks the record cards, partly by calling the text functions of their lines and partly by
 * showing them in a browser page. Each test gets a new suite, through which it provokes failures
 * and counts the requests for master records. The metadata that a card reads its key from is built
 * by openedFor, so a case names only the component, the row and any extra entries.
 */
import { show, startPage } from '../../core/for-tests.ts';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import type { DashboardRow } from '../../../contract/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { cards } from './cards.ts';
import { RecordCardComponent } from './record-card.ts';
import { SundryDetailsComponent } from './sundry-details.ts';
import { TerminalDetailsComponent } from './terminal-details.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

const openedFor = (componentName: string, feedData?: DashboardRow, rest: object = {}) => ({
  pluginMetadata: new ConfigMap([['compData', { componentName, feedData, ...rest }]]),
});
const cardRequests = () => suite.requests.filter(({ url }) => url.includes('masterRecord'));

/**
 * A label that the kind does not have makes this throw, so a renamed line fails the test instead
 * of comparing undefined.
 */
const read = (kind: keyof typeof cards, label: string, record: DashboardRow) =>
  cards[kind].find((line) => line.label === label)!.right!(record);

test.each<[string, DashboardRow, string]>([
  ['two numbers', { TELE1: '1', TELE2: '2' }, '1,\n2'],
  ['three numbers', { TELE1: '1', TELE2: '2', TELE3: '3' }, '1,\n2,\n3'],
  ['no first number', { TELE2: '2' }, 'No telephone number'],
])('a supplier with %s', (_, record, text) => expect(read('supplier', 'Telephone', record)).toBe(text));

test('amounts have a currency where the record has one, and codes are written out', () => {
  expect(read('customer', 'Paid', { PAY_AMOUNT: '12.50' })).toBe('12.50');
  expect(read('customer', 'Paid', { PAY_AMOUNT: '12.50', CURR_CODE: 'EUR' })).toBe('12.50 EUR');
  // A currency without an amount gives no text, not a lone "EUR".
  expect(read('customer', 'Paid', { CURR_CODE: 'EUR' })).toBe('');
  expect(read('credit-term', 'Payment by', { PAY_MODE: 'T' })).toBe('Electronic Clearence');
  expect(read('credit-term', 'Payment by', { PAY_MODE: 'new' })).toBe('new');
});

test('a customer card shows the record that its row names; a failure can be tried again', async () => {
  // Must come before the card is shown, because the card loads as soon as it is initialised.
  suite.try('status500', { match: 'masterRecord' });
  await show(RecordCardComponent, openedFor('customer-details', { CUST_CODE: 'C1004' }));
  await expect.element(page.getByRole('alert')).toBeVisible();
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('RANK # ---')).toBeVisible();
  // The query does not wait, so it proves something only after the rank has appeared and the
  // record is there.
  expect(page.getByText('BLACK LISTED').query()).toBeNull();
  // The row is empty here, so the key can only come from fieldValue.
  await show(RecordCardComponent, openedFor('customer-details', {}, { fieldValue: 'C1013' }));
  await expect.element(page.getByText('BLACK LISTED')).toBeVisible();
});

test('a card without a key asks for nothing, and one without a record says so', async () => {
  await show(RecordCardComponent, openedFor('site-details'));
  await expect.element(page.getByText('No record was chosen')).toBeVisible();
  expect(cardRequests()).toEqual([]);
  await show(RecordCardComponent, openedFor('site-details', { SITE_CODE: 'S9' }));
  await expect.element(page.getByText('No data found')).toBeVisible();
  // Counts both cards of this test: the first one stopped before the request, the second one sent
  // it.
  expect(cardRequests()).toHaveLength(1);
});

test('a party has the card of its type, for its own code', async () => {
  // The two codes differ, so a card that took the wrong one would ask for another record.
  const party = (SUNDRY_TYPE: string) =>
    openedFor('sundry-details', { SUNDRY_TYPE, SUNDRY_CODE: 'SU101' }, { fieldValue: 'SU102' });
  await show(SundryDetailsComponent, party('s'));
  await expect.element(page.getByText('HM4410')).toBeVisible();
  const element = await show(SundryDetailsComponent, party('X'));
  // Type "X" has no kind but the party has a code, so neither a card nor a message appears. The
  // one request is that of the supplier before it.
  expect([element.textContent.trim(), cardRequests().length]).toEqual(['', 1]);
});

test('a terminal card shows what its opener has told', async () => {
  const terminal = await show(TerminalDetailsComponent, openedFor('terminal-details', { TERMINAL_ID: 'T-01' }));
  expect(terminal).toHaveTextContent('T-01');
  expect(await show(TerminalDetailsComponent, { pluginMetadata: new ConfigMap() })).toHaveTextContent(/^Terminal-/);
});
