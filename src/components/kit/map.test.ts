/*
 * Tests the map in a browser against a test server that records its requests. One test moves a
 * marker by keyboard and follows the new place through dialog, events, address look-up and page.
 * The other replaces the device's position source and checks both its success and its failure.
 * `MapPage` keeps its state in static members, so what one test sets there outlasts it.
 */
import { show } from '../core/for-tests.ts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { exportToWindow } from '../../base/index.ts';
import type { Position } from '../../contract/index.ts';
import { MapPage } from './page-for-tests.ts';

let suite: TestSuite;
// The mock is shared by the tests, so its calls are dropped along with starting a new server.
beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  MapPage.heard.mockReset();
});
afterEach(() => suite.stop());

test('a moved marker stands at its new place once that is confirmed, and its address follows', async () => {
  await show(MapPage);
  const home = page.getByRole('button', { name: 'Home' });
  // An arrow key moves only the focused marker, so the focus is set at each call. The marker's
  // move then waits for the answer given here.
  const move = async (answer: string) => {
    (home.element() as HTMLElement).focus();
    await userEvent.keyboard('{ArrowRight}');
    await page.getByRole('button', { name: answer }).click();
  };
  const placeOf = () => home.element().getBoundingClientRect().left;
  await expect.element(home).toBeVisible();
  // The first and last markers were given the same place. The first is moved aside, after which
  // the last stands alone and keeps exactly 72.89. The shift is at most a millionth, about 0.00007
  // degrees, well within the 0.0005 that three digits allow.
  const [first, , last] = MapPage.shown.markers().map(({ oldLng }) => oldLng);
  expect(last).toBe(72.89);
  expect(first).not.toBe(last);
  expect(first).toBeCloseTo(last!, 3);
  const before = placeOf();
  await move('CANCEL');
  // Refusing draws the map again from the unchanged position, which puts the marker back.
  await expect.poll(placeOf).toBe(before);
  expect(MapPage.heard).not.toHaveBeenCalled();

  // The window names both markers, because one covers the other.
  (home.element() as HTMLElement).click();
  await expect.element(page.getByText('1 Old Street')).toBeVisible();
  await expect.poll(() => document.querySelector('.qv-map-info p')?.textContent).toMatch(/\w/);
  // Empties the record, so that an address request found below can only come after this point and
  // not from opening the window.
  suite.requests.length = 0;
  await move('YES');
  await expect.poll(() => MapPage.heard.mock.calls).toHaveLength(1);
  expect((MapPage.heard.mock.calls[0]![0] as Position).longitude).toBeGreaterThan(72.89);
  // The look-up starts by itself after the move, because the address in hand belongs to the
  // earlier place.
  await expect.poll(() => suite.requests.map(({ url }) => url).join()).toMatch(/ADDRESS&at=19/);

  // The page has the new place, and can take it back.
  const moved = placeOf();
  expect(MapPage.longitude()).toBe((MapPage.heard.mock.calls[0]![0] as Position).longitude);
  // The map must follow the page even after the user's own move. The old longitude lies further
  // west, so the marker has to end up left of where it was.
  MapPage.longitude.set(72.89);
  await expect.poll(placeOf).toBeLessThan(moved);
});

test('a position without a latitude stands for the own one, or says that it is not known', async () => {
  // Kept in a variable that the window function reads at each call, so the test can turn success
  // into failure later.
  let answer = (give: (position: object) => void, _fail: (reason: string) => void) =>
    give({ latitude: 12.97, longitude: 77.59 });
  exportToWindow({
    getCurrentLatLongPosition: (...callbacks: [(position: object) => void, (reason: string) => void]) =>
      answer(...callbacks),
  });
  MapPage.position.set('0,0');
  const element = await show(MapPage);
  // One call only: taking over the device's position makes the map look up an address, not ask the
  // device again.
  await expect.poll(() => MapPage.heard.mock.calls).toEqual([['12.97,77.59']]);
  // Has to change before the position does, since the new position is what makes the map ask the
  // device again.
  answer = (_, fail) => fail('No position.');
  MapPage.position.set('');
  await expect.poll(() => element.querySelector('[role=status].qv-map-text')?.textContent).toBe('No position.');
});
