import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { defineScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { objectNews } from '../../objects/index.ts';
import { listKept, offlineStates, performOfflineDelete, writeOfflineDataToFile } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { openFeed } from './index.ts';

let suite: TestSuite;
const editor = vi.fn();

beforeEach(() => {
  suite = startSuite();
  localStorage.clear();
  Object.assign(VeltoConstants, { hostUrl: location.origin, conApplNm: 'SFA', GEO_POS_OPTION: '0', pageSize: 20 });
  localStorage.setItem('GEO_POS_OPTION', '0');
  signIn('MAYA');
  vi.spyOn(console, 'log').mockImplementation(() => {});
  editor.mockClear();
  defineScreen('editor', async () => (entry: MenuEntry, start: object) => {
    editor(entry.objName, start);
    return new WallToWallPanel('Editor');
  });
});
afterEach(async () => {
  for (const kept of await listKept()) await performOfflineDelete(kept);
  suite.stop();
});

function signIn(userId: string): void {
  VeltoConstants.userId = userId;
  suite.signIn(userId);
  VeltoGlobal.getInstance().setSignedIn(true);
}

async function open(objName: string): Promise<WallToWallPanel> {
  const screen = openFeed(MenuEntry.of({ objName, objType: 'T', title: 'Records' })) as WallToWallPanel;
  screen.enter();
  return screen;
}
const elements = () => [...document.querySelectorAll<HTMLElement>('.feed-row')];
const texts = () => elements().map((row) => row.innerText.replace(/\s+/g, ' ').trim());
const note = () => document.querySelector<HTMLElement>('.feed-notice, .feed-empty')?.innerText ?? '';
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name)!;
const searchFor = (text: string) => {
  const box = document.querySelector<HTMLInputElement>('input[type=search]')!;
  box.value = text;
  box.dispatchEvent(new Event('input'));
};
const asked = (text: string) => suite.requests.filter(({ url }) => url.includes(text)).length;
const data = 'ACTION=XML_DATA_HDR_LIST';

async function scrollToEnd({ content: { element } }: WallToWallPanel, last: string): Promise<void> {
  await vi.waitFor(() => {
    element.scrollTop = element.scrollHeight;
    if (!texts().length) throw new Error(document.body.innerText + element.scrollTop + ' ' + element.scrollHeight+' '+element.innerHTML.slice(0,600));
    expect(texts().at(-1)).toContain(last);
  });
}

test('rows come page by page, and only those near the screen have elements', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()[0]).toMatch(/^\S.* SO-1140 · .* Open$/));
  await scrollToEnd(screen, 'SO-1001');
  expect(elements().length).toBeLessThan(30);
  // The 140 orders fill seven pages: an eighth one is empty.
  await vi.waitFor(() => expect(asked(data)).toBe(8));
  expect(screen.content.element.innerText).toContain('No data to display');
  screen.close();
});
