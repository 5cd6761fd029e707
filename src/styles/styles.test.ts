/*
 * Checks which sheets and colours a device or a named theme leads to, how a sheet gets into the
 * page, and how the bars look with the real sheets. The two tables look only at the plan that
 * comes back for a set of facts. The other tests work on the live document, so they count links
 * relative to what was there before. The last test changes the theme of the whole page step by
 * step, and each step builds on the one before.
 */
import { expect, test, vi } from 'vitest';
import { isCodeMissing, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { h } from '../kit/index.ts';
import { chooseTheme, Resources, switchTheme } from './index.ts';
import { planLook, planNamedLook, type StartFacts } from './plan.ts';
import { SheetResource } from './sheet.ts';
import { sheets } from './sheets.ts';

/**
 * A page of 390 by 640 on an unknown system. A row names just what differs, so "a computer" below
 * still has the device type "Mobile" and is told apart by its size.
 */
const facts = (changes: Partial<StartFacts>): StartFacts => ({
  deviceOS: 'Other',
  deviceType: 'Mobile',
  osVersion: '',
  deviceClass: 'Other',
  userAgent: '',
  width: 390,
  height: 640,
  hosted: false,
  ...changes,
});

// Arrays are compared whole and in order. At a height of 350, `AndroidSheet.smallScreen` replaces
// `AndroidSheet` but the phone sheet stays, while an iPad loses its tablet sheet.
test.each<[string, Partial<StartFacts>, string[], string | undefined]>([
  ['an iPhone', { deviceOS: 'iOS', deviceClass: 'iPhone' }, ['IosSheetB', 'IosSheetB.phone'], 'blue'],
  ['an iPad', { deviceOS: 'iOS', deviceClass: 'iPad' }, ['IosSheetB', 'IosSheetB.tablet'], 'blue'],
  ['an Android phone of today', { deviceOS: 'Android', osVersion: 'AndroidOther' }, ['AndroidSheet'], 'blue'],
  [
    'an old Android phone',
    { deviceOS: 'Android', osVersion: 'Android6' },
    ['AndroidSheet', 'AndroidSheet.phone'],
    'blue',
  ],
  ['an Android tablet', { deviceOS: 'Android', deviceType: 'Tablet' }, ['AndroidSheet', 'AndroidSheet.tablet'], 'blue'],
  ['a phone in a browser', { deviceClass: 'Mobile' }, ['AndroidSheet', 'AndroidSheet.phone'], 'blue'],
  ['a low page', { deviceClass: 'Mobile', height: 350 }, ['AndroidSheet.smallScreen', 'AndroidSheet.phone'], 'blue'],
  ['a low page on an iPad', { deviceClass: 'iPad', height: 350 }, ['IosSheetB'], 'blue'],
  ['a computer', { width: 1024, height: 768 }, ['OrangeSheet'], 'orange'],
  ['a low page of a computer', { height: 300 }, ['DesktopSheet'], undefined],
  ['a narrow part of another page', { height: 300, width: 280, hosted: true }, ['OrangeSheet'], 'orange'],
])('%s has its sheets and colours', (_, changes, sheets, theme) => {
  // Spreading an undefined theme adds no property, so that row leaves the theme unchecked.
  expect(planLook(facts(changes))).toMatchObject({ sheets, ...(theme && { theme }) });
});

test.each<[string, Partial<StartFacts>, string[]]>([
  ['Orange', { deviceOS: 'Android' }, ['OrangeSheet', 'OrangeSheet.android']],
  ['Orange', { deviceOS: 'iOS', deviceClass: 'iPad' }, ['RedIosSheet', 'RedIosSheet.tablet']],
  ['Red', {}, ['RedSheet']],
  ['orange', { deviceOS: 'iOS', deviceClass: 'iPhone' }, ['IosSheetA', 'IosSheetA.phone']],
  ['', { deviceOS: 'Android' }, ['AndroidSheet']],
])('the native theme "%s" has its sheets', (name, changes, sheets) => {
  expect(planNamedLook(name, facts(changes)).sheets).toEqual(sheets);
});

const sheetOf = (css: string) => new SheetResource(`data:text/css,${encodeURIComponent(css)}`);
const links = () => document.querySelectorAll('link[rel=stylesheet]').length;

test('a sheet is in the page once, and the one asked for later wins', async () => {
  const [first, second] = [sheetOf('.sample { width: 1px }'), sheetOf('.sample { width: 2px }')];
  const before = links();
  // The third call comes while the first sheet is still loading. It resolves to false because it
  // adds nothing, so three calls make two links.
  expect(await Promise.all([first.ensureInjected(), second.ensureInjected(), first.ensureInjected()])).toEqual([
    true,
    true,
    false,
  ]);
  expect(links() - before).toBe(2);
  const sample = document.body.appendChild(document.createElement('div'));
  sample.className = 'sample';
  // Both rules weigh the same, so the later link decides, whichever sheet arrives first.
  expect(getComputedStyle(sample).width).toBe('2px');
});

test('a sheet that did not arrive is asked for again', async () => {
  const sheet = new SheetResource('/no/such/sheet.css');
  const before = links();
  // A failed load must leave no link and no remembered success behind, or the second call would
  // resolve instead of trying again.
  await expect(sheet.ensureInjected()).rejects.toSatisfy(isCodeMissing);
  await expect(sheet.ensureInjected()).rejects.toThrow();
  expect(links()).toBe(before);
});

test('a picture is made once', () => {
  // `toBe` compares identity: a getter that built an equal picture on each access would fail here.
  expect(Resources.appLogo).toBe(Resources.appLogo);
  expect(Resources.appLogo).toMatchObject({ width: 530, height: 201, uri: expect.stringMatching(/^data:image/) });
});

test('a phone gets its colours; bars hide nothing and are read on every ground', async () => {
  expect(await chooseTheme('Mobile')).toBe('#4285f4');
  expect(VeltoConstants).toMatchObject({ themeName: 'blue', themeColor: '#4285f4', secondThemeColor: '#68beff' });
  expect(VeltoGlobal.getInstance().deviceOS).toBe('Android');

  const button = () => h('button', { class: 'doneButtonIcon' }, 'Done');
  const [above, below] = [button(), button()];
  const lastRow = h('div', { style: 'height: 3000px' });
  const contents = h('div', { class: 'contents' }, lastRow);
  const footer = h('div', { class: 'outerFooter' }, h('div', { class: 'footer' }, below));
  document.body.append(h('div', { class: 'outerHeader' }, h('div', { class: 'header' }, above)), contents, footer);
  expect(getComputedStyle(above).color).toBe('rgb(255, 255, 255)');
  // Both buttons have the same class, so the bar around them makes the difference. This is
  // #1a63d6, the `primary` of the blue theme, on a light ground.
  expect(getComputedStyle(below).color).toBe('rgb(26, 99, 214)');
  contents.scrollTop = contents.scrollHeight;
  // Scrolled to its end, the 3000 pixel row must stop above the footer, or the bar would cover the
  // last entries.
  expect(lastRow.getBoundingClientRect().bottom).toBeLessThanOrEqual(footer.getBoundingClientRect().top);

  // White cannot be read on orange, nor orange on white.
  await switchTheme('Orange', 'Mobile');
  expect(getComputedStyle(above).color).toBe('rgb(31, 41, 51)');
  expect(getComputedStyle(below).color).toBe('rgb(176, 79, 0)');
  // `switchTheme` changes what the page shows, but the constants keep the blue that `chooseTheme`
  // has set.
  expect(VeltoConstants.themeColor).toBe('#4285f4');

  // The theme changes back and forth: the theme that was named last shows, even when its sheets came before the others.
  await switchTheme('Red', 'Mobile');
  expect(getComputedStyle(above.parentElement!).backgroundColor).toBe('rgb(244, 67, 54)');
  await switchTheme('Orange', 'Mobile');
  expect(getComputedStyle(above.parentElement!).backgroundColor).toBe('rgb(249, 168, 3)');
  const late = new Promise<boolean>((resolve) => setTimeout(resolve, 50, false));
  // Red's sheet now answers after 50 ms, and so after Orange, which was named last. If
  // `switchTheme` applied a theme whenever its sheets arrive, the late red would win.
  vi.spyOn(sheets.RedSheet, 'ensureInjected').mockReturnValueOnce(late);
  await Promise.all([switchTheme('Red', 'Mobile'), switchTheme('Orange', 'Mobile')]);
  expect(getComputedStyle(above.parentElement!).backgroundColor).toBe('rgb(249, 168, 3)');
  expect(getComputedStyle(below).color).toBe('rgb(176, 79, 0)');
});
