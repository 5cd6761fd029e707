/*
 * Checks how places are read, given to the phone, edited, saved and deleted. The first two tests
 * call the reading functions directly; the others show the component and use it through its
 * buttons and fields. Answers arrive later, so expectations poll the list's titles or the dialog's
 * text. A failing answer is set up with `suite.try` before the press that meets it, and this order
 * matters. The suite starts anew for each test, so a deleted place is back in the next one.
 */
import { show, startPage } from '../../core/for-tests.ts';
import { signal } from '@angular/core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { VeltoGlobal } from '../../../base/index.ts';
import { createPlace } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { mapPTEs, readGeofenceList } from './answers.ts';
import { PlaceTimeEntityComponent } from './places.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage({
    // Must differ from 0,0, which `positionOf` takes for a missing position and which would stop a
    // save.
    getCurrentLatLongPosition: (answer: (position: object) => void) => answer({ latitude: 19.1, longitude: 72.9 }),
  });
});
afterEach(() => {
  // Dialogs live outside the component. One that stayed open would be the first that `dialog`
  // finds in the next test.
  document.querySelectorAll('.cdk-overlay-container > *').forEach((one) => one.remove());
});

/**
 * Shared by the tests. A new map in it makes the shown component load its places again.
 */
const metadata = signal(new ConfigMap());
const open = () => show(PlaceTimeEntityComponent, { pluginMetadata: metadata });
/**
 * If several buttons fit, the last in the document is pressed. The test with two places of the
 * same name relies on this.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const places = () => [...document.querySelectorAll('.qv-expansion-text b')].map((one) => one.textContent);
const dialog = () => document.querySelector('mat-dialog-content')?.textContent?.trim();
const placeNames = ['Home', 'Albion Stores', 'Back door of the kitchen'];

/**
 * One place as the JSON text that the server sends. `JSON.stringify` leaves out undefined values,
 * so `{ descr: undefined }` yields a place without that field.
 */
const written = (pteId: string, rest: object = {}) =>
  JSON.stringify({ ...createPlace(), pteId, addDate: '2026-11-02 09:12:00', chgDate: '', descr: ' Shop ', ...rest });

test('one place that cannot be read hides no other', () => {
  // Entry 9 is cut off and must drop out alone. Integer keys are walked in ascending order, so 2
  // comes before 10 although it is written last.
  const status = { 10: written('10'), 9: '{"pteId": "9', 2: written('2', { descr: undefined }) };
  const read = mapPTEs({ status });
  expect(read.map(({ pteId, descr }) => [pteId, descr])).toEqual([
    ['2', ''],
    ['10', 'Shop'],
  ]);
  // The text names no time zone and has to be read as UTC.
  expect(read[0]!.addDate.toISOString()).toBe('2026-11-02T09:12:00.000Z');
  expect(() => mapPTEs({ status: 'error' })).toThrow('Session timeout...');
  expect(() => mapPTEs(null)).toThrow(/cannot be read/);
  expect(mapPTEs({ status: {} })).toEqual([]);
  // With nothing readable at all it must throw: an empty list would look like a user without
  // places.
  expect(() => mapPTEs({ status: { 9: '{"pteId": "9' } })).toThrow(/cannot be read/);
});

test('areas go to the phone with their pictures, also when one of these cannot be had', async () => {
  const syncgeofence = vi.fn();
  // `shell` needs both: `_getHostURL` marks the phone, and `plugins` holds the function to call.
  Object.assign(window, { plugins: { syncgeofence: { syncgeofence } }, _getHostURL: () => '' });
  const areaWith = (imgURL: string) => ({ XMLData: { imgURL } });
  const geofence = [areaWith('/tarvex/missing.png'), areaWith('/tarvex/CustomMenuImageServlet?fldValue=AB')];
  readGeofenceList({ status: {}, geofence });
  // The pictures are loaded first, then both areas go out in one call.
  await expect.poll(() => syncgeofence.mock.calls.length).toBe(1);
  const [action, areas] = syncgeofence.mock.calls[0] as [string, typeof geofence];
  expect(action).toBe('addgeofence');
  // The missing picture becomes an empty text. The other keeps its prefix, because `withPicture`
  // strips it only for types of plain letters, and "svg+xml" has a plus sign.
  expect(areas.map(({ XMLData }) => XMLData.imgURL)).toEqual([
    '',
    expect.stringMatching(/^data:image\/svg\+xml;base64,\w/),
  ]);
  // Without this property `shell` finds no phone, so later tests do not call the fake one.
  Reflect.deleteProperty(window, '_getHostURL');
});

test('a new place stands where the user is, and is saved once', async () => {
  await open();
  await press('Add New');
  await press('Add New');
  await expect.poll(dialog).toBe('Please save previously added entry first...');
  await press('OK');
  await press('Save');
  await expect.poll(dialog).toBe('Please choose whose place this is.');
  await press('OK');
  await page.getByRole('combobox', { name: 'Name' }).fill('cedar');
  await page.getByRole('option', { name: /Cedar/ }).click();
  // This description was not typed, so it changes with the name.
  suite.try('status500', { match: 'getUserInfo' });
  await page.getByRole('radio', { name: 'Personal' }).click();
  await press('OK');
  // The failed request put the business back. Its name had been cleared from the description and
  // returns with it.
  await expect.poll(places).toEqual([...placeNames, 'Cedar & Sons']);
  await page.getByRole('radio', { name: 'Personal' }).click();
  await expect.poll(places).toEqual([...placeNames, 'Maya Lindqvist']);
  await page.getByLabelText('Description').fill('Side entrance');
  // The server has taken it, although only a part of the answer comes.
  suite.try('half', { match: 'savePTEData' });
  // A new place has no id, so after the broken answer the service looks for it in a fresh list by
  // position, description and owner code.
  await press('Save');
  await expect.element(page.getByText('Not saved yet')).not.toBeInTheDocument();
  await open();
  await expect.poll(places).toEqual([...placeNames, 'Side entrance']);
  await press(/^Side entrance/);
  // A marker's label is the type and the description, here "H" and "Side entrance".
  await expect.element(page.getByRole('button', { name: 'H Side entrance' })).toBeVisible();
});

test('a place is deleted when the server says so, and what was changed in another one stays', async () => {
  await open();
  await press(/^Albion/);
  await page.getByLabelText('Description').fill('Albion, gate 2');
  // This stands for a popup that closes and opens again.
  metadata.set(new ConfigMap());
  await press(/^Home/);
  suite.try('status500', { match: 'deletePTEData' });
  await press('Delete');
  // Cancelling sends no request, so the failure set above still waits for the first round of the
  // loop.
  await press('CANCEL');
  expect(places()).toContain('Home');
  for (const isDone of [false, true]) {
    await press('Delete');
    await press('YES');
    if (!isDone) await press('OK');
    // After the failure Home stays. After the deletion the list is built from the server's answer,
    // and the changed description survives because `show` gets the changed places too.
    await expect.poll(places).toEqual([...(isDone ? [] : ['Home']), 'Albion, gate 2', placeNames[2]]);
  }
});

test('unsaved places are there again after the app was killed, and are saved once', async () => {
  await open();
  await press(/^Home/);
  await page.getByLabelText('Description').fill('Home, upper floor');
  await press('Add New');
  await page.getByRole('radio', { name: 'Personal' }).click();
  suite.try('half', { match: 'savePTEData' });
  // The app cannot find out whether the server has taken it.
  suite.try('status500', { match: 'getPTEData' });
  await press('Save');
  await press('OK');
  const work = () => pageFunctions.findWork<object[]>('place-time-entity');
  // Two are kept: the changed Home and the new place whose save ended without a clear answer.
  await expect.poll(async () => (await work())?.length).toBe(2);
  // Nothing ends the component when the app is killed.
  VeltoGlobal.getInstance().setSignedIn(false);
  await open();
  const all = ['Home, upper floor', placeNames[1], placeNames[2], 'Maya Lindqvist'];
  // The last name stands twice: once as the place that the server took, once as the kept one
  // without an id, which `show` puts at the end.
  await expect.poll(places).toEqual([...all, 'Maya Lindqvist']);
  // The first pattern fits both twins, and `press` takes the last, which is the unsaved one. Its
  // old reference lets the server recognise the save, and the twin then leaves the list.
  for (const name of [/^Maya Lindqvist/, /^Home, upper floor/]) {
    await press(name);
    await press('Save');
    await expect.element(page.getByLabelText('Description')).not.toBeInTheDocument();
  }
  expect(places()).toEqual(all);
  // With nothing unsaved left, the component's effect drops the stored work.
  await expect.poll(work).toBeNull();
  await open();
  await expect.poll(places).toEqual(all);
});

test('a typed name or address does not count until a place is chosen for it', async () => {
  await open();
  await press(/^Albion/);
  const name = page.getByRole('combobox', { name: 'Name' });
  await name.fill('nobody');
  await press('Save');
  await expect.poll(dialog).toBe('Please choose whose place this is.');
  await press('OK');
  // The form opens again with the saved name.
  await press(/^Albion/);
  // Closing the form changes the open index, which resets `typed`, so "nobody" no longer counts.
  await press(/^Albion/);
  await expect.element(name).toHaveValue('Albion Stores');
  await page.getByRole('searchbox').fill('cedar');
  await press('Save');
  await expect.poll(dialog).toBe('Please find "cedar" and choose the place, or clear the text.');
  await press('OK');
  // The search has a single result, which is chosen at once. That clears the open text and moves
  // the place, so the next save goes through.
  await press('Find the place');
  await expect.element(page.getByText('Not saved yet')).toBeVisible();
  await press('Save');
  await expect.element(page.getByRole('searchbox')).not.toBeInTheDocument();
});

test('who may not change saved places can still add one', async () => {
  suite.signIn('TESS');
  await open();
  // Home is a saved place, so `mayEdit` looks for "E" or "*" in the user's rights. A new place
  // passes without them.
  await press(/^Home/);
  await expect.poll(dialog).toBe('Not authorized to edit');
  await press('OK');
  await press('Add New');
  await page.getByRole('radio', { name: 'Personal' }).click();
  await press('Save');
  await expect.poll(places).toEqual(['Home', 'Albion Stores', 'Back door of the kitchen', 'Tess Okafor']);
});
