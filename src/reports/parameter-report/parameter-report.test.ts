/*
 * Drives the report form in a real browser against a test server that records its requests. Each
 * test starts a new session, and `open` returns once the Preview button is visible, which means
 * that the inputs exist. The tests then press buttons, fill fields and check both what the page
 * shows and which actions were sent. That an action was not sent proves that the form stopped
 * before that step.
 */
import { page, userEvent } from 'vitest/browser';
import { beforeEach, expect, onTestFinished, test, vi, type Mock } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { busyStack, openScreen } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { replaceHeaderBar, type WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();

let suite: TestSuite;
let confirm: Mock<VeltoAlertBox['showConfirm']>;
// Reprint questions are answered with yes unless a test says otherwise.
beforeEach(() => {
  suite = startSession('MAYA');
  confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});

const field = (name: string) => document.getElementById(`Detail1.1.${name}`) as HTMLInputElement;
/**
 * Hidden buttons are passed over. Despite the assertion the result is undefined when nothing
 * matches, which `open` relies on while it waits.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent, hidden }) => textContent === name && !hidden)!;
const sent = (action: string) => suite.requests.filter(({ body }) => body.includes(`ACTION=${action}`));
const pages = () => document.querySelectorAll('.pdf-page canvas').length;

async function open(presets?: Record<string, string>): Promise<WallToWallPanel> {
  const entry = MenuEntry.of({ objName: 'customer_statement', objType: 'R', title: 'Statement' });
  const screen = (await openScreen('report', entry, { presets })) as WallToWallPanel;
  // The helpers search the whole document, so a screen left open would be found by the next test.
  onTestFinished(() => screen.close());
  await vi.waitFor(() => expect(button('Preview')).toBeTruthy());
  return screen;
}

test('a report is asked for once, and again only with consent', async () => {
  const screen = await open();
  expect(field('from_date').value).not.toBe('');
  // The customer is still empty, so the form marks it and stops before the server validates
  // anything.
  button('Preview').click();
  await vi.waitFor(() => expect(field('cust_code').ariaInvalid).toBe('true'));
  expect(sent('VALIDATE_DATA')).toHaveLength(0);

  await userEvent.fill(field('cust_code'), 'Cedar');
  await page.getByRole('option', { name: 'Cedar & Sons' }).click();
  await vi.waitFor(() => expect(field('cust_name').value).toBe('Cedar & Sons'));
  button('Preview').click();
  // The second press comes before the first has finished and must not send another request.
  button('Preview').click();
  await vi.waitFor(() => expect(pages()).toBe(1));
  expect(sent('VIEW_REPORT')).toHaveLength(1);
  expect(sent('VIEW_REPORT')[0]!.body).toContain('isConfirmReprint=false');

  screen.enter();
  // Holds for one question only; the next one gets the default yes.
  confirm.mockResolvedValueOnce(false);
  button('Preview').click();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(sent('VIEW_REPORT')).toHaveLength(1));
  // The refusal is used up, so this press consents and the request carries the reprint flag.
  button('Preview').click();
  await vi.waitFor(() => expect(pages()).toBe(1));
  expect(sent('VIEW_REPORT').at(-1)!.body).toContain('isConfirmReprint=true');
});

test("a shell's own header bar gets the button when the form is there", async () => {
  let headerButton = '';
  replaceHeaderBar(({ right }) => (headerButton = right?.outerHTML ?? ''));
  // The replacement is global and would otherwise outlast this test.
  onTestFinished(() => replaceHeaderBar(null));
  await open();
  expect(headerButton).toContain('Preview');
  expect(headerButton).not.toContain('hidden');
});

test('what the server refuses stands at its field, and the form stays', async () => {
  // The period runs backwards, from 05/03/2026 to 01/03/2026. Only the customer's code is preset,
  // so the name must come from the look-up.
  await open({ cust_code: 'C1003', from_date: '05/03/2026', to_date: '01/03/2026' });
  expect(field('cust_name').value).toBe('Cedar & Sons');
  button('Preview').click();
  await vi.waitFor(() => expect(document.body.textContent).toContain('The period ends before it begins.'));
  expect(field('to_date').ariaInvalid).toBe('true');
  // The focus moves after the fault is set, so it is awaited separately.
  await vi.waitFor(() => expect(document.activeElement).toBe(field('to_date')));
  expect(sent('GET_PRINT_STATUS')).toHaveLength(0);
});

test('a report whose entries the server refuses in a word is not printed', async () => {
  await open({ cust_code: 'C1003' });
  // The answer names no field, so the message has to appear as an alert.
  suite.try('no', { match: 'VALIDATE_DATA' });
  button('Preview').click();
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith(expect.stringContaining('has not done this')));
  expect(sent('GET_PRINT_STATUS')).toHaveLength(0);
});

test('a report waits for what follows from the last entry', async () => {
  await open();
  suite.try('status500', { match: 'post_item_change' });
  await userEvent.fill(field('cust_code'), 'C1003');
  button('Preview').click();
  // The click runs the form's code up to its first wait before it returns, so the busy state can
  // be checked at once.
  expect(busyStack.size).toBe(1);
  // The failed change is marked at the field that caused it, and this fault holds the report back.
  await vi.waitFor(() => expect(field('cust_code').ariaInvalid).toBe('true'));
  expect(sent('VALIDATE_DATA')).toHaveLength(0);
  // The user can confirm and still open the report.
  button('Preview').click();
  await vi.waitFor(() => expect(sent('VIEW_REPORT')).toHaveLength(1));
});

test('a typed name stands for its record; one that several have is asked about', async () => {
  await open();
  await userEvent.fill(field('cust_code'), 'o');
  button('Preview').click();
  await vi.waitFor(() => expect(document.body.textContent).toContain('Several records match "o".'));
  expect(sent('VALIDATE_DATA')).toHaveLength(0);
  // Unlike "o", this fits one record, whatever the case of its letters, and the request carries
  // that record's code.
  await userEvent.fill(field('cust_code'), 'cedar');
  button('Preview').click();
  await vi.waitFor(() => expect(sent('VIEW_REPORT')).toHaveLength(1));
  expect(sent('VIEW_REPORT')[0]!.body).toContain('C1003');
});

test("a report's own script can fill its form", async () => {
  const statement = suite.company.objects.find(({ name }) => name === 'customer_statement')!;
  statement.script = "setFldDataForReport('cust_code', 'C1003');";
  // The script is set on the company's own object, so it has to be taken off again.
  onTestFinished(() => void delete statement.script);
  const screen = await open();
  await vi.waitFor(() => expect(field('cust_name').value).toBe('Cedar & Sons'));
  screen.close();
  // Closing the form must remove the script element as well.
  expect(document.head.textContent).not.toContain('setFldDataForReport');
});

test('look-ups and defaults that cannot be had leave the form to be filled by hand', async () => {
  // Both kinds of request fail twice, yet the form must still be built.
  for (const match of ['OBJ_POPHELPINFO_ALL', 'post_item_change']) suite.try('status500', { match, times: 2 });
  await open();
  expect(field('cust_code')).toBeTruthy();
});

test('a page in the place of the PDF is told, and the form stays', async () => {
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  const windowAlert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  await open({ cust_code: 'C1004' });
  suite.try('page', { match: 'VIEW_REPORT' });
  button('Preview').click();
  // The failure may be told through either kind of alert, so the calls are added up: the user must
  // get exactly one message.
  await vi.waitFor(() => expect(alert.mock.calls.length + windowAlert.mock.calls.length).toBe(1));
  expect(button('Preview')).toBeTruthy();
});
