/*
 * Checks kit parts in the browser: the text validators, the events of simple controls, the alert
 * dialogs and the reading of typed dates. The first two use `KitPage`, whose signals and mock are
 * static and so shared between tests. Dialogs and dates need no such page and take what they need
 * from the application's injector.
 */
import { show, application } from '../core/for-tests.ts';
import { createEnvironmentInjector } from '@angular/core';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppDateAdapter } from '../core/date-adapter.ts';
import { AlertDialogService, type AlertAnswer } from './alert-dialog.ts';
import { KitPage } from './page-for-tests.ts';

// Each row has a text and the messages expected in the order they show. Nothing entered and blanks
// alone get different messages, and a number may contain a hyphen and a space.
test.each([
  ['', ['number', 'password', 'Please enter some text']],
  ['98-765 43210', ['password']],
  ['+9876543210 ', ['number', 'password']],
  ['Abcdef1!', ['number']],
  ['   ', ['number', 'password', 'Please enter valid text']],
])('the validators on "%s" find %j', async (text, messages) => {
  // Set before the page is shown, so the validators see this text from the first drawing on.
  KitPage.text.set(text);
  const element = await show(KitPage);
  await expect.poll(() => [...element.querySelectorAll('.qv-error')].map((one) => one.textContent)).toEqual(messages);
});

test('controls tell what was chosen, each once', async () => {
  const element = await show(KitPage);
  // Comes after `show`, so that calls from earlier tests or from the drawing itself are not
  // counted.
  KitPage.heard.mockReset();
  const label = element.querySelector('#before label')!;
  expect([label.firstChild!.textContent, label.lastElementChild!.tagName]).toEqual(['Before', 'INPUT']);
  expect(element.querySelector('#nowhere')!.textContent!.trim()).toBe('');
  await page.getByText('Before').click();
  await page.getByText('Seven').click();
  const select = page.getByRole('combobox');
  await expect.element(select).toHaveDisplayValue('Two');
  await select.selectOptions('One');
  // The exact list proves that nothing is told twice. It also fixes the types: the second choice
  // arrives as the text '7', the third as the number 1.
  expect(KitPage.heard.mock.calls).toEqual([['box'], ['7'], [1]]);
  const [off, none] = element.querySelectorAll('qv-link');
  expect([off!.querySelector('a')!.getAttribute('href'), none!.textContent]).toEqual(['#', '']);
});

test('each question gets its own answer', async () => {
  const dialogs = (await application()).injector.get(AlertDialogService);
  const answers: (false | '' | AlertAnswer)[][] = [[], []];
  dialogs.confirm('Confirm', 'First?').subscribe((answer) => answers[0]!.push(answer));
  dialogs.confirm('Confirm', 'Second?').subscribe((answer) => answers[1]!.push(answer));
  // Both dialogs are open and each has a CANCEL button; the last one belongs to the second
  // question.
  await page.getByRole('button', { name: 'CANCEL' }).last().click();
  await expect.poll(() => document.querySelectorAll('qv-alert-dialog').length).toBe(1);
  // Each stream starts with an empty answer before the user has chosen. The first question still
  // has only that, so the "NO" reached the second alone.
  expect(answers).toEqual([[''], ['', 'NO']]);
  await page.getByRole('button', { name: 'YES' }).click();
  await expect.poll(() => answers[0]).toEqual(['', 'YES']);
  let read: unknown;
  // The text is split at `%%SEP%%`: "E1" shows as the message id and "trace" as the details.
  dialogs.alert('', 'Refused', 'E1%%SEP%%trace').subscribe((answer) => (read = answer));
  await page.getByRole('button', { name: 'Details' }).click();
  expect(document.querySelector('qv-alert-dialog')!.textContent).toMatch(/Error.*Refused.*Message Id-E1\s*trace/s);
  await page.getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => read).toBe(true);
});

// Day comes before month, and a two-digit year is completed: "5/3/21" is 5 March 2021. A day that
// does not exist is refused and not carried over into the next month, and so are a date without
// its day or year and one with a time.
test.each([
  ['05/03/2021', '05/03/2021'],
  ['5/3/21', '05/03/2021'],
  ['31/02/2021', 'none'],
  ['12/2020', 'none'],
  ['2021-03-05', '05/03/2021'],
  ['05-03-2021', '05/03/2021'],
  ['05-03-2021 10:00', 'none'],
  ['5 March 2021', '05/03/2021'],
  ['5 March', 'none'],
])('the date %s is read as %s', async (text, expected) => {
  // A child injector creates the adapter, while anything it injects can still come from the
  // application.
  const injector = createEnvironmentInjector([AppDateAdapter], (await application()).injector);
  const dates = injector.get(AppDateAdapter);
  const date = dates.parse(text);
  // `parse` may return nothing or an invalid date; both count as "none".
  expect(date && dates.isValid(date) ? dates.format(date, 'input') : 'none').toBe(expected);
});
