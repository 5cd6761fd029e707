/*
 * Runs the page functions against real markup in a browser: each test fills one shared div, calls
 * `formatFunctions` as a page would, and checks the markup, the boxes or what `setLatlong`
 * received. The div must be in the document before a call, since elements are looked up by id.
 * Addresses and route reports arrive later, so the tests poll for them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startSession } from '../../../test/session.ts';
import { exportToWindow } from '../../base/index.ts';
import { formatFunctions } from './index.ts';

const place = document.createElement('div');
const setLatlong = vi.fn();
beforeEach(() => {
  startSession();
  setLatlong.mockClear();
  exportToWindow({ setLatlong });
  document.body.append(place);
  onTestFinished(() => place.replaceChildren());
});

/**
 * `addAnchorTag` cuts the first 20 characters off the id, here the digits, and looks up the rest,
 * "mobile_no", on the page.
 */
const phone = '<mobile_no id="12345678901234567890mobile_no">555 01</mobile_no>';
const cell = '<div id="mobile_no"><input id="m" class="box" fieldid="f"></div>';
/**
 * The attributes stand in the order in which `linkField` sets them, class, fieldid, id, because
 * the test compares markup as text.
 */
const linked = '<div id="mobile_no"><div class="box" fieldid="f" id="m"><a href="tel:555 01">555 01</a></div></div>';
test.each([
  ['a filled field becomes a link', cell, phone, linked],
  ['another value another link', linked.replaceAll('555 01', '7'), phone, linked],
  ['an emptied one a box again', linked, phone.replace('555 01', ''),
    '<div id="mobile_no"><input class="box" fieldid="f" id="m" required=""></div>'],
  ['markup stays text', cell, phone.replace('555 01', '&lt;b&gt;'), linked.replaceAll('555 01', '&lt;b&gt;').replace('tel:&lt;b&gt;', 'tel:<b>')],
  ['no data change nothing', linked, ' ', linked],
  ['nor do broken ones', cell, '<half', cell],
])('numbers and addresses of a page: %s', (_, before, row, after) => {
  place.innerHTML = before;
  formatFunctions.addAnchorTag(row.startsWith('<m') ? `<Detail1>${row}</Detail1>` : row);
  // Parsing the expected markup too puts both sides through the same serialiser, so escaping such
  // as that of "<b>" in an href cannot differ.
  const expected = document.createElement('div');
  expected.innerHTML = after;
  expect(place.innerHTML).toBe(expected.innerHTML);
}); // prettier-ignore

test('a press on the map of a page chooses a place, whose address comes into the search box', async () => {
  const map = (id: string) => `<div id="${id}.popupmap" style="width: 300px; height: 200px"></div>`;
  place.innerHTML = `<p><input id="pac-input"></p><p><input id="origin-input"></p>${map('one')}${map('two')}`;
  formatFunctions.initialize('one.popupmap', '(19.1, 72.9)');
  formatFunctions.initMap('two.popupmap', '');
  await vi.waitFor(() => expect(place.querySelectorAll('.leaflet-container')).toHaveLength(2));
  expect(setLatlong).not.toHaveBeenCalled();
  const maps = page.getByRole('region', { name: 'Map' });
  for (const at of [0, 1]) {
    await maps.nth(at).click({ position: { x: 200, y: 60 } });
    await expect.element(page.getByRole('combobox').nth(at)).toHaveValue(expect.stringMatching(/^\d+ [A-Z]/));
  }
  // Only the location map reports a press at once. On the route map a press just marks a found
  // place, which waits for `setLatLong`.
  expect(setLatlong).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^\(19\.\d+, 72\.\d+\)$/));
  expect(formatFunctions.getPlaceValue()).toMatch(/^\d+ /);
});

test('a page draws a route: a place found joins it, one is removed, and each change is reported whole', async () => {
  const size = 'width: 300px; height: 200px';
  // Only the first of the two places has a box; `writeAddresses` skips a place without one.
  place.innerHTML = `<div><input id="origin-input"></div><div id="r.popupmap" style="${size}"></div><input id="r.popupmap.to0">`;
  const first = '(19.079528, 72.896269,10)';
  formatFunctions.initMap('r.popupmap', `${first}~(19.1, 72.9,7)`);
  await vi.waitFor(() => expect(place.querySelector<HTMLInputElement>('[id$=to0]')!.value).toMatch(/Port Ellery/));
  expect(formatFunctions.getPlaceValue()).toBe('');
  expect(setLatlong).not.toHaveBeenCalled();

  await userEvent.type(page.getByRole('combobox'), 'harbour hotel');
  await page.getByRole('option').click();
  expect(formatFunctions.getPlaceValue()).toMatch(/^Harbour Hotel, /);
  formatFunctions.setLatLong();
  await vi.waitFor(() => expect(setLatlong).toHaveBeenCalledOnce());
  expect(setLatlong.mock.lastCall![0]).toMatch(/10\)~\(19\.1, 72\.9,7\)~\(19\.\d+, 72\.\d+,\d+\)$/);
  formatFunctions.removePoint(1);
  await vi.waitFor(() => expect(setLatlong).toHaveBeenCalledTimes(2));
  // Three places are now two: exactly one follows the place that ends in "10)".
  expect(setLatlong.mock.lastCall![0]).toMatch(/10\)~\(19\.\d+, 72\.\d+,\d+\)$/);
});
