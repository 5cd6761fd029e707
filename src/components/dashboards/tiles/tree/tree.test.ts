/*
 * Checks the tree tile in a browser, from its rows and layout file to the items on the page, and
 * the service that reads such files. Calls of `fetch` are replaced, so a test decides what the
 * server answers and when.
 */
import { signal } from '@angular/core';
import { application, show } from '../../../core/for-tests.ts';
import { firstValueFrom } from 'rxjs';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { DashboardRow } from '../../../../contract/index.ts';
import { JsonAssetService } from './json-asset-service.ts';
import { TreeComponent } from './tree.ts';

afterEach(() => void vi.restoreAllMocks());

/**
 * Makes a new response for each call, because the body of a response can be read only once. A
 * retry therefore gets a full answer too.
 */
const answer = (body: string, status = 200) =>
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(body, { status, statusText: 'Gone' }));
/**
 * The tree names its columns in small letters, whereas the rows have ID and BOSS. Without a layout
 * no file is fetched.
 */
const tile = (data: DashboardRow[], layout?: string) => ({
  response: { id: 't', kind: 'tree-component', tree: { value: 'id', parent: 'boss', layout }, data: { data } },
});
const people = [
  { ID: 'A', BOSS: '', NAME: 'Ann' },
  { ID: 'B', BOSS: 'A', NAME: 'Bob' },
];
const heightOf = (element: HTMLElement) => element.querySelector<HTMLElement>('.pophelp-list-container')!.style.height;

test('people stand below the ones that they name, as a file of the bundle writes them', async () => {
  answer('no file', 404);
  const element = await show(TreeComponent, { ...tile(people, 'people'), compHeight: 500 });
  // The tile takes 66 pixels off the height it is given: 500 − 66 = 434.
  expect(heightOf(element)).toBe('434px');
  await expect.element(page.getByRole('alert')).toBeVisible();
  const fetched = answer('{"templates": ["<b>{{NAME}}</b>"]}');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('treeitem', { name: 'Bob' })).toHaveAttribute('aria-level', '2');
  expect(fetched).toHaveBeenCalledWith('angplugin/assets/people.json');
  await page.getByText('Ann').click();
  await expect.element(page.getByText('Bob')).not.toBeInTheDocument();
});

test('a layout that fails late says nothing about the rows that came after it', async () => {
  // Keeps the reject function of the first request, so that the test can let it fail after the
  // tile has got other rows.
  let fail: (error: Error) => void = () => {};
  vi.spyOn(window, 'fetch').mockReturnValue(new Promise((_, reject) => (fail = reject)));
  const response = signal(tile(people, 'people').response);
  await show(TreeComponent, { response });
  response.set(tile(people).response);
  await expect.element(page.getByRole('treeitem').first()).toBeVisible();
  fail(new Error('late'));
  // Lets the late failure run through its handlers before looking; otherwise the missing alert
  // would prove nothing.
  await new Promise((resolve) => setTimeout(resolve));
  await (await application()).whenStable();
  expect(page.getByRole('alert').query()).toBeNull();
});

test('without rows the tile says so', async () => {
  const element = await show(TreeComponent, tile([]));
  expect([heightOf(element), element.textContent.trim()]).toEqual(['400px', 'No data found']);
});

test('a file that holds nothing is an empty record, and a failure has words', async () => {
  const assets = new JsonAssetService();
  answer('null');
  expect(await firstValueFrom(assets.getJsonData('none'))).toEqual({});
  const wordsOf = (error: unknown) => firstValueFrom(assets.handleError(error)).catch((one: Error) => one.message);
  expect(await wordsOf(new Response('{"error": "no right"}', { status: 403, statusText: 'Forbidden' }))).toBe(
    '403 - Forbidden no right',
  );
  // Without an `error` entry the whole body is the reason. The two spaces are there because the
  // status text is empty.
  expect(await wordsOf(new Response('{"a": 1}', { status: 500 }))).toBe('500 -  {"a":1}');
  expect(await wordsOf(new Error('no network'))).toBe('no network');
});
