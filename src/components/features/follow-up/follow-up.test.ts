/*
 * Drives the follow-up component through the page as a user would, against a test suite server
 * that is started anew for each test. Most tests search for an object, open a form, save, and
 * compare the rows of the list. Disturbances are announced with suite.try just before the press
 * that triggers the matching request, so their order matters. Two tests replace askSuite on the
 * window to control the text of an answer. The last test checks nextLine on its own.
 */
import '@angular/compiler';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { exportToWindow, replacePlainAlert, VeltoGlobal } from '../../../base/index.ts';
import { MenuEntry, type FollowUpAction } from '../../../contract/index.ts';
import { userMenu } from '../../../objects/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { show, startPage } from '../../core/for-tests.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { FollowUpActionsComponent, nextLine } from './follow-up.ts';

let suite: TestSuite;
// The suite must be started before the component is shown, because ngOnInit asks for the object
// names at once.
beforeEach(async () => {
  suite = startPage();
  await show(FollowUpActionsComponent, { pluginMetadata: new ConfigMap() });
});

/**
 * An open form or menu comes after the page in the document, so the last button of a name is the
 * one on top.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
const enter = (name: string, text: string) => page.getByRole('textbox', { name }).fill(text);
/**
 * Runs of white space, line breaks included, become one blank, so that the layout of a row does
 * not affect the comparison.
 */
const lines = () =>
  [...document.querySelectorAll('.qv-follow-text')].map((row) =>
    (row as HTMLElement).innerText.replace(/\s+/g, ' ').trim(),
  );

/**
 * The options arrive with an answer of the server, so the wanted one is awaited before it is
 * selected.
 */
async function search(name: string): Promise<void> {
  await expect.element(page.getByRole('option', { name, exact: true })).toBeInTheDocument();
  await page.getByLabelText('Object', { exact: true }).selectOptions(name);
  await press('Search Actions');
}

test('a new action is saved once, and keeps its form until then', async () => {
  userMenu.entries = [MenuEntry.of({ objName: 'visit', title: 'Visits' })];
  // The server writes all names but the first one with a blank.
  await search('Visits');
  await expect.poll(lines).toEqual(['Send the leaflets that were promised Added']);
  await press('Add');
  await enter('What to do', 'Call back');
  await page.getByRole('spinbutton', { name: 'Line' }).fill('1');
  await press('Save');
  await expect.element(page.getByText('Line 1 is there already.')).toBeVisible();
  await page.getByRole('spinbutton', { name: 'Line' }).fill('4');
  suite.try('status500', { match: 'ADD_FOLLOW_UP' });
  await press('Save');
  await expect.element(page.getByText(/status 500/)).toBeVisible();
  expect(document.querySelector<HTMLInputElement>('input[aria-label="What to do"]')!.value).toBe('Call back');
  // The form is still the same one, so this attempt carries the same save reference as the failed
  // one.
  await press('Save');
  await expect.poll(lines).toEqual(['Send the leaflets that were promised Added', 'Call back Added']);
  expect(document.querySelector('.qv-overlay')).toBeNull();
});

test('an action is there again after the app was killed while it was saved, and is saved once', async () => {
  await search('visit');
  await press('Add');
  await enter('What to do', 'Bring samples');
  suite.try('half', { match: 'ADD_FOLLOW_UP' });
  await press('Save');
  // The key is built from the view mode, the object and the line of the action. A new action has
  // no line yet, so the key ends with a slash.
  const work = () => pageFunctions.findWork('follow-up/Add/visit/');
  await expect.poll(work).toMatchObject({ values: { DESCR: 'Bring samples' } });
  // Nothing ends the form when the app is killed.
  for (const isSignedIn of [false, true]) VeltoGlobal.getInstance().setSignedIn(isSignedIn);
  // A new component starts without values of its own, so what the form shows below can only come
  // from the stored work.
  await show(FollowUpActionsComponent, { pluginMetadata: new ConfigMap() });
  await search('visit');
  await press('Add');
  await expect.element(page.getByRole('textbox', { name: 'What to do' })).toHaveValue('Bring samples');
  await press('Save');
  await expect.poll(() => document.querySelector('.qv-overlay')).toBeNull();
  expect(lines().filter((line) => line.startsWith('Bring samples'))).toHaveLength(1);
  // Once the save has succeeded, the stored values must be gone, or the next new action would
  // start with them.
  await expect.poll(work).toBeNull();
});

test('an action gets its e-mail; a search that fails leaves the list as it was', async () => {
  await search('sales_order');
  await press('More for line 2');
  await press('Email');
  await enter('Code of the format', 'PACK_LIST');
  await enter('To', 'depot@example.com');
  await enter('Subject', 'Pack & go');
  await enter('Text', 'Please pack this, today');
  suite.try('no', { match: 'EMAIL_FORMAT' });
  await press('Save');
  await expect.element(page.getByText('The server has not done this. Please try again.')).toBeVisible();
  // The format is saved this time, and the form closes. What fails is the search that save() runs
  // afterwards to load the list again.
  suite.try('page', { match: 'SEARCH_FOLLOW_UP' });
  await press('Save');
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
  // The rows are replaced only when a search succeeds, so both are still there.
  expect(lines()).toHaveLength(2);
  await press('Try again');
  await expect.poll(() => lines()[1]).toBe('Tell the depot what to pack Confirmed · E-mail PACK_LIST');
});

test('a late list does not lead back to an object that the user has left', async () => {
  await search('visit');
  await press('Add');
  await enter('What to do', 'Call back');
  // Only the reload after the save is late, since the first search has ended by now.
  suite.try('delay', { match: 'SEARCH_FOLLOW_UP', milliseconds: 800 });
  await press('Save');
  // The form closes before the list is loaded again, so the user can press Previous while that
  // answer is still on its way.
  await expect.poll(() => document.querySelector('.qv-overlay')).toBeNull();
  await press('Previous');
  // Waits longer than the delay of 800 milliseconds, so that the late answer has had its chance to
  // arrive.
  await new Promise((resolve) => setTimeout(resolve, 900));
  // A late answer that was still accepted would set the shown object again, and the button would
  // be back.
  expect(page.getByRole('button', { name: 'Previous' }).query()).toBeNull();
});

test.each([
  ['no action', { ROOT: '' }, []],
  ['one action', { ROOT: { FOLLOW_UP_ACTION: { LINE_NO: 1, DESCR: 'Call', EVENT: 'A' } } }, ['Call Added']],
])('an object with %s takes another one, also where the suite writes no list', async (_, answer, expected) => {
  // Only the search gets the prepared answer. An empty ROOT gives an empty list, and a single
  // action that stands without a list becomes a list of one. Other questions go to the suite as
  // usual, so the object names still load.
  const askSuite: typeof pageFunctions.askSuite = async (question) =>
    question.servlet.includes('SEARCH_FOLLOW_UP') ? JSON.stringify(answer) : pageFunctions.askSuite(question);
  exportToWindow({ askSuite });
  await search('visit');
  await press('Add');
  await expect.element(page.getByRole('spinbutton', { name: 'Line' })).toHaveValue(expected.length + 1);
  expect(lines()).toEqual(expected);
});

test('a format is saved when the server answers in a sentence, which is shown', async () => {
  const showAlert = vi.fn();
  replacePlainAlert(showAlert);
  const askSuite: typeof pageFunctions.askSuite = async (question) => {
    // The real request is still made, so the format is stored, and only the text of its answer is
    // exchanged.
    const answer = await pageFunctions.askSuite(question);
    return question.servlet.includes('SMS_FORMAT') ? 'The format is entered.' : answer;
  };
  exportToWindow({ askSuite });
  await search('sales_order');
  await press('More for line 2');
  await press('SMS');
  await enter('Code of the format', 'PACKED');
  await enter('To', '0170 1');
  await enter('Text', 'Your order is packed');
  await press('Save');
  await expect.poll(() => showAlert.mock.calls).toEqual([['The format is entered.']]);
  await expect.poll(() => lines()[1]).toContain('PACKED');
});

// Numbers may be text: 3 and '7' give a maximum of 7, so 8 follows. A single -4 is raised to 0, so
// 1 follows, the same as for an empty list.
test.each([
  [[], 1],
  [[3, '7'], 8],
  [['5'], 6],
  [[-4], 1],
])('after the lines %j comes %i', (numbers, expected) => {
  expect(nextLine(numbers.map((LINE_NO) => ({ LINE_NO }) as FollowUpAction))).toBe(expected);
});
