/*
 * Tests the assistant mostly as a user meets it: by typing and clicking in a page, then reading
 * the conversation back from the document. A new suite is started before each test, and several
 * tests disturb it by cutting the network, delaying or spoiling chosen requests, or putting their
 * own functions on the window. Answers come later than the input that asks for them, so
 * expectations about the conversation are mostly polled. A few tests need no page and call the
 * code directly.
 */
import '@angular/compiler';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { headOf, recordsOf } from '../../../../server/company/index.ts';
import { exportToWindow, VeltoGlobal } from '../../../base/index.ts';
import { writeAssistantStart, type IntentDefinition } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { application, show, startPage } from '../../core/for-tests.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { VXQAssistantComponent } from './assistant.ts';
import { AssistantPairComponent } from './assistant-for-tests.ts';
import { VXQIntentService } from './intent-service.ts';
import { getInvocationTemplate } from './invocation.ts';
import { VXQResponse } from './response.ts';
import { TimeAgoPipe } from './time-ago.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
  // The assistant is 100% high and its conversation gets only the room that header and input
  // leave, so the page needs a height of its own.
  document.body.style.height = '600px';
});
afterEach(() => {
  document.body.style.height = '';
});

/**
 * The id becomes the key of the assistant's state in the service. Parameters are spread last, so a
 * test can add to compData or replace callFrom; without OBJ_NAME the assistant greets the user.
 */
const configOf = (id: string, parameters = {}) =>
  new ConfigMap(Object.entries({ 'target-id': id, compData: { callFrom: 'Morvane_tessel', ...parameters } }));
/**
 * The greeting comes only after the intents have been read, so a test can type as soon as this
 * returns.
 */
async function open(parameters = {}): Promise<void> {
  await show(VXQAssistantComponent, { pluginMetadata: configOf('one', parameters) });
  await expect.element(page.getByText('What can I do for you?')).toBeVisible();
}
async function say(text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill(text);
  await userEvent.keyboard('{Enter}');
}
/**
 * Gives the texts in document order, with the assistant's opening message at index 0, which many
 * tests skip. A waiting sign counts as a message too. Markup that was drawn as elements loses its
 * tags here, while markup shown as text keeps them.
 */
const messages = (place: ParentNode = document) =>
  [...place.querySelectorAll('.msg-bubble, .vxq-waiting')].map(({ textContent }) =>
    textContent!
      .replace(/(You:|Assistant:)/, '')
      .replace(/\s+/g, ' ')
      .trim(),
  );
const visits = () => recordsOf(suite.company, 'visit').map(headOf);

test('a sentence gets its rows; what the user types stays text, and answers run nothing', async () => {
  await open();
  await say('show my open orders of <b>Albion Stores</b>');
  await expect.poll(() => messages().at(-1)).toMatch(/^SO-1121 Albion Stores/);
  expect(messages().at(-2)).toBe('show my open orders of <b>Albion Stores</b>');
  const answer = '<b>Yes</b><img src="x" onerror="window.ran = true"><script>window.ran = true</script>';
  // RESPONSE is made into JSON text again below, because the component applies String to the
  // parameter, which would turn an object into "[object Object]".
  const start = JSON.parse(writeAssistantStart('Is it?', { Response: { identity: 'n', response: answer } })) as {
    RESPONSE: object;
  };
  await open({ notificationRequest: 'Is it?', notificationResponse: JSON.stringify(start.RESPONSE) });
  await expect.poll(() => messages().slice(1)).toEqual(['Is it?', 'Yes']);
  expect(document.querySelector('.msg-bubble [onerror], .msg-bubble script')).toBeNull();
});

test('a day that was typed and then spoilt cannot be taken over', async () => {
  await open();
  await say('New visit');
  await page.getByRole('button', { name: 'Choose day' }).click();
  const day = page.getByRole('dialog').getByRole('textbox', { name: 'Day' });
  const done = page.getByRole('button', { name: 'Done' });
  const type = async (text: string) => {
    await day.fill(text);
    await userEvent.tab();
  };
  await type('05/02/2027');
  await expect.element(done).toBeInTheDocument();
  // There is no day 35, so Done must go away although 05/02/2027 was accepted before; a field that
  // kept its last good value would still offer it.
  await type('35/02/2027');
  await expect.element(done).not.toBeInTheDocument();
  await type('06/02/2027');
  await expect.element(done).toBeInTheDocument();
});

test('a long answer is read from its beginning', async () => {
  await page.viewport(414, 500);
  onTestFinished(() => page.viewport(414, 896));
  await open();
  await say('show my open orders');
  await expect.element(page.getByText('SO-1140')).toBeInTheDocument();
  // The page has drawn all rows and scrolled to them.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  const [list, order] = [page.getByRole('log'), page.getByText('SO-1121')].map((one) => one.element());
  // SO-1121 begins the answer. If its top lay above the top of the list, the beginning would be
  // scrolled out of view.
  expect(order!.getBoundingClientRect().top).toBeGreaterThanOrEqual(list!.getBoundingClientRect().top);
});

test('a phone that is turned just after the session has ended causes no error', async () => {
  onTestFinished(() => page.viewport(414, 896));
  await open();
  // The session ends before the size changes, so the size observer runs in the signed-out state.
  // Nothing is expected explicitly: three frames give it time to run, and an error fails the run.
  VeltoGlobal.getInstance().setSignedIn(false);
  // The test run reports an error of the size observer by itself.
  await page.viewport(896, 414);
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
});

test('a visit is entered once, though its answer got lost and it was changed since', async () => {
  await open();
  const before = visits().length;
  await say('New visit tomorrow');
  const customer = page.getByRole('textbox', { name: 'customer' });
  await customer.fill('a');
  await page.getByRole('button', { name: 'Send' }).click();
  await expect.element(page.getByText('Several match "a". Please choose one.')).toBeVisible();
  // A name that only one customer has needs no choice.
  await customer.fill('albion');
  await page.getByRole('textbox', { name: 'purpose' }).fill('pay');
  // The suite carries the request out but its answer is lost, so the user sees a failure although
  // the visit exists.
  suite.try('half', { match: 'NEW_VISIT' });
  await page.getByRole('button', { name: 'Send' }).click();
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
  await page.getByRole('textbox', { name: 'purpose' }).fill('Complaint');
  await page.getByRole('button', { name: 'Send' }).click();
  await expect.poll(() => messages().at(-1)).toContain('is entered for');
  // Exactly one new visit, with the purpose of the second sending: that sending must change the
  // visit of the first, not add another.
  expect(visits().slice(before)).toEqual([expect.objectContaining({ cust_code: 'C1001', purpose: 'SRV' })]);
  expect(document.querySelector('vxq-invoke-input')).toBeNull();
  expect(messages().filter((text) => text.startsWith('New visit at'))).toHaveLength(1);
});

test('on a computer the keys go on where the user needs them', async () => {
  await open();
  const focused = () => document.activeElement?.ariaLabel;
  await say('New visit at Albion Stores');
  await expect.poll(focused).toBe('day');
  // Typed without naming a field, so the text reaches the day only if the focus is really there.
  await userEvent.keyboard('tomorrow');
  await page.getByRole('textbox', { name: 'purpose' }).fill('Payment');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => messages().at(-1)).toContain('is entered for');
  await expect.poll(focused).toBe('Message');
});

test('what cannot be had now is asked for again', async () => {
  // The helper open cannot be used here, as it waits for a greeting that does not come without a
  // network.
  suite.network = false;
  await show(VXQAssistantComponent, { pluginMetadata: configOf('one') });
  await page.getByRole('button', { name: 'Try again' }).click();
  suite.network = true;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('What can I do for you?')).toBeVisible();
  suite.network = false;
  await say('hello');
  await expect.poll(() => messages().at(-1)).toContain('network');
  suite.network = true;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.poll(() => messages().slice(-2)).toEqual(['hello', 'Hello! What do you need?']);
});

test('two assistants keep their answers apart, in whatever order they come', async () => {
  await show(AssistantPairComponent, { first: configOf('one'), second: configOf('two') });
  const [one, two] = document.querySelectorAll('vxq-assistant');
  await expect.poll(() => [one!, two!].map((place) => messages(place).length)).toEqual([1, 1]);
  const service = (await application()).injector.get(VXQIntentService);
  // The answer to "hello" is held back for 300 ms, so "thanks", although sent second, is answered
  // first.
  suite.try('delay', { match: 'hello', milliseconds: 300 });
  await Promise.all([service.sendSentence('one', 'hello'), service.sendSentence('two', 'thanks')]);
  await expect.poll(() => messages(one).slice(1)).toEqual(['hello', 'Hello! What do you need?']);
  expect(messages(two).slice(1)).toEqual(['thanks', 'You are welcome.']);
});

test('an item is offered only in the goods that were chosen', async () => {
  await open();
  await page.getByRole('button', { name: 'Price of an item' }).click();
  await page.getByRole('button', { name: 'Dairy' }).click();
  const offered = () => [...document.querySelectorAll('vxq-chip')].map(({ textContent }) => textContent!.trim());
  await expect.poll(offered).toEqual(['Whole milk', 'Salted butter', 'Plain yoghurt', 'Cheddar, mature', 'Cream']);
});

test('a field whose choices cannot be read says so, and offers to ask again', async () => {
  await open();
  // Nine times leaves room for more than one request while the name is typed; emptying the trials
  // below ends the failure early.
  suite.try('half', { match: 'assistant_customers', times: 9 });
  await say('New visit tomorrow');
  await page.getByRole('textbox', { name: 'customer' }).fill('alb');
  await expect.element(page.getByRole('alert')).toHaveTextContent(/The choices for "customer" are missing/);
  suite.trials.length = 0;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByRole('button', { name: 'Albion Stores' })).toBeVisible();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
});

test('values are offered whose keys and names are numbers', async () => {
  const callDataModel: typeof pageFunctions.callDataModel = (request, succeed, fail) =>
    request.datasourceKey === 'assistant_customers'
      ? succeed(request.datasourceKey, { DETAILS: [{}, {}, { id: 7, value: 1860 }] })
      : pageFunctions.callDataModel(request, succeed, fail);
  exportToWindow({ callDataModel });
  await open();
  await say('New visit tomorrow');
  // The text "186" has to be found in the number 1860, so values must be turned into text before
  // they are compared.
  await page.getByRole('textbox', { name: 'customer' }).fill('186');
  await expect.element(page.getByRole('button', { name: '1860' })).toBeVisible();
});

test('a late list of values does not show for another field', async () => {
  await open();
  await say('New visit tomorrow');
  suite.try('delay', { match: 'assistant_purposes', milliseconds: 800 });
  await page.getByRole('button', { name: 'Choose purpose' }).click();
  await page.getByRole('button', { name: 'Close' }).click();
  await page.getByRole('button', { name: 'Choose customer' }).click();
  const overlay = page.getByRole('dialog');
  await expect.element(overlay.getByText('Albion Stores')).toBeVisible();
  // The 800 ms began when the purposes were opened, so 900 ms from here outlast them: the late
  // list has arrived while the customers are shown.
  await new Promise((resolve) => setTimeout(resolve, 900));
  await expect.element(overlay.getByText('Albion Stores')).toBeVisible();
  await page.getByRole('button', { name: 'Close' }).click();
});

test('a bare list of intents is read, and one without arguments is carried out at once', async () => {
  // The intent has no INTENT_ARGS, and the list goes out as the JSON text of a plain array with no
  // object around it. With nothing to fill in, a click needs no form.
  const intents = [{ VXQ_INTENT_ID: 'OPEN_ORDERS', INVOC_STRING: 'Show my open orders' }];
  const callDataModel: typeof pageFunctions.callDataModel = ({ datasourceKey }, succeed) =>
    succeed(datasourceKey, JSON.stringify(intents));
  exportToWindow({ callDataModel });
  await open();
  await page.getByRole('button', { name: 'Show my open orders' }).click();
  await expect.poll(() => messages().at(-1)).toMatch(/^SO-1121/);
});

test('parts of an answer that are null are empty', () => {
  const message = new VXQResponse('tessel', 'Please wait...', true);
  message.setTemplateResponse(JSON.parse('{"response": null, "template": null}') as object);
  expect([message.response, message.template]).toEqual(['', '']);
});

test('names of arguments are literal, and the longer one counts', () => {
  // "cust" also begins "cust_city"; if it were taken first, "_city" would be left behind the
  // input. A dot read as a pattern would let "a.b" match ":axb".
  const names = ['cust', 'cust_city', 'a.b', 'targetid'];
  const intent: IntentDefinition = {
    VXQ_INTENT_ID: 'I',
    INVOC_DESCR: '',
    INVOC_STRING: ':cust in :cust_city, :a.b and :axb',
    INTENT_ARGS: names.map((ARG_NAME) => ({ ARG_NAME })),
  };
  // The key "I:cust" in an inserted element contains ":cust" itself, so elements already put in
  // must not be searched for names again.
  const input = (name: string) =>
    `<vxq-invoke-input targetid = 't' assistantid='a' userIntentArgKey = 'I:${name}' ></vxq-invoke-input>`;
  expect(getInvocationTemplate('a', 't', intent)).toBe(
    `${input('cust')} in ${input('cust_city')}, ${input('a.b')} and :axb`,
  );
});

// Minutes are rounded down: 90 seconds are 1.5 minutes and give 1. Weeks are rounded up: 8 days
// are about 1.14 weeks and give 2. Forty days before 3 March 2027 is 22 January, written as a
// date. A time in the future, or one that is not a number, gives an empty text.
test.each([
  [10, 'Just now'],
  [90, '1 minute ago'],
  [150, '2 minutes ago'],
  [3700, '1 hour ago'],
  [7500, '2 hours ago'],
  [86_400 * 1.5, 'Yesterday'],
  [86_400 * 6, '6 days ago'],
  [86_400 * 7, '1 week(s) ago'],
  [86_400 * 8, '2 week(s) ago'],
  [86_400 * 40, '22/01/2027'],
  [-60, ''],
  [NaN, ''],
])('a message of %s seconds ago: "%s"', (seconds, expected) => {
  const now = new Date(2027, 2, 3, 12).getTime();
  expect(new TimeAgoPipe().transform(now - seconds * 1000, now)).toBe(expected);
});

test('the device listens; a busy recogniser is asked again until an intent is chosen', async () => {
  // Three calls have three outcomes: busy, a spoken sentence, and a promise that never settles,
  // which keeps the assistant listening until an intent is chosen.
  const listen = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new Error('RecognitionService_Busy'))
    .mockResolvedValueOnce('thanks')
    .mockReturnValue(new Promise(() => {}));
  const stopListening = vi.fn(async () => {});
  const speech = { hasSpeech: async () => true, hasSpeechPermission: async () => true };
  exportToWindow({ ...speech, listenToSpeech: listen, stopListening });
  await open({ isVoiceCommand: 'true' });
  await expect.element(page.getByPlaceholder('Please wait...')).toBeVisible();
  await expect.poll(() => messages().slice(1)).toEqual(['thanks', 'You are welcome.']);
  await page.getByRole('button', { name: 'Speak' }).click();
  await expect.element(page.getByPlaceholder('Listening…')).toBeVisible();
  // Earlier stops are forgotten here, so the single call expected below comes from choosing the
  // intent.
  stopListening.mockClear();
  await page.getByRole('button', { name: 'New visit' }).click();
  await expect.poll(() => stopListening.mock.calls.length).toBe(1);
  expect(listen).toHaveBeenCalledTimes(3);
});
