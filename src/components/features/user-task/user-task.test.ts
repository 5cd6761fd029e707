/*
 * Drives the task form in a browser against the test suite's server, including failed requests and
 * a form that is opened a second time. Each test opens the form with a row, works it through its
 * labels and buttons, and then checks the alert, the `selected` output or the tasks that the
 * server holds. Plain alerts are caught by a mock, so their texts can be compared.
 */
import '@angular/compiler';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { tasksOf } from '../../../../server/company/user-tasks.ts';
import { exportToWindow, replacePlainAlert, VeltoGlobal } from '../../../base/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { show, startPage } from '../../core/for-tests.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { taskOf } from '../../dashboards/panels/model/user-task.ts';
import { UserTaskComponent } from './user-task.ts';

let suite: TestSuite;
const alertMock = vi.fn();
beforeEach(() => {
  suite = startPage();
  replacePlainAlert(alertMock);
  alertMock.mockReset();
});

/**
 * Puts the row where the component looks for it, under `feedData` of `compData`, and returns the
 * mock that listens to `selected`.
 */
async function open(feedData: object) {
  const selected = vi.fn();
  await show(UserTaskComponent, { pluginMetadata: new ConfigMap([['compData', { feedData }]]), selected });
  return selected;
}
const save = () => page.getByRole('button', { name: 'Save' }).click();
/**
 * Undefined while the page has no alert, which lets `expect.poll` go on asking until one appears.
 */
const alert = () => document.querySelector('[role=alert]')?.textContent?.trim();

test('a task of a card is created once, for whom the user has named', async () => {
  const row = { EMP_CODE: 'E00101', EMP_NAME: 'Maya Lindqvist', ACTION: 'Call', REPORT_TO: 'E9' };
  let selected = await open(row);
  // Only "Priority" is complained about, so the other fields must have got their values from the
  // row.
  await save();
  await expect.poll(alert).toBe('Please fill in "Priority".');
  await page.getByLabelText('Priority').selectOptions('High');
  // A typed name counts when only one person suits it, also if the server has yet to tell.
  const assigned = page.getByRole('combobox', { name: 'Assigned to' });
  // No suggestion is clicked. Saving has to wait for the search and take its only match, Omar
  // Haddad with the code E00102.
  await assigned.fill('Omar');
  suite.try('half', { match: 'userTask' });
  await save();
  await expect.poll(alert).toContain('only a part');
  // A save that went wrong must neither report success nor close the form.
  expect([alertMock.mock.calls.length, selected.mock.calls.length]).toEqual([0, 0]);
  // Repeats the key that the component builds from its starting values; if one changes, the other
  // must too.
  const work = () => pageFunctions.findWork(`user-task/${JSON.stringify(taskOf(row))}`);
  await expect.poll(work).toMatchObject({ values: { names: { USER_ID__ASSIGNED: 'Omar Haddad' } } });
  // Nothing ends the form when the app is killed.
  VeltoGlobal.getInstance().setSignedIn(false);
  selected = await open(row);
  // The row itself names Maya Lindqvist, so this name can only come from the stored entries.
  await expect.element(assigned).toHaveValue('Omar Haddad');
  await save();
  await expect.poll(() => alertMock.mock.calls).toEqual([['Task created/changed for Omar Haddad']]);
  expect(selected).toHaveBeenCalledExactlyOnceWith({ id: 'close' });
  // The list has exactly one task although the form was saved twice, first with the fault and then
  // without it.
  expect(tasksOf(suite.company)).toEqual([
    expect.objectContaining({ USER_ID__ASSIGNED: 'E00102', TASK_DESCR: 'Call', PRIORITY: 'High', REF_ID: '' }),
  ]);
});

test('a task is created where the suite only says so in a sentence, which is shown', async () => {
  // Answers only the POST that saves the task; other questions go on to the real function.
  const askSuite: typeof pageFunctions.askSuite = async (question) =>
    question.method === 'POST' ? 'Omar will see it tomorrow.' : pageFunctions.askSuite(question);
  exportToWindow({ askSuite });
  const selected = await open({ EMP_CODE: 'E00102', EMP_NAME: 'Omar Haddad', ACTION: 'Call', REPORT_TO: 'E9' });
  await page.getByLabelText('Priority').selectOptions('High');
  await save();
  // The server's sentence takes the place of the usual "Task created/changed for …".
  await expect.poll(() => alertMock.mock.calls).toEqual([['Omar will see it tomorrow.']]);
  expect(selected).toHaveBeenCalledExactlyOnceWith({ id: 'close' });
});

test('a form that could not be had can be tried again', async () => {
  // Must be set before opening, because the form asks for its fields as soon as it starts.
  suite.network = false;
  await open({});
  await expect.poll(alert).toContain('Try again');
  suite.network = true;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByLabelText('Priority')).toBeVisible();
});
