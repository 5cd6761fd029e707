/*
 * Drives the visit calendar in a real browser with keys, clicks and pointer events, against a
 * suite that holds the company's records in memory. The tests compare three things: what the page
 * shows, which requests the suite got, and what its records hold afterwards. Before each test a
 * new session starts with the same two visits, the dialogs answer by themselves, and the editor
 * only notes how it was opened. The calendar works asynchronously, so a test waits for a visible
 * effect before it goes on or checks that something did not happen. Faults are prepared with
 * `suite.try` just before the action that should meet them.
 */
import { cdp, userEvent } from 'vitest/browser';
import { beforeEach, expect, onTestFinished, test, vi, type Mock } from 'vitest';
import { findObject, headOf, newRow, recordsOf, writeRecord } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { defineScreen, VeltoGlobal } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { MenuEntry, writeCalendar, type Appointment } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { MVeltoOffline, sync, writeOfflineDataToFile } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { createCurrentEvent } from './exports.ts';
import { openCalendar } from './index.ts';

let suite: TestSuite;
/**
 * Notes the object name and the start values of each editor that the calendar opens.
 */
const editor = vi.fn();
let confirm: Mock<VeltoAlertBox['showConfirm']>;
let alert: Mock<VeltoAlertBox['showAlert']>;

/** Visits of a Monday and a Tuesday long gone, and nothing else. */
const visits = [
  ['PV-1', 'C1001', '06/05/2024 09:00:00', '06/05/2024 10:00:00'],
  ['PV-2', 'C1002', '07/05/2024 11:00:00', '07/05/2024 12:00:00'],
];
/**
 * Replaces all records of the object. To add one, the caller must pass the present ones along, as
 * the test with two months does.
 */
const keep = (objName: string, rows: Record<string, string>[]) => {
  const object = findObject(suite.company, objName)!;
  const saved = rows.map((values) => writeRecord(object, [newRow(1, 1, values, object.forms[0]!.key)]));
  suite.company.records.set(objName, saved);
};

beforeEach(() => {
  suite = startSession('MAYA');
  const rows = visits.map(([plan_no = '', cust_code = '', start_at = '', end_at = '']) => {
    // The calendar shows this name as the entry's title, so questions and messages speak of
    // "Customer PV-1".
    const cust_name = `Customer ${plan_no}`;
    return { plan_no, cust_code, cust_name, start_at, end_at, purpose: 'ORD', sales_pers: 'MAYA' };
  });
  keep('planned_visit', rows);
  const box = VeltoAlertBox.getInstance();
  confirm = vi.spyOn(box, 'showConfirm').mockResolvedValue(true);
  alert = vi.spyOn(box, 'showAlert').mockResolvedValue();
  // This mock is made once for all tests, so calls from the test before would still count.
  editor.mockClear();
  defineScreen('editor', async () => (entry, start) => {
    editor(entry.objName, start);
    return new WallToWallPanel('Editor');
  });
});

/**
 * Opens the calendar, by default at the week of Monday 6 May 2024 (months count from 0), and
 * closes it when the test ends. It returns without waiting for the visits, so each test waits for
 * the entry that it needs.
 */
async function open(view = 'Week', date = new Date(2024, 4, 6)): Promise<WallToWallPanel> {
  const entry = MenuEntry.of({ objName: 'visit_calendar', objType: 'C', title: 'Visits' });
  const screen = (await openCalendar(entry, { date })) as WallToWallPanel;
  onTestFinished(() => screen.close());
  screen.enter();
  await vi.waitFor(() => expect(button(view)).toBeTruthy());
  button(view).click();
  return screen;
}
/**
 * More than one page can be in the document, and those beside the current one are hidden by
 * `aria-hidden`. A search in the whole document could find an entry of another day or week.
 */
const page = () => document.querySelector('.cal-page:not([aria-hidden])')!;
/**
 * The "~" ends the key, so PV-1 does not find PV-1001. Without a match the result is null in spite
 * of the type, and tests rely on that to see that an entry is gone.
 */
const entryOf = (key: string) => page().querySelector<HTMLElement>(`[data-entry^="${key}~"]`)!;
/**
 * A button with an `aria-label` is found by that label and not by its text. The name must match as
 * a whole.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name)!;
const note = () => document.querySelector<HTMLElement>('.cal-notice')?.innerText ?? '';
/**
 * Counts from the start of the session, so a test expects totals, or compares with a count that it
 * took earlier.
 */
const sent = (action: string) => suite.requests.filter(({ body }) => body.includes(`ACTION=${action}`));
/**
 * Reads the stored record and not the page, so it tells whether a change has reached the server.
 */
const startOf = (key: string) =>
  recordsOf(suite.company, 'planned_visit')
    .map(headOf)
    .find(({ plan_no }) => plan_no === key)?.start_at;

test('a visit that was saved without a network shows as soon as it was sent', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  VeltoGlobal.getInstance().offline = true;
  const values = {
    cust_code: 'C1001',
    start_at: '08/05/2024 09:00:00',
    end_at: '08/05/2024 10:00:00',
    purpose: 'ORD',
  };
  const visit = new MVeltoOffline('planned_visit', 'MAYA1');
  // The visit has no key yet. The server gives it one when it is sent, which is why PV-1001 is
  // awaited below.
  visit.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
  await writeOfflineDataToFile(visit);
  await vi.waitFor(() => expect(note()).toContain('1 entry waits to be sent.'));
  VeltoGlobal.getInstance().offline = false;
  await sync();
  // Nothing on the page is pressed after the sync: the calendar has to load the new entry by
  // itself.
  await vi.waitFor(() => expect(entryOf('PV-1001')).toBeTruthy());
  expect(note()).toBe('');
});

test('keys move an entry and change its length; the user is asked, and a failed save leaves it as it was', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  entryOf('PV-1').focus();
  // The first question is answered with no, and those after it with yes, as set before each test.
  confirm.mockResolvedValueOnce(false);
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  expect(confirm.mock.lastCall).toEqual(['Are you sure you want to update the calendar entry"Customer PV-1"']);
  expect(sent('SAVE_DATA')).toHaveLength(0);

  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  // One press to the right moves the visit by a day, from 6 to 7 May, and keeps its time.
  await vi.waitFor(() => expect(startOf('PV-1')).toBe('07/05/2024 09:00:00'));
  // The entry is drawn anew after the save. The next key goes to whatever has the focus, so the
  // focus must have come back to the entry.
  await vi.waitFor(() => expect(document.activeElement).toBe(entryOf('PV-1')));
  suite.try('session', { match: 'ACTION=SAVE_DATA' });
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  // The move that was saved and the one that failed. The move that the user declined sent nothing.
  await vi.waitFor(() => expect(sent('SAVE_DATA')).toHaveLength(2));
  await vi.waitFor(() => expect(confirm.mock.lastCall![0]).toContain('Your session has expired.'));
  expect(startOf('PV-1')).toBe('07/05/2024 09:00:00');
});

test('keys reach a month, and go on into the next one', async () => {
  await open('Month');
  // Looks through all pages, hidden ones too, because the Tab key must find exactly one day in the
  // whole calendar.
  const stops = () => [...document.querySelectorAll<HTMLElement>('.cal-page [tabindex="0"]')];
  await vi.waitFor(() => expect(stops().map((stop) => stop.ariaLabel)).toEqual([expect.stringContaining('6 May')]));
  stops()[0]!.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(document.querySelector('.headerLabel-calendar')!.textContent).toBe('Tuesday 7 May');
  await userEvent.keyboard('{PageDown}');
  // From 7 May the key leads to the first day of the next month, not to 7 June. The focus has to
  // follow onto the new page.
  await vi.waitFor(() => expect(document.activeElement!.ariaLabel).toContain('1 Jun 2024'));
  expect(stops()).toEqual([document.activeElement]);
});

test('a finger that rests on an entry carries it, one that does not scrolls or swipes', async () => {
  await open('Day');
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  // Presses inside the entry, holds still for `rest` milliseconds, then moves once and lets go.
  // All events go to the element that was found at the start, even if the page is drawn anew
  // meanwhile.
  const pull = async (right: number, down: number, rest: number) => {
    const target = entryOf('PV-1');
    const { left, top } = target.getBoundingClientRect();
    const send = (type: string, x: number, y: number) =>
      target.dispatchEvent(
        new PointerEvent(type, { clientX: x, clientY: y, pointerId: 1, isPrimary: true, bubbles: true }),
      );
    send('pointerdown', left + 50, top + 10);
    await new Promise((resolve) => setTimeout(resolve, rest));
    send('pointermove', left + 50 + right, top + 10 + down);
    send('pointerup', left + 50 + right, top + 10 + down);
  };
  // Taken before the drag, so that the load which follows the save can be told from earlier ones.
  const requestCount = sent('GET_DATA').length;
  // After a rest of 400 milliseconds the entry is carried. 09:00 and 130 minutes give 11:10, and
  // the nearest quarter of an hour is 11:15.
  await pull(0, 130, 400);
  // 130 pixels are 130 minutes, which are rounded to quarters of an hour.
  await vi.waitFor(() => expect(startOf('PV-1')).toBe('06/05/2024 11:15:00'));
  // The calendar is drawn again from the server's new answer.
  await vi.waitFor(() => expect(sent('GET_DATA').length).toBeGreaterThan(requestCount));
  // The entry is replaced when the calendar is redrawn. The next pull measures its place, so it
  // has to wait until the calendar is no longer busy.
  await vi.waitFor(() => expect(document.querySelector('.calendarViewPanel[aria-busy=false]')).toBeTruthy());
  // The same kind of movement without a rest is a scroll, so no second question comes.
  await pull(0, 60, 0);
  expect(confirm).toHaveBeenCalledOnce();
  // Mostly sideways and without a rest, this is a swipe to the left: it turns to the next day, 7
  // May, which has PV-2.
  await pull(-250, 10, 0);
  await vi.waitFor(() => expect(entryOf('PV-2')).toBeTruthy());
  // None of the three pulls may count as a click on the entry as well.
  expect(editor).not.toHaveBeenCalled();
});

test('a deletion is asked for once, whatever is refreshed after it', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  entryOf('PV-1').focus();
  confirm.mockResolvedValueOnce(false);
  await userEvent.keyboard('{Delete}');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  await userEvent.keyboard('{Delete}');
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeFalsy());
  button('Synchronise').click();
  await vi.waitFor(() => expect(sent('GET_DATA').length).toBeGreaterThan(2));
  // The refresh after the deletion must not send it a second time.
  expect(sent('DEL_TRAN')).toHaveLength(1);
  // The request that loads the calendar must not carry the deleted entry's key along.
  expect(sent('GET_DATA').at(-1)!.body).not.toMatch(/id=|pkValues/);
  await vi.waitFor(() => expect(alert).toHaveBeenCalledExactlyOnceWith('Syncing data complete'));
  suite.try('status500', { match: 'GET_DATA' });
  button('Synchronise').click();
  await vi.waitFor(() => expect(note()).toContain('The calendar of May 2024 could not be loaded.'));
  // Still the one message from the first synchronisation: a load that failed is not reported as
  // complete.
  expect(alert).toHaveBeenCalledOnce();
});

test('a month that could not be loaded says so as long as it shows, whatever other months answer', async () => {
  suite.try('status500', { match: 'GET_DATA' });
  await open('Month');
  const fault = 'The calendar of May 2024 could not be loaded.';
  await vi.waitFor(() => expect(note()).toContain(fault));
  button('Next').click();
  await vi.waitFor(() => expect(sent('GET_DATA')).toHaveLength(2));
  // The fault belongs to May, so it goes while June shows.
  await vi.waitFor(() => expect(note()).toBe(''));
  suite.try('never', { match: 'GET_DATA' });
  button('Previous').click();
  // May is loaded again on the way back, but until an answer comes the old fault still holds and
  // must be shown.
  await vi.waitFor(() => expect(note()).toContain(fault));
});

test('after a lost answer the calendar shows what the server has done', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  // The real method has to be kept before it is replaced, or the replacement would call itself.
  const answer = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    // The server does its work first, and only then is the answer lost. So the record is deleted
    // although the calendar sees a failure.
    const whole = await answer(request);
    if (new TextDecoder().decode(request.body as Uint8Array).includes('DEL_TRAN')) throw new TypeError('lost');
    return whole;
  });
  entryOf('PV-1').focus();
  await userEvent.keyboard('{Delete}');
  await vi.waitFor(() => expect(sent('DEL_TRAN')).toHaveLength(1));
  // The calendar cannot know from the failure whether the visit was deleted, so it has to show the
  // server's state and not put the entry back.
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeFalsy());
});

test('a refused change is told as such, whatever word the server has for it', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  entryOf('PV-1').focus();
  suite.try('no', { match: 'ACTION=SAVE_DATA' });
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  await vi.waitFor(() =>
    expect(alert).toHaveBeenCalledWith(expect.stringMatching(/^Customer PV-1 could not be moved\./)),
  );
  suite.try('no', { match: 'ACTION=SUBMIT_PLAN' });
  // Sets the count back to zero for the loop below, and has the user decline once. The general yes
  // stays in force after that.
  confirm.mockClear().mockResolvedValueOnce(false);
  // The first round ends with a no, so the second still finds no request. Its yes then sends the
  // plan, which the server refuses.
  for (const times of [1, 2]) {
    expect(sent('SUBMIT_PLAN')).toHaveLength(0);
    // The button does nothing until the work before has ended.
    await vi.waitFor(() => {
      button('Submit plan').click();
      expect(confirm).toHaveBeenCalledTimes(times);
    });
  }
  await vi.waitFor(() =>
    expect(alert).toHaveBeenCalledWith(expect.stringMatching(/^The plan could not be submitted\./)),
  );
});

test('a spreadsheet is made of a new answer only', async () => {
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  // Prepared only after the entries show. The page then has data that could be exported, and the
  // test proves that it is not used in place of a new answer.
  suite.try('status500', { match: 'GET_DATA' });
  button('Export').click();
  await vi.waitFor(() => expect(button('Spreadsheet')).toBeTruthy());
  button('Spreadsheet').click();
  const text = 'Nothing was exported, because the calendar could not be loaded.';
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith(text));
  // The download must not even be asked for once the load has failed.
  expect(suite.requests.some(({ url }) => url.includes('CalendarDownloadServlet'))).toBe(false);
});

test('a confirmed plan can be read, and stays as it is', async () => {
  // The plan is found by user and month, and the state Y makes it a confirmed one. Both visits of
  // May fall under it.
  keep('visit_plan', [{ plan: 'MAYA 2024-05', state: 'Y' }]);
  await open();
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  entryOf('PV-1').focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await vi.waitFor(() => expect(alert).toHaveBeenLastCalledWith('You cannot edit confirmed plan'));
  await userEvent.keyboard('{Delete}');
  await vi.waitFor(() => expect(alert).toHaveBeenLastCalledWith('Confirmed plan cannot be deleted'));
  // A click still opens the visit, but only for viewing, with the reason as a notice.
  entryOf('PV-1').click();
  const notice = 'You cannot edit confirmed plan';
  await vi.waitFor(() =>
    expect(editor).toHaveBeenCalledWith('planned_visit', { mode: 'V', isViewOnly: true, keyValues: 'PV-1:', notice }),
  );
  expect([...sent('SAVE_DATA'), ...sent('DEL_TRAN')]).toEqual([]);
});

test('in a week of two months each visit belongs to the plan of its own month', async () => {
  keep('visit_plan', [{ plan: 'MAYA 2024-05', state: 'Y' }]);
  // Tuesday 30 April lies in the same week as 1 May but in another month, and only the plan of May
  // is confirmed.
  const values = { cust_code: 'C1001', start_at: '30/04/2024 09:00:00', end_at: '30/04/2024 10:00:00' };
  const rows = recordsOf(suite.company, 'planned_visit').map(headOf) as Record<string, string>[];
  // Later values win: the new visit takes most of its fields from the first one, then its own
  // customer and times, and last its own key.
  keep('planned_visit', [...rows, { ...rows[0], ...values, plan_no: 'PV-3' }]);
  await open('Week', new Date(2024, 4, 1));
  await vi.waitFor(() => expect(entryOf('PV-3')).toBeTruthy());
  // A rule that looked only at the plan of the week's chosen day, 1 May, would open this visit for
  // viewing.
  entryOf('PV-3').click();
  await vi.waitFor(() => expect(editor).toHaveBeenCalledWith('planned_visit', expect.objectContaining({ mode: 'E' })));
});

/** Puts the browser into a time zone until the test ends. */
async function moveTo(zone: string): Promise<void> {
  // Uses the browser's debugging protocol, because a page cannot change its own time zone.
  const browser = cdp() as { send(method: string, parameters: object): Promise<unknown> };
  const setZone = (timezoneId: string) => browser.send('Emulation.setTimezoneOverride', { timezoneId });
  await setZone(zone);
  // The override would otherwise outlast the test and shift the dates of those after it.
  onTestFinished(async () => void (await setZone('')));
}

test('an exported visit keeps its time in the night in which clocks change', async () => {
  // Has to come before the dates are made, since `new Date` with separate parts reads them in the
  // current zone.
  await moveTo('Europe/Berlin');
  const save = vi.spyOn(DeviceFileUtil, 'saveForUser').mockResolvedValue();
  // Clocks go from 02:00 to 03:00 in this night. 01:30 is one hour ahead of UTC, so 00:30Z, and
  // 03:30 is two hours ahead, so 01:30Z. The visit lasts one hour, not two.
  const [start, end] = [new Date(2027, 2, 28, 1, 30), new Date(2027, 2, 28, 3, 30)];
  const visit = { id: 'PV-1', title: 'Visit', location: '', start, end, allDay: false } as Appointment;
  await createCurrentEvent([visit], 'Visits');
  const text = await save.mock.lastCall![0].text();
  expect(text).toContain('DTSTART:20270328T003000Z\r\nDTEND:20270328T013000Z');
});

test('a second export doubles nothing in the device’s calendar, which asks for the permission once', async () => {
  const events: string[] = [];
  type Answer = (value?: unknown) => void;
  const calendar = {
    requestReadWritePermission: vi.fn((done: Answer) => done()),
    createCalendar: (_: string, done: Answer) => done(),
    // An event counts as present if its title is, whatever place and times are asked for.
    findEvent: (title: string, _a: string, _b: string, _c: Date, _d: Date, done: Answer) =>
      done(events.filter((event) => event === title)),
    createEventInNamedCalendar(title: string, ...rest: unknown[]) {
      // After the title come five more values, then the callback for success and the one for
      // failure. So `rest[5]` reports success and `rest[6]` a fault.
      if (title === 'Full') return (rest[6] as Answer)('full');
      events.push(title);
      (rest[5] as Answer)();
    },
  };
  vi.stubGlobal('cordova', { exec: vi.fn() });
  vi.stubGlobal('plugins', { calendar });
  onTestFinished(() => void vi.unstubAllGlobals());
  // The event is repeated because a single one could fire before anything listens for it.
  const ready = setInterval(() => document.dispatchEvent(new Event('deviceready')), 20);
  const visits = ['Mill', 'Shop', 'Full'].map(
    (title) => ({ title, location: '', start: new Date(), end: new Date() }) as Appointment,
  );
  // The result names the visits that could not be entered. One failure does not keep the others
  // out.
  expect(await createCurrentEvent(visits, 'Visits')).toEqual(['Full']);
  clearInterval(ready);
  // Three visits were exported, but the permission was asked for only once.
  expect(calendar.requestReadWritePermission).toHaveBeenCalledOnce();
  await createCurrentEvent(visits, 'Visits');
  // The second export finds both titles and adds neither again.
  expect(events).toEqual(['Mill', 'Shop']);
});

test('on a day without a midnight a press at 10:00 means 10:00, and the days after it have their visits', async () => {
  // In this zone the clocks go from 00:00 to 01:00 on 8 September 2024, so that day begins at
  // 01:00.
  await moveTo('America/Santiago');
  const rows = recordsOf(suite.company, 'planned_visit').map(headOf) as Record<string, string>[];
  const [start_at, end_at] = ['09/09/2024 09:00:00', '09/09/2024 10:00:00'];
  keep('planned_visit', [{ ...rows[0], start_at, end_at } as Record<string, string>]);
  await open('Day', new Date(2024, 8, 8));
  await vi.waitFor(() => expect(document.querySelector('.calendarViewPanel[aria-busy=false]')).toBeTruthy());
  const turn = (key: string) => page().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  turn('PageDown');
  // The visit is on 9 September. It would be missed if the missing hour made the calendar count
  // its days wrongly.
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  turn('PageUp');
  await vi.waitFor(() => expect(page().textContent).toContain('8 Sep'));
  // The test before ends with a drag, after which clicks count only from the next press.
  window.dispatchEvent(new Event('pointerdown'));
  const column = page().querySelector('.cal-day')!;
  const { left, top } = column.getBoundingClientRect();
  // One pixel is one minute, so the press lies at 10:05. `detail: 2` makes it the second click of
  // a double click.
  const at = { clientX: left + 20, clientY: top + 10 * 60 + 5, bubbles: true, detail: 2, pointerType: 'mouse' };
  column.dispatchEvent(new PointerEvent('click', at));
  // Ten hours counted from the day's real beginning at 01:00 would give 11:00, so the calendar has
  // to go by the clock.
  const presets = expect.objectContaining({ start_at: '08/09/2024 10:00:00' });
  await vi.waitFor(() => expect(editor).toHaveBeenCalledWith('planned_visit', expect.objectContaining({ presets })));
});

test('a phone that has slept over night shows the new day', async () => {
  // Only `Date` is replaced. The timers stay real, because `vi.waitFor` and the calendar need them
  // to go on.
  vi.useFakeTimers({ now: new Date(2024, 4, 6, 20), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await open('Day');
  await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
  vi.setSystemTime(new Date(2024, 4, 7, 8));
  // The clock has jumped from the evening to 08:00 of the next day, and this event is the only
  // sign that the calendar gets of it.
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(entryOf('PV-2')).toBeTruthy());
  expect(entryOf('PV-1')).toBeNull();
});

test('without the right to look an entry does not open; an empty answer leaves the rights that were told last', async () => {
  const answer = suite.answer.bind(suite);
  // Read anew at each request, so a later assignment changes what the server tells next.
  let rights = '<Actions><action id="E"/></Actions>';
  vi.spyOn(suite, 'answer').mockImplementation((request) =>
    request.url.includes('editorObjName')
      ? Promise.resolve({ status: 200, type: 'text/xml', body: rights })
      : answer(request),
  );
  const openFirst = async () => {
    await open();
    await vi.waitFor(() => expect(entryOf('PV-1')).toBeTruthy());
    entryOf('PV-1').click();
  };
  await openFirst();
  await vi.waitFor(() => expect(editor.mock.lastCall?.[1]).toMatchObject({ mode: 'E' }));
  // The server does not tell a new session what the user may do.
  signIn(suite, 'MAYA');
  // An answer without content says nothing about rights, so the E from the session before still
  // holds.
  rights = '';
  // Without this, `lastCall` would still hold the editor of the first round and the check would
  // pass at once.
  editor.mockClear();
  await openFirst();
  await vi.waitFor(() => expect(editor.mock.lastCall?.[1]).toMatchObject({ mode: 'E' }));
  signIn(suite, 'MAYA');
  // This list is empty but present, so it does take the rights away, unlike the answer without
  // content.
  rights = '<Actions></Actions>';
  editor.mockClear();
  await openFirst();
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith('You are not authorized user to view transaction.'));
  expect(editor).not.toHaveBeenCalled();
});

test('without a network the calendar is as it was last seen, what cannot be read is told', async () => {
  // This first visit to the month leaves the copy that is shown later without a network.
  const first = await open('Month');
  await vi.waitFor(() => expect(document.body.innerText).toContain('Customer PV-1'));
  first.close();
  // A new session, so the entries cannot come from what the first one still had loaded.
  signIn(suite, 'MAYA');
  suite.network = false;
  await open('Month');
  await vi.waitFor(() => expect(note()).toContain('The calendar is as you last saw it.'));
  // The day's button names its date and number of entries, and pressing it lists them below the
  // month.
  button('Monday 6 May 2024, 1 entry').click();
  expect(document.querySelector('.moreDataContainer')!.textContent).toContain('Customer PV-1');
  suite.network = true;
  const body = writeCalendar({ entries: [{ title: 'Fair', start: 'soon' }] });
  // Holds for one answer only, so the request that follows the button is the one to get the entry
  // with the bad date.
  vi.spyOn(suite, 'answer').mockResolvedValueOnce({ status: 200, type: 'text/xml', body });
  button('Try again').click();
  // The bad entry is left out, and the notice names its title and the value that could not be
  // read.
  await vi.waitFor(() => expect(note()).toMatch(/^Left out: Fair: "soon" is not a date/));
});
