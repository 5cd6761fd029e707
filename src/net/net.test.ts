/*
 * Checks, from the caller's side, what requests to the suite send, how their answers and failures
 * are judged, and what the user is asked or told meanwhile. Requests go through `request` to a
 * suite that records what arrives and can be told to fail; `endingOf`, `dialogs` and `alerts` then
 * read the outcome. The constants, the global instance, the alert box and the busy stack are
 * shared with the code under test. So the first hook sets known values before a test, and the
 * second checks that no request has left the busy indicator on.
 */
import { afterEach, beforeEach, describe, expect, test, vi, type MockInstance } from 'vitest';
import { startSuite, type TestSuite } from '../../server/for-tests.ts';
import { holdRequests } from '../../test/answers.ts';
import { busyStack, defineScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { NativeFailure, nativeShell } from '../bridges/index.ts';
import { errorAnswer, tellsSessionEnd, writeErrors, type ServerError } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { throwIfRefused } from './answers.ts';
import { contribute } from './contribution.ts';
import {
  appendDeviceParams,
  askFile,
  askSuite,
  BackgroundWork,
  checkResponse,
  getHostUrl,
  redirectToLoginPage,
  suiteAddress,
  tellFailure,
  type SuiteFailure,
  type SuiteQuestion,
} from './index.ts';
import { whileOthersWait } from './signin/index.ts';

const state = VeltoGlobal.getInstance();
/**
 * A shallow copy, taken when the tests are loaded. Writing it back restores the values of these
 * keys, but doesn't remove a key that a test has added.
 */
const before = { ...VeltoConstants };
/**
 * Takes the place of the sign-in screen and records the marker with which it is opened. The
 * returned handle does nothing.
 */
const openLogin = vi.fn((_marker: string) => ({ screenKey: '', enter() {}, close() {} }));
const welcome = { servlet: 'WelcomeMsgServlet', parameters: { action: 'WELCOMEMSG' } };

let suite: TestSuite;
let confirm: MockInstance<VeltoAlertBox['showConfirm']>;

contribute();
// Screens are loaded asynchronously, so tests that expect the sign-in after a plain call have to
// wait for it.
defineScreen('login', async () => openLogin);

beforeEach(() => {
  suite = startSuite();
  localStorage.clear();
  Object.assign(VeltoConstants, before);
  // With the system 'Other', `followPosition` returns at once, so that it starts no search of its
  // own beside the ones counted here.
  Object.assign(state, { connectionMode: 'ONLINE', loginMode: 'MV', keepOnline: false, deviceOS: 'Other' });
  // In hosted mode no position is wanted at all, and the tests about positions would check
  // nothing.
  state.setHostedMode(false);
  // A test about the end of a session leaves the user signed out, and later requests would then
  // end with 'session'.
  state.setSignedIn(true);
  openLogin.mockClear();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The user declines unless a test says otherwise, so that a request that fails ends instead of
  // being tried again.
  confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
});
afterEach(() => {
  // Comes before the check, because a failed expectation would leave the suite running.
  suite.stop();
  // Whoever shows the busy indicator has to take it back, also when the request fails. Checked
  // here, a forgotten one fails the test that caused it and not a later one.
  expect(busyStack.size).toBe(0);
});

/**
 * The options are merged at the top level only: `parameters` given here replace those of
 * `welcome`, so a test that still needs the action has to repeat it.
 */
const request = (options: Partial<SuiteQuestion> = {}) => askSuite({ ...welcome, ...options });
/**
 * Gives one text for both outcomes: the answer, such as 'Welcome to the suite', or the reason of
 * the failure, such as 'gps'. An error without a reason gives undefined, which matches no expected
 * ending.
 */
const endingOf = (answer: Promise<string>) => answer.catch(({ reason }: SuiteFailure) => reason);
const dialogs = () => confirm.mock.calls.map(([message]) => message);
/**
 * `vi.mocked` only changes the type. `window.alert` must already be a mock when this is called.
 */
const alerts = () => vi.mocked(window.alert).mock.calls.map(([message]) => message);

test.each([
  ['a path of an https address goes', 'https://h:8443/x', 'https://h:8443'],
  ['cut from an http address, what is left is https', 'http://h:8080/x/y', 'https://h:8080'],
  ['an http address without a path stays', 'http://h:8080/', 'http://h:8080'],
  ['nothing is known yet', '', ''],
])('%s', (_, entered, expected) => {
  VeltoConstants.hostUrl = entered;
  expect(getHostUrl()).toBe(expected);
  // The result is also left on the window, even when it is empty.
  expect((window as { hostURL?: string }).hostURL).toBe(expected);
});

test('the address of the sign-in counts where the app keeps no connections, or has none yet', () => {
  // The flag is a text, not a boolean. With 'False' the typed address wins although another is
  // kept; with 'True' the kept one wins, unless it is null.
  Object.assign(VeltoConstants, { hostUrl: 'https://kept', loginHostUrl: 'https://typed', userConnections: 'False' });
  expect(getHostUrl()).toBe('https://typed');
  VeltoConstants.userConnections = 'True';
  expect(getHostUrl()).toBe('https://kept');
  VeltoConstants.hostUrl = null;
  expect(getHostUrl()).toBe('https://typed');
});

test('device and position travel encoded, each as one value', async () => {
  Object.assign(VeltoConstants, { hostUrl: 'https://h', deviceUuid: 'd&1' });
  // This address comes back trimmed but otherwise as it was, without host or device. The next one,
  // '/a', gets both.
  expect(await appendDeviceParams(' /a.xml ')).toBe('/a.xml');
  expect(await appendDeviceParams('/a')).toBe('https://h/a?DEVICEUUID=d%261');
  Object.assign(VeltoConstants, { GEO_POS_OPTION: '1', geoPosStatus: true, currentGeoPosName: 'Hill & Co=#1' });
  // The address has a query already, so the values are joined with '&'. Unencoded, the '&' in the
  // name would begin another parameter and the '#' would cut off the rest. Position and accuracy
  // are sent even while they are empty.
  expect(await appendDeviceParams('https://o/a?b=c')).toBe(
    'https://o/a?b=c&DEVICEUUID=d%261&CURRENT_GEO_POS=&CURRENT_GEO_POS_NAME=Hill%20%26%20Co%3D%231&GEOPOS_ACCURACY=',
  );
});

test('values are encoded once, in the body of a POST; what is undefined stays here', async () => {
  const parameters = { action: 'WELCOMEMSG', NAME: 'Hill & Co=#1', NO: 2, GONE: undefined };
  await request({ method: 'POST', parameters });
  const [{ url, body }] = suite.requests as [TestSuite['requests'][0]];
  // Encoding twice would turn '%26' into '%2526'. GONE is left out entirely, rather than sent as
  // the word 'undefined'.
  expect(body).toBe('action=WELCOMEMSG&NAME=Hill%20%26%20Co%3D%231&NO=2');
  expect(url).not.toContain('NAME');
  VeltoConstants.hostUrl = 'https://h';
  // A relative address goes below '/tarvex/', one with a leading slash starts at the host, and a
  // complete one keeps its own host. The added value follows '&' or '?', depending on whether
  // there is a query already.
  const addresses = ['a?b=1', '/a/b.png', 'https://o/a'].map((address) => suiteAddress(address, { c: '&' }));
  expect(addresses).toEqual(['https://h/tarvex/a?b=1&c=%26', 'https://h/a/b.png?c=%26', 'https://o/a?c=%26']);
});

test('files travel as a form, and tell how far they are', async () => {
  const form = new FormData();
  form.append('file', new File(['content of the file'], 'a.txt'));
  const parts: number[] = [];
  expect(await request({ form, onProgress: (part) => parts.push(part) })).toBe('Welcome to the suite');
  expect(parts).toEqual([0.5, 1]);
  // No method was named: the form alone makes the request a POST.
  expect(suite.requests).toMatchObject([{ method: 'POST', body: expect.stringContaining('content of the file') }]);
});

test('a file comes as it is; a page in its place is none', async () => {
  expect(await (await askFile(welcome)).text()).toBe('Welcome to the suite');
  suite.try('page');
  // `isKnown` is false where the user hasn't been told yet, so that the caller has to do it.
  await expect(askFile(welcome)).rejects.toMatchObject({ reason: 'answer', isKnown: false });
});

describe('position', () => {
  // Both values exceed a limit: the latitude has more than six decimals, and the place is longer
  // than the 250 characters that are kept.
  const found = { latitude: 12.3456789, longitude: 77.1, place: 'x'.repeat(300), accuracy: '5' };

  test('is waited for once, and kept for the next requests', async () => {
    VeltoConstants.GEO_POS_OPTION = '2';
    const position = vi.spyOn(nativeShell, 'position').mockResolvedValue(found);
    // These two start together and share one search. The third comes within a minute of the find
    // and needs none.
    await Promise.all([request(), request()]);
    await request();
    expect(position).toHaveBeenCalledOnce();
    // 12.3456789 is rounded to 12.345679, and 77.1 gets no trailing zeros. The comma and the blank
    // between them are encoded as '%2C%20'.
    for (const { url } of suite.requests) expect(url).toContain('&CURRENT_GEO_POS=12.345679%2C%2077.1&');
    expect(VeltoConstants.currentGeoPosName).toHaveLength(250);
  });

  // The number is the reason that the device gives, and it selects the message: 1 stands for a
  // refusal by the user. An option that isn't known, such as '7', gives the configuration message
  // whatever the reason, and '0' looks for no position.
  test.each([
    ['2', 1, 'gps', ['User denied the request for Geolocation.\nPlease turn ON GPS and Try Again.']],
    ['7', 2, 'gps', ['Application Error : GPS Configuration']],
    ['0', 1, 'Welcome to the suite', []],
  ])('missing under the option %s', async (option, reason, ending, messages) => {
    VeltoConstants.GEO_POS_OPTION = option;
    vi.spyOn(nativeShell, 'position').mockRejectedValue(new NativeFailure('GpsTracking', '', reason));
    expect(await endingOf(request())).toBe(ending);
    expect(alerts()).toEqual(messages);
  });

  test('wanted: not every step of an editor waits for a device that finds none', async () => {
    VeltoConstants.GEO_POS_OPTION = '1';
    const position = vi.spyOn(nativeShell, 'position').mockRejectedValue(new NativeFailure('GpsTracking', '', 3));
    const step = { quiet: true, needsPosition: true };
    await request(step);
    await request(step);
    // The first step searches in vain and notes the time. The second comes within the minute for
    // which this is valid, so it is sent without another search. This needs the option '1', as a
    // quiet request fails under the stricter ones.
    expect([suite.requests.length, position.mock.calls.length]).toEqual([2, 1]);
    // A request that is not quiet asks the user.
    expect(await endingOf(request())).toBe('gps');
    expect(confirm).toHaveBeenCalledOnce();
  });

  test('wanted, but the user goes on without: asked once for all requests, and nobody is busy meanwhile', async () => {
    VeltoConstants.GEO_POS_OPTION = '1';
    vi.spyOn(nativeShell, 'position').mockRejectedValue(new NativeFailure('GpsTracking', '', 3));
    let answer = (_goOn: boolean) => {};
    // The question stays open until the test answers it, so that the second request finds it and
    // joins it. The executor runs at once, so `answer` is already the real one when it is called
    // below.
    confirm.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    const waiting = Promise.all([request(), request()]);
    await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
    await vi.waitFor(() => expect(busyStack.size).toBe(0));
    answer(true);
    await waiting;
    // After the consent no position is wanted any more, so this request neither searches nor asks.
    await request();
    expect(dialogs()).toEqual([
      'Message : The request to get user location timed out.\nDescription: Do you want to continue without GPS ?',
    ]);
  });
});

describe('weak network', () => {
  const inEditor = { isOfflineEnabled: true, endsTransaction: true };
  beforeEach(() => {
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR 2G');
  });

  test('stops an editor that may work offline', async () => {
    state.connectionMode = 'AUTO';
    // The request ends before anything is sent, which the empty list of requests confirms.
    expect(await endingOf(request({ isOfflineEnabled: true }))).toBe('poor');
    expect(alerts()).toEqual(['Poor Network']);
    expect(suite.requests).toEqual([]);
  });

  test('lets it finish later', async () => {
    // The end of a transaction gets an answer made on the device instead of a failure. Nothing
    // reaches the suite here either.
    expect(await endingOf(request(inEditor))).toContain('<Detail1>endTransactionWizard</Detail1>');
    expect(suite.requests).toEqual([]);
    expect(busyStack.info).toBe('Loading');
  });

  test('is not looked at for anything else', async () => {
    // Without `isOfflineEnabled` the request is sent in spite of the weak network.
    expect(await endingOf(request({ endsTransaction: true }))).toBe('Welcome to the suite');
  });
});

test('without a network all that wait get one question, whose OK tries again', async () => {
  suite.network = false;
  // The dialog is answered only once the busy indicator is gone. The assignment brings the network
  // back and at the same time returns true, the user's OK.
  confirm.mockImplementation(async () => {
    await vi.waitFor(() => expect(busyStack.size).toBe(0));
    return (suite.network = true);
  });
  expect(await Promise.all([request(), request()])).toHaveLength(2);
  expect(confirm).toHaveBeenCalledOnce();

  suite.network = false;
  confirm.mockResolvedValue(false);
  // He has seen the question and declined, so the failure is known to him and the caller need not
  // tell it again.
  await expect(request()).rejects.toMatchObject({ reason: 'network', isKnown: true });
  confirm.mockClear();
  // The same question is not asked twice: the caller tells the user what is missing.
  confirm.mockResolvedValue(true);
  await expect(request()).rejects.toMatchObject({ reason: 'network', isKnown: false });
  expect(confirm).toHaveBeenCalledOnce();
  confirm.mockClear();
  expect(await endingOf(request({ quiet: true }))).toBe('network');
  expect(confirm).not.toHaveBeenCalled();
});

describe('a server that never answers holds nobody up for ever', () => {
  const change = { method: 'POST' } as const;
  const mayHaveArrived = expect.stringContaining('The change may have arrived');
  beforeEach(() => {
    // Only these two functions are faked. Other clocks, such as `performance.now`, go on in real
    // time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // The hook of the whole document runs first, so the suite exists here. Only the next request
    // stays without an answer; a second attempt gets one.
    suite.try('never');
  });
  afterEach(() => vi.useRealTimers());

  test('a question can be asked again', async () => {
    confirm.mockResolvedValueOnce(true);
    const ending = endingOf(request());
    // Three minutes are enough for the request to give up, ask the user and be sent again. The
    // asynchronous variant lets promises settle between the timers.
    await vi.advanceTimersByTimeAsync(180_000);
    expect(await ending).toBe('Welcome to the suite');
    expect(confirm).toHaveBeenCalledOnce();
  });

  test.each([
    ['a question', {}, true],
    ['a change that the server takes once', { ...change, isRepeatable: true }, true],
    ['another change', change, false],
  ])('the user leaves %s', async (_, options, isKnown) => {
    // The failure is caught at once, because it comes while the test is still busy with the timers
    // and would otherwise count as unhandled.
    const failure = request(options).catch((error: SuiteFailure) => error);
    // After 7 seconds the user is still offered no way out; after 8.5 seconds there is one, which
    // `leave` takes.
    await vi.advanceTimersByTimeAsync(7000);
    expect(busyStack.waysOut).toEqual([]);
    await vi.advanceTimersByTimeAsync(1500);
    busyStack.leave();
    // Who leaves a question, or a change that can be repeated safely, needs no message. For
    // another change the caller must say that it may have arrived.
    expect(await failure).toMatchObject({ reason: 'network', isKnown, ...(!isKnown && { message: mayHaveArrived }) });
    expect([busyStack.waysOut, confirm.mock.calls.length]).toEqual([[], 0]);
  });

  test.each([
    ['once', true, expect.stringMatching(/Please try again\.$/)],
    ['each time', false, mayHaveArrived],
  ])(
    'who asks quietly hears whether to try again: a change that the server takes %s',
    async (_, isRepeatable, message) => {
      const failure = request({ ...change, isRepeatable, quiet: true, patience: 5000 }).catch(
        (error: unknown) => error,
      );
      await vi.advanceTimersByTimeAsync(5000);
      // A change that may be repeated gets the plain advice to try again. The other one might be
      // carried out twice, so its message warns instead.
      expect(await failure).toMatchObject({ isKnown: false, message });
    },
  );

  test('the transfer of a file ends when it makes no more progress', async () => {
    const transfers: AbortSignal[] = [];
    const sendBy = (
      _: string,
      { signal, onProgress }: { signal?: AbortSignal; onProgress?: (part: number) => void },
    ) => {
      transfers.push(signal!);
      setTimeout(() => onProgress?.(0.5), 4000);
      // This promise never settles, so the failure can come only from the patience running out.
      return new Promise<never>(() => {});
    };
    const failure = request({ ...change, quiet: true, patience: 5000, sendBy }).catch((error: unknown) => error);
    // The progress at 4 seconds starts the 5 seconds of patience anew, so the transfer may last
    // until 9. At 8.5 seconds it is still running, though more than 5 have passed since the start.
    await vi.advanceTimersByTimeAsync(8500);
    expect(transfers.map(({ aborted }) => aborted)).toEqual([false]);
    await vi.advanceTimersByTimeAsync(500);
    expect(await failure).toMatchObject({ reason: 'network', isKnown: false });
    expect(transfers[0]!.aborted).toBe(true);
  });
});

test('a change whose answer got lost is not sent again by itself', async () => {
  vi.spyOn(suite, 'answer').mockRejectedValue(new TypeError('Failed to fetch'));
  await expect(request({ method: 'POST' })).rejects.toThrow('The change may have arrived');
  // Offering to try again could make the change twice, so the request fails with a warning
  // instead.
  expect(confirm).not.toHaveBeenCalled();
});

test('while the user changes his site, open questions end without a message, and new ones wait', async () => {
  const release = holdRequests(suite, 'early=1');
  const early = request({ parameters: { ...welcome.parameters, early: 1 }, quiet: true });
  // The early request must have reached the suite before the change of site begins, or it would
  // count as a new one and wait.
  await vi.waitFor(() => expect(suite.answer).toHaveBeenCalledOnce());
  const order: string[] = [];
  let change = () => {};
  const work = whileOthersWait(async () => {
    // Without the exemption this request would wait for the very work that it belongs to, and
    // neither would end.
    await request({ isExempt: true });
    order.push('exempt');
    await new Promise<void>((done) => (change = done));
    order.push('change');
  });
  const late = request({ quiet: true }).then(() => order.push('late'));
  expect(await endingOf(early)).toBe('network');
  release();
  // `change` is set in the same step that adds 'exempt', so it can be called as soon as this
  // holds. The late request isn't in the list, as it is still waiting.
  await vi.waitFor(() => expect(order).toEqual(['exempt']));
  change();
  await Promise.all([work, late]);
  expect(order).toEqual(['exempt', 'change', 'late']);
  expect(alerts()).toEqual([]);
});

test('background work takes two connections at most, until the user waits for it', async () => {
  const release = holdRequests(suite, 'WELCOMEMSG');
  const pictures = new BackgroundWork();
  const forms = new BackgroundWork();
  const answers = [pictures, pictures, pictures, forms, forms].map((background) => request({ background }));
  const sent = () => vi.mocked(suite.answer).mock.calls.length;
  // The limit covers both kinds of work together: two pictures are sent, while the third and both
  // forms wait.
  await vi.waitFor(() => expect(sent()).toBe(2));
  forms.hurry();
  // Hurried work no longer counts against the limit: two pictures and two forms are now on their
  // way. The third picture goes when a connection is free.
  await vi.waitFor(() => expect(sent()).toBe(4));
  release();
  await Promise.all(answers);
  expect(sent()).toBe(5);
});

test('an answer that comes when somebody else has signed in is not for him', async () => {
  VeltoConstants.userId = 'MAYA';
  // The user changes while the request is on its way. `plainRequest` compares the user before and
  // after, and discards the rows.
  vi.spyOn(suite, 'answer').mockImplementation(async () => {
    VeltoConstants.userId = 'OMAR';
    return { status: 200, type: 'text/plain', body: 'rows of MAYA' };
  });
  expect(await endingOf(request())).toBe('session');
  expect(confirm).not.toHaveBeenCalled();
});

test('a quiet request leaves the indicator of others alone', async () => {
  busyStack.push();
  const answer = request({ quiet: true });
  expect(busyStack.size).toBe(1);
  await answer;
  expect(busyStack.size).toBe(1);
  // The entry made above is the test's own, and the check after the test expects an empty stack.
  busyStack.pop();
});

test("an address that is none is the caller's error, not a lost network", async () => {
  VeltoConstants.hostUrl = 'http://[';
  // Treated as a lost network, this would ask the user to try again, which could never help.
  await expect(request()).rejects.toThrow(TypeError);
  expect(confirm).not.toHaveBeenCalled();
});

test.each([
  ['status500', 'The server has not answered (status 500). Please try again.'],
  ['page', 'A web page came in the place of the answer. The network may want you to sign in to it.'],
  ['errors', 'The server refused this.\nSet by a trial.'],
] as const)('who asks quietly tells it himself: %s', async (kind, words) => {
  suite.try(kind);
  const failure: unknown = await request({ quiet: true }).catch((error) => error);
  expect([...dialogs(), ...alerts()]).toEqual([]);
  // Nothing has been shown until here. The caller decides when to tell the failure, and puts its
  // own words in front.
  tellFailure(failure, 'Orders: ');
  expect(alerts()).toEqual([`Orders: ${words}`]);
});

describe('errors in an answer', () => {
  const wrong = { type: 'x', message: 'No stock', description: 'Item A1' };

  test('are shown once, and every caller is told', async () => {
    let close = (_answer: boolean) => {};
    confirm.mockReturnValue(new Promise((resolve) => (close = resolve)));
    suite.try('errors', { times: 2 });
    // Both requests end while the dialog is still open. As the second brings the same message, it
    // opens no other.
    expect(await Promise.all([endingOf(request()), endingOf(request())])).toEqual(['errors', 'errors']);
    expect(dialogs()).toEqual(['Message : The server refused this.\nDescription: Set by a trial.']);
    close(true);
  });

  const listOf = (attributes: string, content = '<message>No</message>') =>
    `<Root><Errors><error ${attributes}>${content}</error></Errors></Root>`;
  // Builds the text of a dialog; an empty description leaves out its whole line.
  const shown = (message: string, description = '') =>
    `Message : ${message}${description && `\nDescription: ${description}`}`;

  // In the first case the warning 'Late' isn't shown beside an error of the type X, though that
  // type is written in lower case. Two lists give two dialogs. An answer cut off in the middle
  // still yields the words that have arrived.
  test.each([
    ['errors of the type X', errorAnswer(wrong, { type: 'W', message: 'Late' }), [shown('No stock', 'Item A1')]],
    ['a refusal without a list of errors', '{"EXCEPTION":"Locked"}', [shown('Locked')]],
    ['all errors if none has the type X', errorAnswer({ type: 'E', message: 'Full' }), [shown('Full')]],
    [
      'several lists',
      `<Root>${writeErrors([wrong])}<a/>${writeErrors([{ message: 'B' }])}</Root>`,
      [shown('No stock', 'Item A1'), shown('B')],
    ],
    ['attributes in another order', listOf('column_name="city" id="VT" type="X"'), [shown('No')]],
    ['no attributes', '<Errors><error><message><![CDATA[No <b>]]></message></error></Errors>', [shown('No <b>')]],
    [
      'parts in another order',
      listOf("type='X'", '<trace>at 4</trace><description>Why</description><message>No &amp; no</message>'),
      [shown('No & no', 'Why')],
    ],
    ['an error without a list', '<error type="X" id="1"><message>No</message></error>', [shown('No')]],
    ['a later part', `<Root><a/></Root>~SEP~${listOf('id="1"')}`, [shown('No')]],
    ['a cut answer', '<Root><Errors><error id="1"><message><![CDATA[No st', [shown('No st')]],
    ['JSON', '{"rows": [], "Errors": {"error": {"trace": "", "message": "No"}}}', [shown('No')]],
  ])('are read from %s', (_, text, messages) => {
    expect(checkResponse({ status: 200, text })).toBe(false);
    expect(dialogs()).toEqual(messages);
  });

  // A refusal without any words still has to be told. An empty list counts as one when it stands
  // alone, but not beside rows, as the first case of the next table shows.
  test.each([
    '<Root><Errors><error id="1"/></Errors></Root>',
    '<?xml version="1.0"?>\r\n<Root><Errors></Errors></Root>',
  ])('without a reason are told in general words: %s', (text) => {
    expect(checkResponse({ status: 200, text })).toBe(false);
    expect(alerts()).toEqual(['The server has refused this.']);
  });

  // Only markup in the place of an error counts. The same characters inside CDATA, a comment, an
  // escaped text or a JSON string are data, and so is a column that happens to be called 'error'.
  test.each([
    ['an empty list beside rows', '<Root><Errors/><Detail1><qty>1</qty></Detail1></Root>'],
    ['a typed text', '<Root><note><![CDATA[Road <Errors><error id="1"> 7]]></note></Root>'],
    ['an escaped text', '<Root><note title="&lt;error id=1&gt;">&lt;Errors&gt;&lt;error id="1"/&gt;</note></Root>'],
    ['a column of this name', '<Root><Detail1><error>4</error></Detail1></Root>'],
    ['a record in JSON', '{"rows": [{"Errors": "<Errors><error id=\'1\'/></Errors>"}]}'],
    ['an empty member in JSON', '{"rows": [], "Errors": {}}'],
    ['a comment', '<Root><!-- <Errors><error id="1"/></Errors> --><a/></Root>'],
  ])('are not found in %s', (_, text) => {
    expect(checkResponse({ status: 200, text })).toBe(true);
  });

  test('are accepted if all are warnings and the caller reads them', () => {
    const options = { acceptsWarnings: true, quiet: true };
    const check = (...errors: Partial<ServerError>[]) =>
      throwIfRefused({ status: 200, text: errorAnswer(...errors) }, options);
    expect(() => check({ type: 'W', message: 'Late' })).not.toThrow();
    // One real error among the warnings refuses the answer, and the message then holds the words
    // of both.
    expect(() => check({ type: 'W', message: 'Late' }, { type: 'E', message: 'Full' })).toThrow('Late\nFull');
  });
});

describe('the end of a session', () => {
  test('ends every request and opens the sign-in once; a new sign-in starts afresh', async () => {
    suite.try('session', { times: 3 });
    expect(await Promise.all([endingOf(request()), endingOf(request())])).toEqual(['session', 'session']);
    expect(openLogin.mock.calls).toEqual([['Login:False']]);
    expect(state.isSignedIn()).toBe(false);
    const questionCount = confirm.mock.calls.length;
    expect(await endingOf(request())).toBe('session');
    // Compared with the count before, so that it doesn't matter here whether the end of the
    // session itself has asked anything.
    expect(confirm).toHaveBeenCalledTimes(questionCount);

    state.setSignedIn(true);
    expect(checkResponse({ status: 200, text: 'SESSIONKIL' })).toBe(false);
    await vi.waitFor(() => expect(openLogin).toHaveBeenCalledTimes(2));
  });

  // The code counts if it is the whole answer, with or without a root element around it, or the id
  // or message of an error. Within rows, or as the beginning of a longer text, it is data.
  test.each([
    [true, 'SESSIONEXP'],
    [true, ' <Root><![CDATA[SESSIONOUT]]></Root>'],
    [true, errorAnswer({ id: 'SESSIONKIL', message: 'Over', description: '' })],
    [true, errorAnswer({ id: 'E1', message: 'SESSIONCHG', description: 'Signed in elsewhere' })],
    [true, '<Root><Errors><error type="X" id="SESSIONEXP"/></Errors></Root>'],
    [false, '<Root><row><name><![CDATA[SESSIONEXP]]></name></row></Root>'],
    [false, '<Root><row><name>SESSIONEXP Ltd</name><note><![CDATA[<error id="SESSIONEXP">]]></note></row></Root>'],
    [false, 'SESSIONEXP Ltd, 12 Hill Road'],
    [false, JSON.stringify([{ name: 'SESSIONEXP', note: '<error id="SESSIONEXP">' }])],
    [true, `<Root>${writeErrors([{ id: 'SESSIONEXP' }])}<row><name>Albion</name></row></Root>`],
    [true, '<Errors><error id="SESSIONEXP">no end'],
  ])('is told, %s, by %s', (isOver, text) => {
    // The two functions must agree: an answer that tells the end of the session is never accepted,
    // and the others here are.
    expect([tellsSessionEnd(text), checkResponse({ status: 200, text })]).toEqual([isOver, !isOver]);
  });

  test("is told by the suite's own sign-in page, to which a request was led on", async () => {
    // Kept before the spy replaces it, as the spy would otherwise call itself without end.
    const fetched = window.fetch;
    // The address of a response is read-only, so it is defined anew on this one object. It must
    // lie on the suite's own host, because the path alone isn't enough for `plainRequest` to take
    // it for the sign-in page.
    vi.spyOn(window, 'fetch').mockImplementation(async (...request) =>
      Object.defineProperty(await fetched(...request), 'url', { value: `${location.origin}/tarvex/jsp/login.html` }),
    );
    expect(await endingOf(request())).toBe('session');
    expect(openLogin).toHaveBeenCalledOnce();
  });

  // The same error ends the session when the answer consists of the error list, but not when the
  // list lies within another document, such as a saved log.
  test.each([
    ['a log', 'text/plain', '10:02 <error id="SESSIONEXP"> in line 4', 'file'],
    ['a saved list', 'text/xml', `<log><line/>${writeErrors([{ id: 'SESSIONEXP' }])}</log>`, 'file'],
    ['the code', 'text/plain', 'SESSIONEXP', 'session'],
    ["the server's error", 'text/xml', errorAnswer({ id: 'SESSIONEXP' }), 'session'],
    ['another error', 'text/xml', errorAnswer({ id: 'GONE' }), 'errors'],
  ])('is not told by what a file holds: %s', async (_, type, body, ending) => {
    vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type, body });
    expect(
      await askFile(welcome).then(
        () => 'file',
        ({ reason }: SuiteFailure) => reason,
      ),
    ).toBe(ending);
  });

  test('leads to the sign-in as soon as its code can be loaded', async () => {
    const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
    const load = vi.fn(async () => openLogin);
    // The code fails to load once. The alert counts as closed immediately, and the next attempt
    // opens the sign-in. Later tests keep this loader, which then succeeds.
    load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module: https://h/login.js'));
    defineScreen('login', load);
    redirectToLoginPage();
    await vi.waitFor(() => expect(openLogin).toHaveBeenCalledOnce());
    expect(alert.mock.calls).toEqual([[expect.stringMatching(/^This part of the app could not be loaded/)]]);
  });

  test('told to a request of an earlier session does not end the new one', async () => {
    vi.spyOn(suite, 'answer').mockImplementation(async () => {
      // A new sign-in happens while the request is under way, so the code in its answer concerns
      // the session before. The request still ends, but the new session goes on.
      state.setSignedIn(true);
      return { status: 200, type: 'text/plain', body: 'SESSIONEXP' };
    });
    expect(await endingOf(request())).toBe('session');
    expect(openLogin).not.toHaveBeenCalled();
  });

  test.each([
    ['TarvexVelto', false, () => expect(window.open).toHaveBeenCalledWith('/tarvex/jsp/login.html', '_self')],
    ['', true, () => expect(nativeShell.sessionEnded).toHaveBeenCalled()],
    ['', false, () => expect(alerts()).toEqual(['No LoginMode set'])],
  ] as const)('under the login mode "%s", native %s', (loginMode, isNativeMode, check) => {
    state.loginMode = loginMode;
    VeltoConstants.isNativeMode = isNativeMode;
    // Replaced so that the test page isn't led away to the sign-in.
    vi.spyOn(window, 'open').mockReturnValue(null);
    vi.spyOn(nativeShell, 'sessionEnded').mockResolvedValue();
    redirectToLoginPage();
    // Checked without waiting, since these ways load no screen and are taken within the call.
    check();
  });
});
