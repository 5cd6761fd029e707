import { beforeEach, expect, test, vi } from 'vitest';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { errorAnswer, MenuEntry, readProcessState, writeProcessWarning } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();
let suite: TestSuite;

beforeEach(() => {
  suite = startSession('OMAR');
  for (const name of ['month_end', 'stock_posting']) findObject(suite.company, name)!.duration = 150;
  new WallToWallPanel('Home').enter();
});
const find = (name: string) =>
  [...document.querySelectorAll('button')].findLast(
    (button) => (button.ariaLabel ?? button.textContent) === name && !button.closest('[inert]'),
  );
const press = async (name: string) => (await vi.waitFor(() => find(name) ?? expect.fail(`no button ${name}`))).click();
const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text));
const countRequests = (action: string) =>
  suite.requests.filter(({ url, body }) => (url + body).includes(`ACTION=${action}`)).length;

async function open(objName: string, presets: Record<string, string>): Promise<void> {
  await openScreen('editor', MenuEntry.of({ objName, objType: 'P', title: 'The process' }), { presets });
  await vi.waitFor(() => expect(document.querySelector('.form-fields')).not.toBeNull());
}
const closings = () => recordsOf(suite.company, 'month_end').length;

test('a process starts after a warning, waits for the push message and ends in its summary', async () => {
  await open('month_end', { month: '05' });
  await press('Finish');
  await shows('Nobody can post in May afterwards.');
  await press('Cancel');
  await shows('Not sent. Everything you have entered is still here');
  expect(closings()).toBe(0);
  await press('Finish');
  await press('OK');
  await shows('The process is running');
  await shows('Transaction Completed #ID ME-1001');
  expect(closings()).toBe(1);
  await press('Close');

  // The server notices the closed month only while the process runs.
  await open('month_end', { month: '05' });
  await press('Finish');
  await press('OK');
  await shows('This month is closed.');
  await press('OK');
  await shows('Not sent.');
  expect(document.querySelector('.form-fields')).not.toBeNull();
  await press('Abort');
});

test('a warning in place of the start is passed by the user, and the result is awaited', async () => {
  rewriteAnswers(suite, (_, request) =>
    request.includes('ACTION=start_process') ? errorAnswer({ type: 'W', message: 'Two pallets are blocked.' }) : null,
  );
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await shows('Two pallets are blocked.');
  await press('OK');
  await shows('The process is running');
  await shows('Transaction Completed #ID SP-1001');
  await press('Close');
});

test.each([
  ['behind the id of the editor', (text: string) => text],
  ['alone', (text: string) => text.replace(/^[^~<]*~/, '')],
])('when the line breaks, the end is asked for as soon as it stands again. The data come %s', async (_, rewrite) => {
  rewriteAnswers(suite, (text, request) => (request.includes('process_result') ? rewrite(text) : null));
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await shows('The process is running');
  suite.network = false;
  suite.breakSockets();
  await vi.waitFor(() => expect(recordsOf(suite.company, 'stock_posting')).toHaveLength(1));
  expect(document.querySelector('#summary-maincontainer')).toBeNull();
  suite.network = true;
  window.dispatchEvent(new Event('online'));
  await shows('Transaction Completed #ID SP-1001');
  expect(countRequests('start_process')).toBe(1);
  await press('Close');
});

test('when the line breaks, the user also learns that the process has failed', async () => {
  findObject(suite.company, 'stock_posting')!.check = () => [{ message: 'The stock is locked.' }];
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await shows('The process is running');
  suite.network = false;
  suite.breakSockets();
  await new Promise((resolve) => setTimeout(resolve, 300));
  suite.network = true;
  window.dispatchEvent(new Event('online'));
  await shows('The stock is locked.');
  await press('OK');
  await shows('Not sent.');
  await press('Abort');
});

test('a start whose answer is lost starts once', async () => {
  await open('stock_posting', { site: 'S002' });
  suite.try('half', { match: 'ACTION=start_process' });
  await press('Finish');
  await vi.waitFor(() => expect(recordsOf(suite.company, 'stock_posting')).toHaveLength(1));
  await shows('Transaction Completed #ID SP-1001');
  expect(countRequests('start_process')).toBe(1);
  await press('Close');
});

test('where the server cannot be asked whether it has begun, the user is told so, and the next try counts once', async () => {
  vi.spyOn(window, 'alert').mockReturnValue();
  await open('stock_posting', { site: 'S002' });
  const state = VeltoGlobal.getInstance();
  state.offline = true;
  await press('Finish');
  await shows('Not sent.');
  state.offline = false;
  suite.try('half', { match: 'ACTION=start_process' });
  suite.try('status500', { match: 'ACTION=process_result' });
  await press('Finish');
  await shows('It may have been carried out: please look first.');
  await press('Finish');
  await shows('Transaction Completed #ID SP-1001');
  expect(recordsOf(suite.company, 'stock_posting')).toHaveLength(1);
  await press('Close');
});

test('nobody waits for what the server has forgotten', async () => {
  findObject(suite.company, 'stock_posting')!.duration = 60_000;
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await shows('The process is running');
  const alert = vi.spyOn(window, 'alert').mockReturnValue();
  suite.company.openEditors.clear();
  suite.breakSockets();
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith(expect.stringContaining('look first whether')));
  await shows('It may have been carried out: please look first.');
  await press('Abort');
});

test('whose session ends while it runs is not led to start it twice', async () => {
  await open('stock_posting', {});
  const site = document.querySelector<HTMLInputElement>('[id="Detail1.1.site"]')!;
  site.value = 'S001';
  site.dispatchEvent(new Event('input', { bubbles: true }));
  await press('Finish');
  await shows('The process is running');
  VeltoGlobal.getInstance().setSignedIn(false);
  signIn(suite, 'OMAR');
  VeltoGlobal.getInstance().events.emit('started', VeltoGlobal.getInstance());
  await shows('It may have been done already: please look first.');
  await press('Abort');
  await press('OK');
});

test('nobody has to wait in front of it', async () => {
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await press('Keep working');
  expect(document.querySelector('.titleLabel')!.textContent).toBe('Home');
  await shows('The process has ended.');
  await press('Show');
  await shows('Transaction Completed #ID SP-1001');
  await press('Close');
  expect(document.querySelector('.titleLabel')!.textContent).toBe('Home');
});

test('a question that is open when the process ends stays in front of the summary', async () => {
  await open('stock_posting', { site: 'S001' });
  await press('Finish');
  await shows('The process is running');
  void VeltoAlertBox.getInstance().showAlert('Your session has expired.');
  await shows('Transaction Completed #ID SP-1001');
  const { x, y } = document.querySelector('#customAlertBox')!.getBoundingClientRect();
  expect(document.elementFromPoint(x + 20, y + 20)!.closest('dialog')!.id).toBe('customAlertBox');
  await press('OK');
  await press('Close');
});

test.each([
  [writeProcessWarning('Really, a~b?'), { state: 'warning', question: 'Really, a~b?' }],
  ["<?xml version='1.0'?><Process at='7' state='warning'>a &amp; b</Process>", { state: 'warning', question: 'a & b' }],
  ['<Process state="running"/>', { state: 'running' }],
  ['OMAR1~<Root><a>x~y</a></Root>', { state: 'ended', editorId: 'OMAR1', dataXml: '<Root><a>x~y</a></Root>' }],
])('the state of a process is read from %s', (text, state) => {
  expect(readProcessState(text)).toEqual(state);
});

test.each(['<Process state="runn', '<Process state="warning"><![CDATA[Really, a~b'])(
  'half a state of a process is none: %s',
  (text) => expect(() => readProcessState(text)).toThrow('only a part'),
);
