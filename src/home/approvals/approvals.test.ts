/*
 * Drives the inbox, its filters and the decision popup through the buttons a user would press,
 * then compares the page with the server's own records. Each test starts with a session for OMAR,
 * and `suite` is the shared handle on that session's company data, recorded requests and faults. A
 * fault set with `suite.try` has to be arranged before the request it should hit, and the tests
 * count on the next try getting through unless `times` says more. Waiting is done with
 * `vi.waitFor`, so an expectation outside it claims that the page has changed already.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findInbox, signRecord } from '../../../server/company/approvals.ts';
import { findRecord, headOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { passwordDigest, readInbox, writeInbox } from '../../contract/index.ts';
import { DialogPopup, VeltoAlertBox } from '../../kit/index.ts';
import { registerReview } from '../../objects/index.ts';
import { contribute } from '../contribution.ts';
import { inbox } from './inbox.ts';

contribute();
let suite: TestSuite;
beforeEach(() => {
  suite = startSession('OMAR');
});
// Both optional steps are needed: the test of `readInbox` opens no screen of its own, and a screen
// need not have a `close`.
afterEach(() => (VeltoGlobal.getInstance().currentScreen as { close?: () => void } | null)?.close?.());

/**
 * The `!` only quiets the type checker. Without a match the result is still null at run time, and
 * several tests expect exactly that.
 */
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
/**
 * Takes the last match, because the page and the popup above it can both have a button named
 * "Approve". An `aria-label` goes before the text. If no button matches, the call throws, so
 * inside `vi.waitFor` it is tried again until the button is there and has been clicked.
 */
const press = (text: string) =>
  all('button')
    .findLast((button) => (button.ariaLabel ?? button.textContent) === text)!
    .click();
/**
 * Reads the reference ids off the page. The last line of a row is "label · refId · date", so part
 * 1 is the id as long as the entry has a label; with an empty label the panel leaves that part out
 * and the date would move up.
 */
const rows = () =>
  all('.workflow-rows > li').map((row) => row.querySelector('.menu-row-more')!.textContent!.split(' · ')[1]);
const heading = () => find('.workflow-head p')?.textContent ?? '';
const omar = () => suite.company.users.find(({ code }) => code === 'OMAR')!;
/**
 * Looks at the record on the server's side, so it shows whether a signature has arrived, whatever
 * the page says.
 */
const stateOf = (objName: string, key: string, column: string) =>
  headOf(findRecord(suite.company, objName, key)!)[column];

async function openInbox(): Promise<void> {
  await openScreen('inbox', 'Workflow');
  // An open screen does not mean a loaded list, so this waits for at least four rows.
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(3));
}
const open = async (refId: string) => {
  // `rows()` walks the same list items in the same order, so its index fits here. The first button
  // of a row opens the entry; the second one offers the decisions.
  all('.workflow-rows > li')[rows().indexOf(refId)]!.querySelector('button')!.click();
  await vi.waitFor(() => expect(find('.workflow-page table')).not.toBeNull());
};

test('a manager reads, approves with a remark and rejects; the next entry follows and the count goes down', async () => {
  await openInbox();
  const waiting = rows();
  // Without filters the page keeps the order of the server, which the later `slice` relies on.
  expect(waiting).toEqual(findInbox(suite.company, omar()).map(({ refId }) => refId));
  await open('L-1014');
  press('Approve');
  // This button is one of the suggested reasons in the popup, and it fills the remarks without
  // typing.
  press('Enjoy your time');
  // The popup's submit button has the kind of decision in its class: `workflow-S` approves and
  // `workflow-R` rejects.
  find('.workflow-S').click();
  await vi.waitFor(() => expect(heading()).toContain('L-1015'));
  expect(find('.workflow-approved').textContent).toMatch(/^Approved [A-Z][a-z]+ [A-Z][a-z]+: .* days from/);
  press('Reject');
  find('.workflow-R').click();
  await vi.waitFor(() => expect(heading()).toContain('L-1016'));
  expect([stateOf('leave_request', 'L-1014', 'approval'), stateOf('leave_request', 'L-1015', 'approval')]).toEqual([
    'Y',
    'N',
  ]);
  press('Back');
  // L-1014 and L-1015 were the first two entries, so the list without its first two must remain,
  // in the same order.
  await vi.waitFor(() => expect(rows()).toEqual(waiting.slice(2)));
  expect(find('#countWorkflow-label').textContent).toBe(String(waiting.length - 2));
});

test('a page that breaks off says so, can be loaded again, and keeps nobody from deciding', async () => {
  await openInbox();
  suite.try('half', { match: 'ACTION=DETAIL' });
  // `open` waits for a table, so this also shows that the part of the page which did arrive is
  // displayed.
  await open('PQ-1004');
  await vi.waitFor(() => expect(find('.contents').textContent).toContain('A part of this page may be missing.'));
  press('Approve');
  await vi.waitFor(() => expect(find('#workflow-remarks')).not.toBeNull());
  find('.aprRejCloseLbl').click();
  press('Try again');
  await vi.waitFor(() => expect(find('.workflow-page').ariaBusy).toBeNull());
  expect(find('.contents').textContent).not.toContain('may be missing');
});

test('the signature of a dear purchase takes the password, which travels as the sign-in sends it', async () => {
  await openInbox();
  await open('PQ-1004');
  press('Approve');
  // The element can be kept, because the same popup stays open over all three attempts.
  const password = find<HTMLInputElement>('#workflow-password');
  const fault = () => find('.workflow-fault').textContent;
  find('.workflow-S').click();
  // No waiting here: an empty password is turned down in the popup before anything is sent.
  expect(fault()).toBe('Please enter your password.');
  password.value = 'guess';
  find('.workflow-S').click();
  await vi.waitFor(() => expect(fault()).toContain('The password is not right.'));
  // A refused password is cleared from the field, and the purchase still has the state it had
  // before.
  expect([password.value, stateOf('purchase_request', 'PQ-1004', 'state')]).toEqual(['', 'W']);
  password.value = 'welcome';
  find('.workflow-S').click();
  await vi.waitFor(() => expect(stateOf('purchase_request', 'PQ-1004', 'state')).toBe('Y'));
  await vi.waitFor(() => expect(heading()).toContain('PQ-1005'));
  // Everything that was recorded as sent or kept in the browser is searched as one text.
  const stored = JSON.stringify([suite.requests, localStorage]);
  expect(stored).not.toContain('guess');
  expect(stored).not.toContain('=welcome');
  // The digest may not stand in an address either, so it has to travel in another part of the
  // request.
  expect(suite.requests.some(({ url }) => url.includes(passwordDigest('welcome')))).toBe(false);
});

test.each(['status500', 'no'] as const)(
  'a signature that fails (%s) can be given again, unless another has signed',
  async (kind) => {
    await openInbox();
    await open('L-1014');
    press('Approve');
    // Set only after the entry has been opened, and matched to the signing request, so that
    // nothing but the signature fails.
    suite.try(kind, { match: 'ACTION=SIGN' });
    find('.workflow-S').click();
    await vi.waitFor(() => expect(find('.workflow-fault').textContent).toContain('L-1014 could not be approved.'));
    // A failed signature must not take the entry out of the list, since the user can still decide
    // on it.
    expect(inbox().entries.some(({ refId }) => refId === 'L-1014')).toBe(true);
    // Signs the record directly on the server while the popup is still open. The second attempt
    // therefore meets an entry that is already decided, and has to lead on instead of showing a
    // fault.
    signRecord(suite.company, omar(), { objName: 'leave_request', refId: 'L-1014', kind: 'R', remarks: '' });
    find('.workflow-S').click();
    await vi.waitFor(() => expect(heading()).toContain('L-1015'));
    expect(find('.workflow-news').textContent).toContain('no longer waits for you');
  },
);

test.each(['not at all', 'by half'])('a signature whose answer comes %s is not told as failed', async (kind) => {
  await openInbox();
  await open('L-1014');
  press('Approve');
  // The real method is bound before the spy replaces it; otherwise the replacement would call
  // itself without end.
  const answer = suite.answer.bind(suite);
  if (kind === 'by half') suite.try('half', { match: 'ACTION=SIGN' });
  else
    vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
      // The server does its work first and only then is the reply thrown away. The record is
      // signed, although the page sees a network error.
      const reply = await answer(request);
      // The action may stand in the address or in the body, so both are searched; the body is
      // bytes and has to be decoded first.
      if (`${request.url} ${new TextDecoder().decode(request.body)}`.includes('ACTION=SIGN'))
        throw new TypeError('lost');
      return reply;
    });
  find('.workflow-S').click();
  await vi.waitFor(() => expect(heading()).toContain('L-1015'));
  // The page cannot tell whose signature counted, so the message says only that the entry has
  // gone. The next line shows that it was in fact approved.
  expect(find('.workflow-news').textContent).toBe('L-1014 no longer waits for you.');
  expect(stateOf('leave_request', 'L-1014', 'approval')).toBe('Y');
});

test('an entry that somebody else has signed meanwhile leads on to the next', async () => {
  // The server does not say in a code of its own why it refuses.
  suite.try('otherwise', { times: Infinity });
  await openInbox();
  // The list on the page was loaded before this, so it still has a row for L-1014 that the server
  // no longer counts as waiting.
  signRecord(suite.company, omar(), { objName: 'leave_request', refId: 'L-1014', kind: 'R', remarks: '' });
  const { length } = inbox().entries;
  // `open` would wait for the table of the entry's page; here the thing to wait for is the "Go on"
  // button.
  all('.workflow-rows > li')[rows().indexOf('L-1014')]!.querySelector('button')!.click();
  await vi.waitFor(() => press('Go on'));
  expect(heading()).toContain('L-1015');
  expect(inbox().entries).toHaveLength(length - 1);
});

test('remarks come back after a session that has ended over them, for their own user and entry', async () => {
  await openInbox();
  await open('L-1014');
  press('Reject');
  // Looks the field up on each call, because every popup builds a textarea of its own.
  const remarks = () => find<HTMLTextAreaElement>('#workflow-remarks').value;
  // Setting the value from a script fires no `input` event, so this draft is kept only by the
  // popup's handler for `hide`.
  find<HTMLTextAreaElement>('#workflow-remarks').value = 'Please come and see me';
  suite.try('session', { match: 'ACTION=SIGN' });
  find('.workflow-R').click();
  await vi.waitFor(() => press('OK'));
  await vi.waitFor(() => expect(VeltoGlobal.getInstance().isSignedIn()).toBe(false));
  expect(stateOf('leave_request', 'L-1014', 'approval')).not.toBe('N');
  // The app closes popups in the same way.
  DialogPopup.hideAll();
  signIn(suite, 'OMAR');
  await openInbox();
  await open('L-1014');
  // Drafts are kept by decision as well as by entry, so what was written for a rejection must not
  // turn up in an approval.
  press('Approve');
  expect(remarks()).toBe('');
  press('Cancel');
  press('Reject');
  // The drafts are loaded asynchronously, so the text can arrive after the popup is already
  // showing.
  await vi.waitFor(() => expect(remarks()).toBe('Please come and see me'));
  find('.workflow-R').click();
  await vi.waitFor(() => expect(heading()).toContain('L-1015'));
  press('Reject');
  // This popup belongs to L-1015, and the remarks sent with L-1014 must not follow along.
  expect(remarks()).toBe('');
});

test('a note that is not saved is asked about before the decision', async () => {
  let isSaved = false;
  // `hasDraft` reads the variable when it is called, so changing `isSaved` later changes the
  // answer of the same review.
  const offer = vi.fn(() => ({ hasDraft: () => !isSaved, end() {} }));
  registerReview(offer);
  // Answers the question with no, so the first press must not lead to the popup.
  const question = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
  await openInbox();
  await open('L-1014');
  await vi.waitFor(() => expect(offer).toHaveBeenCalled());
  press('Approve');
  // Waits for the answer to the question; checking earlier would find no popup even if one were
  // about to open.
  await question.mock.results[0]!.value;
  expect(find('.workflow-S')).toBeNull();
  isSaved = true;
  press('Approve');
  expect(find('.workflow-S')).not.toBeNull();
  expect(question).toHaveBeenCalledOnce();
  press('Cancel');
});

test('after the last entry the user hears that nothing is pending, and the inbox shows', async () => {
  // Leaves just the first entry, L-1014, so that its approval empties the inbox.
  for (const { objName, refId } of findInbox(suite.company, omar()).slice(1))
    signRecord(suite.company, omar(), { objName, refId, kind: 'S', remarks: '' });
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  await openScreen('inbox', 'Workflow', 'L-1014');
  await vi.waitFor(() => expect(heading()).toContain('L-1014'));
  press('Approve');
  find('.workflow-S').click();
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith("No workflow's Pending"));
  expect(find('.answer-note').textContent).toBe('Nothing waits for you.');
});

test('a notification of an entry that is signed says so; without a network the inbox tells that', async () => {
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  await openScreen('inbox', 'Workflow', 'L-1');
  await vi.waitFor(() => expect(alert).toHaveBeenCalledExactlyOnceWith('L-1 no longer waits for you.'));
  suite.network = false;
  // The panel may still be alive from the first call, so `enter` is called here to make it load
  // again. With a load that failed, nobody can know whether L-1 still waits, so no second alert
  // may appear.
  (await openScreen('inbox', 'Workflow', 'L-1')).enter();
  await vi.waitFor(() => expect(find('.answer-note').textContent).toContain('cannot be reached'));
  expect(alert).toHaveBeenCalledOnce();
});

test('the inbox finds by words, object, sender and day, and ends with its session', async () => {
  await openInbox();
  const { entries } = inbox();
  // Sets every filter anew, so no question inherits from the one before. The rows are read right
  // after, which requires the panel to redraw within `setFilters`.
  const count = (question: Parameters<ReturnType<typeof inbox>['setFilters']>[0]) => {
    inbox().setFilters({ text: '', groups: [], sender: '', from: null, until: null, ...question });
    return rows().length;
  };
  // The two words are found in different fields, "Okafor" in the sender and "Unpaid" in the title,
  // and in spite of their small letters.
  expect(count({ text: 'okafor unpaid' })).toBe(
    entries.filter(({ sender, title }) => sender === 'Tess Okafor' && title.startsWith('Unpaid')).length,
  );
  expect(count({ groups: ['purchase_request'] })).toBe(2);
  expect(count({ groups: ['purchase_request'], sender: 'Vera Costa' })).toBe(1);
  // Three days in milliseconds, 3 × 86,400,000. The two counts below add up to the whole list: 2
  // until that day and the rest from it on.
  const threeDaysAgo = new Date(Date.now() - 3 * 86_400_000);
  expect(count({ until: threeDaysAgo })).toBe(2);
  expect(count({ from: threeDaysAgo })).toBe(entries.length - 2);
  signIn(suite, 'MAYA');
  // `inbox()` must be asked again after the sign-in; `entries` above still holds the list of the
  // earlier user.
  expect(inbox().entries).toEqual([]);
});

test('the page of a leave calls its own functions, by its table alone', async () => {
  await openInbox();
  await open('L-1014');
  // The calls of `alert` add up over the loop, so the first failure expects 1 and the second one
  // 2.
  for (const [at, failure] of (['status500', 'no'] as const).entries()) {
    suite.try(failure, { match: 'LeaveCal.jsp' });
    press('Who else is away');
    await vi.waitFor(() => expect(window.alert).toHaveBeenCalledTimes(at + 1));
  }
  press('Who else is away');
  await vi.waitFor(() => expect(find('.workflow-page .container1 table')).not.toBeNull());
  const address = suite.requests.find(({ url }) => url.includes('LeaveCal.jsp'))!.url;
  // The recorded address may be relative, and `URL` needs a base to read it.
  expect(new URL(address, location.href).searchParams.get('empName')).toBe('Tess Okafor');
  expect(find('.container1 h2').ariaExpanded).toBe('false');
  find('.container1 h2').click();
  expect(find('.container1 h2').ariaExpanded).toBe('true');
});

test('the suite may send its pages about an entry as whole documents, a network not its own', async () => {
  const answer = suite.answer.bind(suite);
  suite.answer = async (request) => {
    const { body, ...rest } = await answer(request);
    // Wraps just the two kinds of page about an entry, and only if they are not whole documents
    // already. Lists and signatures pass unchanged.
    const isPage = /ACTION=DETAIL|LeaveCal/.test(request.url) && !String(body).startsWith('<!');
    return { ...rest, body: isPage ? `<!DOCTYPE html><html><body>${String(body)}</body></html>` : body };
  };
  await openInbox();
  suite.try('page', { match: 'ACTION=DETAIL' });
  all('.workflow-rows > li')[rows().indexOf('L-1014')]!.querySelector('button')!.click();
  // A document alone is no proof of a wrong answer here, so the page has to tell a foreign one
  // from the suite's own by more than its wrapping.
  await vi.waitFor(() => expect(find('.workflow-page').textContent).toContain('A web page came'));
  press('Try again');
  await vi.waitFor(() => expect(find('.workflow-page table')).not.toBeNull());
  press('Who else is away');
  await vi.waitFor(() => expect(find('.workflow-page .container1 table')).not.toBeNull());
});

test('texts with markup arrive as they are; of two actions of a type the last one counts', () => {
  const [entry] = findInbox(suite.company, omar());
  // `]]>` would end a CDATA section too early, and `<` and `&` are markup in XML, so the round
  // trip fails if one of them is written carelessly.
  const entryWithMarkup = { ...entry!, title: 'A <b> & "]]>"', reasons: { S: ['<ok>'], R: [] } };
  expect(readInbox(writeInbox([entryWithMarkup]))).toMatchObject([
    { title: entryWithMarkup.title, reasons: entryWithMarkup.reasons },
  ]);
  const action = (reason: string) =>
    `<ACTION><ACTION_TYPE>R</ACTION_TYPE><REASON_DET><DESCR>${reason}</DESCR></REASON_DET></ACTION>`;
  // Two actions of type R follow each other with the reasons "one" and "two". The second replaces
  // the first instead of adding to it, and S, which has no action, still gets an empty list.
  const process = `<PROCESS_DET objName="x">${action('one')}${action('two')}</PROCESS_DET>`;
  expect(readInbox(`<Root><entry objName="x"/>${process}</Root>`)[0]!.reasons).toEqual({ S: [], R: ['two'] });
});

test.each([
  ['status500', 'The inbox could not be loaded.'],
  ['page', 'The inbox could not be loaded.'],
  ['half', 'The inbox could not be loaded.'],
] as const)('a list that fails (%s) can be asked for again', async (kind, words) => {
  suite.try(kind, { match: 'ACTION=TABLE' });
  await openScreen('inbox', 'Workflow');
  await vi.waitFor(() => expect(find('.answer-note').textContent).toContain(words));
  press('Try again');
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(3));
  // The note keeps its element after a successful load, so it is checked for being hidden, not for
  // being gone.
  expect(find('.answer-note').hidden).toBe(true);
});

test('without a network the inbox shows as it was last seen; a page from elsewhere is no content', async () => {
  await openInbox();
  await open('L-1014');
  press('Back');
  suite.network = false;
  // The reload fails but must not empty the list: the entries seen before stay, with a note that
  // says so.
  await inbox().answer.reload();
  expect(find('.answer-note').textContent).toContain('what you last saw');
  expect(rows().length).toBeGreaterThan(3);
  suite.network = true;
  suite.try('page', { match: 'ACTION=DETAIL' });
  all('.workflow-rows > li')[0]!.querySelector('button')!.click();
  await vi.waitFor(() => expect(find('.workflow-page').textContent).toContain('This could not be loaded.'));
  press('Try again');
  await vi.waitFor(() => expect(find('.workflow-page table')).not.toBeNull());
});
