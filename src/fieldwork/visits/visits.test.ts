/*
 * Runs the visit map in a browser against a test session whose records, network and answers each
 * test can change. The tests follow a day from loading to the opened popup, through failed answers
 * and a lost network, to days without visits. The last one calls the reader of the answer
 * directly, without a view.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { readVisitMap } from '../../contract/index.ts';
import { VisitMapView } from './index.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startSession('MAYA');
});

/**
 * The map needs a height of its own, as Leaflet shows nothing in a container without one. The bar
 * lies outside the view's element and so is removed separately.
 */
function open(date: Date): VisitMapView {
  const view = new VisitMapView({ calObjName: 'visit_calendar', userArg: '', calendarFor: '', date });
  view.element.style.height = '600px';
  document.body.append(view.bar, view.element);
  onTestFinished(() => {
    view.bar.remove();
    view.dispose();
  });
  return view;
}

test('a day tells its visits in their order, on the map with their address; a day without any says so', async () => {
  const view = open(new Date());
  await expect.element(page.getByRole('button', { name: 'Show visit 2 on the map' })).toBeVisible();
  // Takes the first time in each row, in the order of the list. Times such as 09:30 and 10:00 sort
  // correctly as text because both parts have two digits.
  const times = [...view.element.querySelectorAll('.visitDetails')].map(
    ({ textContent }) => /\d\d:\d\d/.exec(textContent)?.[0],
  );
  expect(times).toEqual(times.toSorted());
  await page.getByRole('button', { name: 'Show visit 2 on the map' }).click();
  await expect.element(page.getByText(/Visited Locality : \d+ /)).toBeVisible();
  const name = view.element.querySelector('.visitDetails b')!.textContent;
  // The marker is reached by focus and the Enter key here, so the popup is shown to open without a
  // mouse as well.
  view.element.querySelector<HTMLElement>('.map-marker[aria-label="Visit 1"]')!.focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(view.element.querySelector('.leaflet-popup')!.textContent).toContain(name));
  // The records are emptied only after the first day has been drawn, so the next day is the first
  // to find none.
  suite.company.records.set('planned_visit', []);
  await page.getByRole('button', { name: 'Next day' }).click();
  await expect.element(page.getByText('There are no visits on this day.')).toBeVisible();
});

test.each(['status500', 'page', 'half'] as const)('an answer that fails (%s) can be asked for again', async (kind) => {
  // Only the request for the visits is made to fail, not the one for the style sheet. The second
  // attempt has to succeed for the test to pass.
  suite.try(kind, { match: 'GET_DATA' });
  open(new Date());
  await page.getByRole('list').getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('button', { name: 'Show visit 1 on the map' })).toBeVisible();
});

test('without a network a day shows as it was last seen, and others say that they are missing', async () => {
  const first = open(new Date());
  const visit = page.getByRole('button', { name: 'Show visit 2 on the map' });
  await expect.element(visit).toBeVisible();
  // The first view must be gone before the second opens, since the same locator is used again and
  // would otherwise find the old button.
  first.bar.remove();
  first.dispose();
  suite.network = false;
  open(new Date());
  await expect.element(visit).toBeVisible();
  await expect.element(page.getByText('The visits are as you last saw them.')).toBeVisible();
  // The next day was never opened while the network was there, so there is no earlier answer to
  // fall back on.
  await page.getByRole('button', { name: 'Next day' }).click();
  await expect.element(page.getByText('The visits could not be loaded.')).toBeVisible();
});

test('a map that begins with a day without visits is a map all the same', async () => {
  suite.company.records.set('planned_visit', []);
  const view = open(new Date());
  await expect.element(page.getByText('There are no visits on this day.')).toBeVisible();
  // Tiles load only once a map has a centre, so one tile shows that the map was set up without any
  // visit to centre on.
  await vi.waitFor(() => expect(view.element.querySelector('.leaflet-tile')).not.toBeNull());
});

test('what the server tells comes as a list or by keys, and places that are none are left out', () => {
  // Keyed objects stand in for lists here, both for the visits and for their details. The two
  // pieces of markup must come out joined in key order, as '<a/><b/>'.
  const details = { 0: { markerInfoXml: '<a/>' }, 1: { markerInfoXml: '<b/>' } };
  const noDetails = { geo_position: null, marker_color: null, details: null };
  const visitInfo = {
    VISIT_INFO: { 0: { geo_position: '19.1,72.9', marker_color: 'pinColor7', details }, 1: noDetails },
  };
  // Of these three entries one is null and one lacks the key, so a single place remains.
  const lastPositions = { LAST_GEO_POS_INFO: [{ last_geo_pos: null }, { last_geo_pos: '19,72' }, {}] };
  const { visits, lastSeen } = readVisitMap(JSON.stringify({ ...visitInfo, ...lastPositions }));
  expect(visits[0]).toMatchObject({ position: { latitude: 19.1, longitude: 72.9 }, symbol: '7', details: '<a/><b/>' });
  expect(visits[1]!.position).toBeNull();
  expect(lastSeen).toEqual([{ latitude: 19, longitude: 72 }]);
  for (const none of ['false', '{"VISIT_INFO":null}']) expect(readVisitMap(none).visits).toEqual([]);
});
