/*
 * Runs the brands panel in a browser against a test suite, and follows plays from the tap to the
 * company's records. Each test starts with a new session and a new panel, and begins when seven
 * brands are visible. The helpers act on the page as a user would, while `noted` reads what has
 * reached the suite. The last two tests replace the native shell with a fake one and check which
 * addresses count as presentations.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { headOf, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { isPresentation } from '../../bridges/index.ts';
import type { PresentationFlow } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { listWaiting, sync } from '../../offline/index.ts';
import { contribute } from '../../plugins/contribution.ts';
import { Brands } from './index.ts';

let suite: TestSuite;
let brands: Brands;
/** The number of plays among the company's sample data. */
let before: number;
const state = VeltoGlobal.getInstance();
contribute();

beforeEach(async () => {
  suite = startSession('MAYA');
  // Counted before anything is played, so that `noted` can cut off the sample data and return just
  // the plays of the running test.
  before = recordsOf(suite.company, 'brand_play').length;
  vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  brands = new Brands();
  document.body.append(brands.element);
  onTestFinished(() => brands.dispose());
  // The constructor starts loading without waiting for it, so the rows appear some time after the
  // panel is in the page.
  await vi.waitFor(() => expect(shown()).toHaveLength(7));
});

const rows = () => [...document.querySelectorAll<HTMLElement>('.brandRow')];
/**
 * The empty array makes `flatMap` drop a hidden row, while a visible one gives its text.
 */
const shown = () => rows().flatMap((row) => (row.checkVisibility() ? row.textContent : []));
const play = (name: string) =>
  rows()
    .find(({ textContent }) => textContent === name)!
    .click();
/**
 * Tries again until a visible element matches, because popups open after asynchronous steps. The
 * selector is the message if none appears.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  vi.waitFor(() => {
    const found = [...document.querySelectorAll<Found>(selector)].find((one) => one.checkVisibility());
    expect(found, selector).toBeDefined();
    return found!;
  });
const answer = async (feedback: string) => {
  (await find<HTMLTextAreaElement>('.feedbackPopup textarea')).value = feedback;
  (await find('.feedbackPopup [type=submit]')).click();
  // The popup is disposed after `send` has resolved, so once it is gone the feedback has been sent
  // or kept on the device.
  await vi.waitFor(() => expect(document.querySelector('.feedbackPopup')).toBeNull());
};
/**
 * A play without feedback ends after the colon and space, as in "Ellery Flour: ".
 */
const noted = () =>
  recordsOf(suite.company, 'brand_play')
    .slice(before)
    .map(headOf)
    .map(({ brand_name, feedback }) => `${brand_name}: ${feedback}`);

test('each search begins with all brands; one that finds nothing hides nothing', () => {
  const box = brands.element.querySelector('input')!;
  const search = (text: string) => {
    box.value = text;
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    return shown();
  };
  expect(search('ellery')).toEqual(['Ellery Flour', 'Ellery Semolina']);
  // The search before left two other rows visible. This one still finds its brand, because it
  // filters all rows and not just the visible ones.
  expect(search('OATS')).toEqual(['Harbour Oats']);
  expect(search('wine')).toHaveLength(7);
  expect(getSelection()!.toString()).toBe('wine');
});

test('a presentation that was played before plays without a network; what was said arrives with the next sync', async () => {
  play('Harbour Oats');
  await find('.contentPluginPopup canvas');
  (await find('.contentPluginPopup .icon-back')).click();
  await answer('Too dear');
  // The report of the play and the feedback carry the same play id, and are expected to end up as
  // one record.
  await vi.waitFor(() => expect(noted()).toEqual(['Harbour Oats: Too dear']));

  suite.network = false;
  state.offline = true;
  // This brand was not played before, so there is no copy to show. The failure is not a 404, so
  // the alert has to give its reason in a second line.
  play('Linden Tea');
  const alert = vi.mocked(VeltoAlertBox.getInstance().showAlert);
  const message = /^No presentation for selected Brand : Linden Tea\.\nThis functionality requires network/;
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith(expect.stringMatching(message)));
  play('Harbour Oats');
  await find('.contentPluginPopup canvas');
  (await find('.contentPluginPopup .icon-back')).click();
  await answer('Takes a box');
  // One transaction waits, not two: the feedback reports the play as well, so the one for the play
  // alone is deleted or never written.
  expect(await listWaiting()).toHaveLength(1);
  suite.network = true;
  state.offline = false;
  await sync();
  expect(noted().slice(1)).toEqual(['Harbour Oats: Takes a box']);
});

test('a film starts by itself, and one that does not counts as soon as the user plays it', async () => {
  // Only the first call is rejected. Later calls reach the browser's own `play`, so the second
  // film really starts.
  const start = vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValueOnce(new Error('not allowed'));
  const close = async () => (await find('.contentPluginPopup .icon-back')).click();
  play('Ellery Flour');
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  await close();
  await vi.waitFor(() => expect(document.querySelector('.contentPluginPopup')).toBeNull());
  // Without a `playing` event the play does not count: nothing is reported, and closing the film
  // brings no question for feedback.
  expect([document.querySelector('.feedbackPopup'), noted()]).toEqual([null, []]);

  // Goes through the test driver instead of the helper `play`, since a browser may refuse to start
  // a film without a real gesture of the user.
  await userEvent.click(rows()[0]!);
  await vi.waitFor(() => expect(noted()).toEqual(['Ellery Flour: ']));
  await close();
  await answer('Sends for a sample');
  expect(noted()).toEqual(['Ellery Flour: Sends for a sample']);
});

test('the user hears that the suite has refused to note a play', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  suite.try('no', { match: 'CollabDocMapping' });
  play('Harbour Oats');
  // A refusal is not a network failure, so `reportPlay` does not store the play for later but
  // tells the user.
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith(expect.stringContaining('has not done this')));
  (await find('.contentPluginPopup .icon-back')).click();
  (await find('.feedbackPopup .icon-cancel, .feedbackPopup [type=button]')).click();
});

test("a device plays films, leaflets and pages in the shell's players", async () => {
  const files = new Map<string, unknown>();
  const calls: [service: string, argument: unknown][] = [];
  const open = vi.fn(() => ({}));
  const folder = 'file:///data/app/';
  // Stands in for the device's file system: `write` and `readContents` remember a path, and `info`
  // answers null for one that is not there. Unpacking "_BR103.zip" records "_BR103/index.html".
  const answers: Record<string, (args: unknown[]) => unknown> = {
    folder: () => folder,
    write: ([path, content]) => void files.set(folder + String(path), content),
    info: ([path]) => (files.has(String(path)) ? {} : null),
    // The shell's function returns nothing.
    readContents: ([path]) => void files.set(`file:///${String(path).replace('.zip', '/index.html')}`, ''),
  };
  const exec = (done: (value: unknown) => void, _: unknown, service: string, action: string, args: unknown[]) => {
    const value = answers[action]?.(args);
    // File actions are answered at once. Calls to other services are recorded for the checks
    // below, and their callback is not run.
    if (service === 'DeviceFiles') done(value ?? null);
    else calls.push([service, args[0]]);
  };
  const page = window as { cordova?: object };
  page.cordova = { exec, InAppBrowser: { open } };
  state.deviceOS = 'iOS';
  // The shell's event also reaches late listeners, so it is repeated.
  const ready = setInterval(() => document.dispatchEvent(new Event('deviceready')), 50);
  onTestFinished(() => {
    clearInterval(ready);
    delete page.cordova;
    state.deviceOS = 'Other';
  });

  for (const name of ['Ellery Flour', 'Harbour Oats', 'North Field Honey']) {
    play(name);
    // Nothing has to be closed first, because on a device `play` resolves as soon as the player is
    // open.
    (await find('.feedbackPopup [type=button]')).click();
  }
  // The film was played first, so its call comes first. Its argument is JSON text, unlike the
  // plain path that the PDF viewer gets.
  const [[player, [flow]], ...others] = calls as [[string, [flow: string]], ...typeof calls];
  const [brand] = (JSON.parse(flow) as PresentationFlow).PRES_FLOW.BRANDS;
  expect([player, brand!.DOCS[0]!.FILE_PATH]).toEqual(['PresentationPlayer', '/base/cache/downloads/files/_BR101.mp4']);
  expect(others).toContainEqual(['PdfViewer', 'data/app/base/cache/downloads/files/_BR102.pdf']);
  const first = 'file:///data/app/base/cache/downloads/files/_BR103/index.html';
  expect(open).toHaveBeenCalledWith(`dcdetPresentation.html?productName=${first}`, '_blank', 'location=no,toolbar=no');
});

test('only files of the folder are presentations', () => {
  const folder = '/base/cache/downloads/files/';
  const files = [`file:///data/app${folder}BR1/index.html`, `data/app${folder}BR1.mp4`];
  // Three of these contain the folder's text, so finding it somewhere in an address is not enough.
  const others = [
    `file:///data${folder}../../../../secret.html`,
    'file:///data/app/other/BR1.mp4',
    `javascript:/*${folder}*/alert(1)`,
    `https://example.org${folder}BR1.mp4`,
    '',
  ];
  expect([...files, ...others].filter(isPresentation)).toEqual(files);
});
