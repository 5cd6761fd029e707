import { expect, test, vi } from 'vitest';
import { startSession } from '../../test/session.ts';
import { VeltoGlobal } from '../base/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { followBrowserBack, followInnerLinks } from './browser-back.ts';

test("the browser's Back closes what stands in front, then leads from screen to screen", async () => {
  startSession();
  followBrowserBack();
  const list = new WallToWallPanel('Orders');
  list.enter();
  new WallToWallPanel('Order 7', list).enter();
  document.body.click();
  const answer = VeltoAlertBox.getInstance().showConfirm('Leave it?');
  const shown = () => [VeltoGlobal.getInstance().currentScreen === list, history.state !== null];

  history.back();
  expect(await answer).toBe(false);
  await vi.waitFor(() => expect(shown()).toEqual([false, true]));
  history.back();
  await vi.waitFor(() => expect(shown()).toEqual([true, true]));
  // On the first screen, the next Back leaves the page.
  history.back();
  await vi.waitFor(() => expect(shown()).toEqual([true, false]));
});

test('a link within a page scrolls to its target, and leaves the address alone', () => {
  followInnerLinks();
  document.body.innerHTML = '<a href="#">Show</a><a href="#prices">Prices</a><h2 id="prices">Prices</h2>';
  const scroll = vi.spyOn(document.getElementById('prices')!, 'scrollIntoView');
  const address = location.href;
  for (const link of document.querySelectorAll('a')) link.click();
  expect([location.href, scroll.mock.calls.length]).toEqual([address, 1]);
});

test('what a wizard adds to the history when a question is closed stands on the entry of the app', async () => {
  startSession();
  followBrowserBack();
  new WallToWallPanel('Batch').enter();
  document.body.click();
  const answer = VeltoAlertBox.getInstance().showConfirm('Leave it?');
  history.back();
  await answer;
  history.pushState({ form: 'first' }, '');
  history.back();
  await vi.waitFor(() => expect(history.state).toEqual({ app: 'open' }));
});
