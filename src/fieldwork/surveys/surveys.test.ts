/*
 * Drives the survey screens in a browser page against a simulated suite, and checks both what the
 * user sees and which records reach the company's data. Each test gets a new session, in which
 * confirmations are answered with no unless the test says otherwise. Most screen tests open an
 * assessment through its list, type through the shared helpers and wait for the document to
 * change. The others show markup in a bare SurveyPage or call the functions that read and write
 * forms directly.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { headOf, recordsOf, rowsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { markWorkClosed, openScreen, VeltoGlobal } from '../../base/index.ts';
import { decodeAnswer, MenuEntry, readSummaryTiles, writeSummaryTiles, writeSurveyForm } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  keepUnfinished,
  listWaiting,
  MVeltoOffline,
  navigateToEditor,
  performOfflineDelete,
  sync,
  unfinishedTransactions,
  writeOfflineDataToFile,
} from '../../offline/index.ts';
import { deviceValue, removeCopies } from '../../storage/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { SurveyDrafts } from './drafts.ts';
import { SummaryPeriod } from './page/dates.ts';
import { SurveyPage } from './page/page.ts';
import { SurveySearch } from './page/search.ts';
import { expectPlainPage } from './requests.ts';

/**
 * Replaced before each test, so helpers must read it when they are called and not keep a copy.
 */
let suite: TestSuite;
contribute();
const box = () => VeltoAlertBox.getInstance();

beforeEach(() => {
  suite = startSession('MAYA');
  // The default answer is no, so a step that asks before it drops something leaves it in place
  // until a test answers yes.
  vi.spyOn(box(), 'showConfirm').mockResolvedValue(false);
  vi.spyOn(box(), 'showAlert').mockResolvedValue();
  // Waiting transactions are deleted after each test, or they would be counted by the next one.
  // The answer is set to yes first, so that a question cannot keep one of them.
  onTestFinished(async () => {
    vi.spyOn(box(), 'showConfirm').mockResolvedValue(true);
    for (const transaction of await listWaiting()) await performOfflineDelete(transaction);
  });
});

const rows = () => [...document.querySelectorAll<HTMLElement>('.surveyRow')];
/**
 * Clicks the last visible match, and throws if there is none. Inside vi.waitFor that makes it try
 * again until the button or panel has been drawn.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, [role=button]')]
    .filter((one) => one.checkVisibility() && one.textContent!.includes(name))
    .at(-1)!
    .click();
/**
 * Sets the value by script, which fires no events of its own, so input and change are sent by
 * hand. They bubble, so listeners on an ancestor hear them too.
 */
const type = (field: Element | null, text: string) => {
  Object.assign(field!, { value: text });
  for (const name of ['input', 'change']) field!.dispatchEvent(new Event(name, { bubbles: true }));
};
const answered = () => recordsOf(suite.company, 'emp_survey').filter((record) => headOf(record).survey_id === 'COACH');

/** Opens the assessment of four questions from its list. */
async function openCoaching(): Promise<void> {
  // Puts a screen beneath the list, so that there is one to go back to.
  new WallToWallPanel('Menu').enter();
  await openScreen('survey', MenuEntry.of({ objName: 'emp_survey', objType: 'S' }));
  await vi.waitFor(() => press('Joint visit'));
  // The rows alone are not enough: the page counts as ready when each of the four questions has
  // its slider.
  await vi.waitFor(() => expect(document.querySelectorAll('.surveyRow .noUi-target')).toHaveLength(4));
}
/**
 * Answers the four questions with 5, 6, 7 and 8, which the tests below rely on: the second answer
 * is "6".
 */
const fill = () => rows().forEach((row, index) => type(row.querySelector('.result'), String(index + 5)));

test('what is missing is said at its question; a failed finish frees the page, and the survey arrives once', async () => {
  await openCoaching();
  press('Finish');
  // Notes marked as answered are left out, so the list is empty once each question has a value,
  // even if the notes are still in the document.
  const notes = () => [...document.querySelectorAll('.survey-missing:not(.survey-answered)')];
  expect(notes().map(({ textContent }) => textContent)).toEqual(
    [1, 2, 3, 4].map((number) => `Please Enter Result for question ${number}.`),
  );
  fill();
  expect(notes()).toEqual([]);
  // 5 + 6 + 7 + 8 is 26, and 26 of 40 possible points is 65.0%.
  expect(document.querySelector('.survey-total')!.textContent).toBe('Total 26, on average 65.0%');
  suite.try('status500', { match: 'VeltoSurvey' });
  press('Finish');
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith(expect.stringContaining('status 500')));
  // The second press comes before the first can have been answered. Only one more record may
  // result from both, and from the failed finish before them.
  press('Finish');
  press('Finish');
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).toMatchObject({ title: 'Assesment' }));
  expect(answered()).toHaveLength(3);
  expect(rowsOf(answered().at(-1)!, 2).map(({ values }) => values.result)).toEqual(['5', '6', '7', '8']);
});

test('numbers are typed as people write them; what is refused leaves the answer before', async () => {
  await openCoaching();
  const field = rows()[0]!.querySelector<HTMLInputElement>('.result')!;
  const part = () => rows()[0]!.querySelector<HTMLInputElement>('.result_pers')!.value;
  // Each text is typed over the result of the one before, so the order matters. "4," is kept as an
  // unfinished number that still counts as 4, "4,6" is rounded to 5, "12" is refused and leaves
  // the 5, and an empty text clears the answer.
  const shown = ['abc', '4', '4,', '4,6', '12', ''].map((text) => {
    type(field, text);
    return [field.value, part()];
  });
  expect(shown).toEqual([
    ['', ''],
    ['4', '40.0%'],
    ['4,', '40.0%'],
    ['5', '50.0%'],
    ['5', '50.0%'],
    ['', ''],
  ]);
});

test('answers of an earlier time are there again, and are not dropped without a question', async () => {
  await openCoaching();
  fill();
  press('Back');
  await vi.waitFor(() => press('Joint visit'));
  await vi.waitFor(() => expect(rows()[1]?.querySelector<HTMLInputElement>('.result')?.value).toBe('6'));
  press('Cancel');
  // The confirmation is answered with no here, so the four rows must stay. Only the second Cancel,
  // answered with yes, returns to the list, where the missing note shows that the draft is gone.
  await vi.waitFor(() => expect(box().showConfirm).toHaveBeenCalledOnce());
  expect(rows()).toHaveLength(4);
  vi.mocked(box().showConfirm).mockResolvedValue(true);
  press('Cancel');
  await vi.waitFor(() => expect(document.querySelector('.survey-panel')).toBeTruthy());
  await vi.waitFor(() => expect(document.querySelector('.survey-note')).toBeNull());
});

test('a survey arrives once when the app is killed before the answer, and the user finishes it again', async () => {
  await openCoaching();
  fill();
  const count = answered().length;
  // Bound before the spy is set, so that the mock below can still reach the real method without
  // calling itself.
  const answer = suite.answer.bind(suite);
  // The suite handles the request in full, but the app receives XML that breaks off in the middle.
  // The record is therefore stored while the app must take the finish as failed.
  const spy = vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    await answer(request);
    return { status: 200, type: 'text/xml', body: '<Root><Detail>Succ' };
  });
  press('Finish');
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalled());
  spy.mockRestore();
  await openCoaching();
  await vi.waitFor(() => expect(rows()[1]?.querySelector<HTMLInputElement>('.result')?.value).toBe('6'));
  press('Finish');
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).toMatchObject({ title: 'Assesment' }));
  // The count was taken before the first finish, so one more record means that the repeated
  // sending added nothing.
  expect(answered()).toHaveLength(count + 1);
});

test('a survey may come as a whole web page; another page in its place is not taken for one, nor kept', async () => {
  const answer = suite.answer.bind(suite);
  const wrap = (markup: string) =>
    `<!DOCTYPE html>\r\n<html><head><title>Survey</title></head><body>${markup}</body></html>`;
  // Only the answers to GETSURVEY are wrapped as whole pages; the list and the other requests pass
  // unchanged.
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const whole = await answer(request);
    return request.url.includes('GETSURVEY') ? { ...whole, body: wrap(String(whole.body)) } : whole;
  });
  suite.try('page', { match: 'GETSURVEY' });
  new WallToWallPanel('Menu').enter();
  await openScreen('survey', MenuEntry.of({ objName: 'emp_survey', objType: 'S' }));
  await vi.waitFor(() => press('Joint visit'));
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith(expect.stringContaining('A web page came')));
  // Opens the same survey again after the foreign page was refused. This would fail if that page
  // had been kept as the last answer.
  await openCoaching();
});

test('the tiles of a summary show the figures of the last question', async () => {
  const summary = new SurveyPage('');
  onTestFinished(() => summary.dispose());
  await summary.show('<table id="apprSpecTable"></table>', {});
  const answers = ['Late', 'Current'].map((Question) => writeSummaryTiles([{ Question, Average: '1' }]));
  // The first request takes "Late" and waits 200 ms because one answer is left; the second takes
  // "Current" and returns at once. The older figures thus arrive last and must not replace the
  // newer ones.
  vi.spyOn(suite, 'answer').mockImplementation(async () => {
    const body = answers.shift()!;
    if (answers.length) await new Promise((resolve) => setTimeout(resolve, 200));
    return { status: 200, type: 'text/xml', body };
  });
  const { getAssesseeInfo } = new SummaryPeriod(() => summary, 'emp_survey_summary');
  await Promise.all([getAssesseeInfo(), getAssesseeInfo()]);
  expect(summary.element.textContent).toBe('1Current');
});

test('the page of another network is not taken for an amount', () => {
  // A whole page with an input is what expectPlainPage refuses. A whole page without a field
  // passes, as the amount in the summary test below does.
  const signInPage = '<html><body>Welcome <input name="room"></body></html>';
  expect(() => expectPlainPage(signInPage)).toThrow('The network may want you to sign in');
});

test('a tile of a summary without a colour has that of the one before', () => {
  const tiles = writeSummaryTiles([{ Question: 'Late', Color: 'red' }, { Question: 'Current' }]);
  expect(readSummaryTiles(tiles).map(({ colour }) => colour)).toEqual(['red', 'red']);
});

test('what was typed into a summary is there after another sign-in, also when the server has a new build', async () => {
  // The amount may come as a whole page.
  rewriteAnswers(suite, (amount, request) =>
    request.includes('PreviousAmount') ? `<!DOCTYPE html><html><body>${amount}</body></html>` : null,
  );
  const openSummary = async () => {
    new WallToWallPanel('Menu').enter();
    await openScreen('surveySummary', MenuEntry.of({ objName: 'emp_survey_summary', objType: 'S' }));
    await vi.waitFor(() => press('Joint visit'));
    await vi.waitFor(() => page.getByText('Maya', { exact: true }).last().click());
    await vi.waitFor(() => expect(agreed()).not.toBeNull());
  };
  // Looks the field up on each call, because opening the summary again draws a new one.
  const agreed = () => document.querySelector<HTMLTextAreaElement>('.survey-page textarea');
  await openSummary();
  // The amount was wrapped in a whole page above, so this text shows that such a page is accepted
  // when it has no field.
  await expect.element(page.getByText('Total of the first assessment: 27')).toBeVisible();
  // The app is killed before the user has left the field.
  agreed()!.value = 'Two visits a week';
  // Only input is sent, without change, as when the user is still in the field. The draft must be
  // stored from this event alone.
  agreed()!.dispatchEvent(new Event('input', { bubbles: true }));
  await new SurveyDrafts('emp_survey_summary').begunIds;
  await removeCopies();
  signIn(suite, 'MAYA');
  await openSummary();
  expect(agreed()!.value).toBe('Two visits a week');
});

test('without a network a survey waits, can be gone on with, also after a kill, and is sent once', async () => {
  await deviceValue('emp_survey_OFFLINE-OBJTYPE').save('S');
  await openCoaching();
  // Both sides are switched: the simulated suite stops answering, and the app is told that it is
  // offline.
  suite.network = false;
  VeltoGlobal.getInstance().offline = true;
  fill();
  press('Finish');
  await vi.waitFor(async () => expect(await listWaiting()).toHaveLength(1));
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).toMatchObject({ title: 'Assesment' }));
  // The last child of a panel is its note if it has one, and otherwise the period. So [period,
  // 'Waiting'] means that only the second survey carries a mark.
  const marks = () => [...document.querySelectorAll('.survey-panel')].map((panel) => panel.lastChild!.textContent);
  const period = expect.stringMatching(/^Effective/);
  await vi.waitFor(() => expect(marks()).toEqual([period, 'Waiting']));
  const openWaiting = async (answer: string) => {
    await navigateToEditor((await listWaiting())[0]!);
    await vi.waitFor(() => expect(rows()[1]?.querySelector<HTMLInputElement>('.result')?.value).toBe(answer));
  };
  // "6" is what the finished survey holds. The "9" typed next is an unfinished change, which must
  // survive the closing of the screen without replacing the waiting form.
  await openWaiting('6');
  type(rows()[1]!.querySelector('.result'), '9');
  // The app ends before the user has finished.
  (VeltoGlobal.getInstance().currentScreen as WallToWallPanel).close();
  await openWaiting('9');
  // Yes is given for this one question only. It drops the unfinished "9", so the survey opens with
  // "6" again.
  vi.mocked(box().showConfirm).mockResolvedValueOnce(true);
  press('Cancel');
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).not.toMatchObject({ title: 'Joint visit' }));
  await openWaiting('6');
  type(rows()[1]!.querySelector('.result'), '9');
  press('Finish');
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).not.toMatchObject({ title: 'Joint visit' }));
  // Finishing a waiting survey again replaces its transaction; a second one would send the survey
  // twice.
  expect(await listWaiting()).toHaveLength(1);
  suite.network = true;
  VeltoGlobal.getInstance().offline = false;
  // The second run must find nothing left to send.
  await sync();
  await sync();
  expect(await listWaiting()).toHaveLength(0);
  await vi.waitFor(() => expect(marks()).toEqual([period, period]));
  // Three records are expected, as after a single finish with a network. The last "9" is the
  // answer typed into the waiting survey, not the "6" from before.
  expect(answered().map((record) => rowsOf(record, 2)[1]!.values.result)).toEqual(['6', '9', '9']);
});

test('changes to a waiting survey that has closed meanwhile stay until the user discards them', async () => {
  await deviceValue('emp_survey_OFFLINE-OBJTYPE').save('S');
  const survey = new MVeltoOffline('emp_survey', 'MAYA1');
  const answers = [{ name: 'Detail1.1.survey_id', value: 'CLOSED' }];
  survey.setForm('3.1', writeSurveyForm({ objName: 'emp_survey', answers, withId: true }));
  const waiting = await writeOfflineDataToFile(survey);
  keepUnfinished(survey, { objType: 'S', title: 'Closed', key: '' });
  markWorkClosed('MAYA1');
  // The question is answered with no, so the changes stay listed as unfinished. After a yes the
  // call still rejects, but with other words, and the changes are gone.
  await expect(navigateToEditor(waiting)).rejects.toThrow('not sent before you discard');
  expect(unfinishedTransactions().subjects).toEqual(['MAYA1']);
  vi.mocked(box().showConfirm).mockResolvedValue(true);
  await expect(navigateToEditor(waiting)).rejects.toThrow('can still be sent');
  expect(unfinishedTransactions().subjects).toEqual([]);
});

test('a page writes the option that was chosen, runs its own functions only, and keeps its values', async () => {
  const page = new SurveyPage('');
  onTestFinished(() => page.dispose());
  document.body.append(page.element);
  const follow = vi.fn();
  const option = (value: string) => `<input type="radio" name="Detail2.1.result" isReq="true" value="${value}">`;
  // One value contains a comma itself, so the stored text "Old, torn,New" cannot simply be split
  // at its commas: it must check two boxes, not three.
  const boxes = ['Clean', 'Old, torn', 'New'].map(
    (value) => `<input type="checkbox" name="Detail2.4.result" value="${value}">`,
  );
  // Only follow is handed to the page. The calls of alert and constructor in the handler, and the
  // script element, must have no effect, while the escaped quote must reach follow as "it's".
  const markup = `${option('Yes')}${option('No')}<input name="Detail2.2.result" id="Detail2.2.result"
    onkeyup="follow('it\\'s', 7, this.value); alert(1); constructor('x')"><script>alert(2)</script>
    <form action="/x"><input type="checkbox" name="Detail2.3.result" value="a" checked></form>${boxes.join('')}
    <input name="reviewer" isReq="true">`;
  await page.show(
    markup,
    { follow },
    new Map([
      ['Detail2.2.result', 'before'],
      ['Detail2.4.result', 'Old, torn,New'],
    ]),
  );
  // The two radio buttons share a name and count as one question, so they give one message between
  // them.
  expect(page.missing.map(({ message }) => message)).toEqual(['Please Enter result.', 'Please Enter reviewer.']);
  // Sets the state without an event. The page must therefore read its fields anew whenever missing
  // or answers is asked for.
  page.findAll('[value=No]')[0]!.checked = true;
  type(page.find('reviewer'), 'OMAR');
  expect(page.missing).toEqual([]);
  type(page.find('Detail2.2.result'), 'Łuk');
  expect(page.answers.map(({ name, value }) => [name, value])).toEqual([
    ['Detail2.1.result', 'No'],
    ['Detail2.2.result', 'Łuk'],
    ['Detail2.3.result', 'a'],
    ['Detail2.4.result', 'Old, torn,New'],
    ['reviewer', 'OMAR'],
  ]);
  // No keyup was sent, only input and change, yet follow runs, and just once. The 7 arrives as a
  // number and this.value as the text typed last.
  expect(follow.mock.calls).toEqual([["it's", 7, 'Łuk']]);
  expect(window.alert).not.toHaveBeenCalled();
});

test('fields of a second form on the page are no answers', async () => {
  const page = new SurveyPage('');
  const field = (name: string) => `<input name="${name}" isReq="true" value="">`;
  await page.show(`<form>${field('a')}</form><form>${field('b')}</form>`, {});
  // Both fields are required and empty, but only the one in the first form is listed and reported
  // as missing.
  expect([page.answers.map(({ name }) => name), page.missing.length]).toEqual([['a'], 1]);
  page.dispose();
});

test.each(['01/06/2026', '01-Jun-2026', '01-06-2026', '01-06-26', '1/6/2026'])(
  'the period of a summary may begin on %s, and is sent in that form',
  async (from) => {
    const page = new SurveyPage('');
    onTestFinished(() => page.dispose());
    document.body.append(page.element);
    await page.show('<div id="dateslider_1"></div><input id="from"><input id="to">', {});
    // With a single group in the pattern, "$12" means group 1 followed by a 2. "01/06/2026"
    // becomes "02/06/2026", and "1/6/2026" becomes "2/6/2026".
    const to = from.replace(/^(0?)1/, '$12');
    await new SummaryPeriod(() => page, 'x').dateSlider('01/01/2026', '', from, to, 'from', 'to', '1');
    const values = ['from', 'to'].map((id) => page.find(id)!.value);
    // Single digits are padded, so "1/6/2026" is sent as "01/06/2026"; the other spellings stay as
    // they came. The visible inputs show day, month and year with slashes in each case.
    expect(values).toEqual([from, to].map((text) => text.replace(/\b\d\b/g, '0$&')));
    const shown = page.findAll<HTMLInputElement>('input:not([type=hidden])').map(({ value }) => value);
    expect(shown).toEqual(['01/06/2026', '02/06/2026']);
  },
);

test('the form that is sent: rows by their order, contexts by their numbers, values by their codes', () => {
  const answers = [
    { name: 'Detail2.5.a', value: 'a&b <c> Ł' },
    { name: 'Detail2.6.b', value: '' },
    { name: 'Detail2.5.c', value: '1' },
    { name: 'Detail4.1.d', value: 'never' },
    { name: 'scope_context.2.x', value: 'S1', contextName: 'context_code' },
  ];
  const xml = writeSurveyForm({ objName: 'emp_survey', answers, withId: true });
  // The only context in the answers has number 2, so an empty context 1 is written before it. The
  // element is named after contextName and not after the last part of the field's name.
  expect(xml).toContain(
    "<scope_context><context id='1'></context><context id='2'><context_code><![CDATA[S1]]></context_code></context></scope_context>",
  );
  // Row 5 comes back after row 6 and is written as an element of its own, not merged into the
  // first one.
  expect([...xml.matchAll(/<Detail(\d) id='2' dbID='' domID='(\d)'/g)].map(([, form, row]) => form! + row)).toEqual([
    '25',
    '26',
    '25',
  ]);
  // The space becomes %20 and Ł, which is U+0141, becomes %u0141. Decoding reverses both and
  // leaves a percent sign that begins no code, as in "50%", as it is.
  expect(xml).toContain('<a><![CDATA[a%26b%20%3Cc%3E%20%u0141]]></a>');
  expect(decodeAnswer('a%26b%20%3Cc%3E%20%u0141 50%')).toBe('a&b <c> Ł 50%');
});

test('a person who is chosen by his name is sent by his code', async () => {
  const summary = new SurveyPage('');
  onTestFinished(() => summary.dispose());
  document.body.append(summary.element);
  const markup = ['assign_search', 'emp_code__assign'].map((column) => `<input name="Detail1.1.${column}">`).join('');
  await summary.show(markup, {});
  const omar = { id: 'E7', value: 'Omar Haddad', label: 'Omar Haddad', city: 'Norwick' };
  rewriteAnswers(suite, () => JSON.stringify({ DETAILS: [omar] }));
  const field = summary.find('Detail1.1.assign_search')!;
  const sentCodes: string[] = [];
  // Reads the code at the moment of the change event. It is "E7" only if the search has filled the
  // second field before it sends the event.
  field.addEventListener('change', () => sentCodes.push(summary.find('Detail1.1.emp_code__assign')!.value));
  new SurveySearch(summary, 'emp_survey_summary').getAutocompleteData(field, 'emp_code__assign', 2);
  field.focus();
  Object.assign(field, { value: 'oma' }).dispatchEvent(new Event('input', { bubbles: true }));
  await vi.waitFor(() => document.querySelector<HTMLElement>('.velto-SuggestBoxPopup [role=option]')!.click());
  expect(sentCodes.at(-1)).toBe('E7');
});

test('a search that fails offers nothing old, and the next one asks again', async () => {
  new WallToWallPanel('Menu').enter();
  await openScreen('survey', MenuEntry.of({ objName: 'emp_survey', objType: 'S' }));
  await vi.waitFor(() => press('Store standards'));
  await vi.waitFor(() => expect(rows()).toHaveLength(60));
  const field = rows()[4]!.querySelector<HTMLInputElement>('[name$="result"]')!;
  // Reads only a popup that is open, and gives undefined while there is none, so the waits below
  // go on.
  const offered = () => document.querySelector('.velto-SuggestBoxPopup:popover-open')?.textContent;
  suite.try('status500', { match: 'PopupData' });
  field.focus();
  type(field, 'mi');
  await vi.waitFor(() => expect(offered()).toBe('The list cannot be reached now'));
  // The failed answer was removed from the session's answers, so this text leads to a new request.
  // "mil" is found inside the second word of "Whole milk", since a word may match anywhere in a
  // record.
  type(field, 'mil');
  await vi.waitFor(() => expect(offered()).toMatch(/^Whole milk/));
});
