/*
 * Runs the order editor in a real browser page against a test suite server and checks what reaches
 * the stored records. Before each test a new suite starts and the kept work is emptied. A typical
 * test opens the editor with an edit flag, fills fields by their accessible names, presses Save,
 * then polls the emitted events and compares the stored rows. Lost, broken or changed answers come
 * from trials of the suite or from a replaced askSuite. Trials mostly follow the opening, so that
 * the editor loads normally first.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { listDocuments } from '../../../../../server/company/documents.ts';
import { recordsOf } from '../../../../../server/company/records.ts';
import type { TestSuite } from '../../../../../server/for-tests.ts';
import { exportToWindow, replacePlainAlert, VeltoGlobal } from '../../../../base/index.ts';
import { SuiteFailure, type RowValues } from '../../../../contract/index.ts';
import { pageFunctions } from '../../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../../core/plugin-config.ts';
import { getErrorData, getErrorOfJsonData } from './editor-request-service.ts';
import { ExtractTemplateEditorComponent } from './extract-template-editor.ts';
import { isLookupDisabled } from './lookup-rights.ts';

/**
 * Replaced before each test, so helpers such as orders read it at the time of the call and see the
 * current company.
 */
let suite: TestSuite;
let storedWork: unknown = null;
const runLocalItemChange = vi.fn(async (): Promise<RowValues> => ({}));
beforeEach(() => {
  // The three work functions share the variable storedWork in place of the device's storage. It
  // outlives a single editor, which lets a second open within one test find what the first one
  // kept.
  suite = startPage({
    runLocalItemChange,
    findWork: async () => storedWork,
    keepWork: async (_: string, work: unknown) => void (storedWork = work),
    dropWork: async () => void (storedWork = null),
  });
  replacePlainAlert(() => {});
  storedWork = null;
  // The reset drops the answer that a test has set, and the empty object means that the device
  // changes no value unless a test says so.
  runLocalItemChange.mockReset().mockResolvedValue({});
});

const object = { OBJ_NAME: 'document_order', STARTFORM: '1', NO_OF_FORMS: '2', REF_SER: 'D-ORD' };
/**
 * Shows the editor and returns a function that reads the events emitted so far. Being a function,
 * it can be handed to expect.poll, which calls it again until the events match. A second open in a
 * test passes another EDITOR_ID to stand for a later session.
 */
async function open(EDIT_FLAG: string, PK_VALUES = '', EDITOR_ID = 'editor'): Promise<() => unknown[]> {
  const selected = vi.fn();
  const compData = { ...object, EDIT_FLAG, PK_VALUES, EDITOR_ID };
  const element = await show(ExtractTemplateEditorComponent, {
    pluginMetadata: new ConfigMap([['compData', compData]]),
    selected,
  });
  Object.assign(element.style, { width: '1200px', height: '800px' });
  return () => selected.mock.calls.map(([event]) => event as unknown);
}
/** An editor that ends later leaves its work on the device. */
const endSession = () => VeltoGlobal.getInstance().setSignedIn(false);
/**
 * Exact matching also respects case, so "CANCEL" in a question and "Cancel" during a wait are
 * different buttons.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
/**
 * Returns right after the choice is pressed, without waiting for the order to be filled. Callers
 * wait for a value or a question themselves.
 */
async function fillFrom(title: string): Promise<void> {
  await press('Fill from a document');
  await page.getByRole('searchbox').fill(title);
  // The style sheet of overlays belongs to the page and is missing here, so the button is pressed by script.
  const choice = page.getByRole('button', { name: title, exact: true });
  await expect.element(choice).toBeInTheDocument();
  // A click by script does not wait for the element, so the expectation before it has to succeed
  // first.
  (choice.element() as HTMLElement).click();
}
/**
 * Gives one array for each order, with the header's values first and the lines after it. So
 * orders()[0][1] is the first line of the first order, and at(-1) is the newest order.
 */
const orders = () => recordsOf(suite.company, 'document_order').map((rows) => rows.map(({ values }) => values));

test('an order is filled from its document, corrected and saved with it', async () => {
  const events = await open('A');
  await fillFrom('Dockside Kitchen orders');
  await expect.element(page.getByText('Item is not known.', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Dockside Kitchen', { exact: true })).toBeVisible();
  // The document names no customer's order, so this first press must be refused with a message and
  // leave the editor open.
  await press('Save');
  await expect.element(page.getByText("Customer's order must be filled.", { exact: true })).toBeVisible();
  await field("Customer's order").fill('PO-19');
  // A typed name counts where one record suits it.
  await field('Item, line 2').fill('red lentils');
  // A decimal comma is accepted and shown as a point: "2,5" becomes "2.5", which is also the text
  // stored in the end.
  await field('Quantity, line 1').fill('2,5');
  await field('Quantity, line 2').fill('3');
  await expect.element(field('Quantity, line 1')).toHaveValue('2.5');
  await expect.element(field('Item, line 2')).toHaveValue('I2002');
  await press('Delete line 3');
  await expect.element(field('Item, line 3')).not.toBeInTheDocument();
  await press('Save');
  // The suite numbers the new order DO-1002. The saved event has to come before close.
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1002' }, { id: 'close' }]);
  const [head, ...lines] = orders().at(-1)!;
  expect(head).toMatchObject({ cust_code: 'C1004', cust_pord: 'PO-19' });
  expect(lines.map(({ item_code, totqty }) => [item_code, totqty])).toEqual([
    ['I2007', '2.5'],
    ['I2002', '3'],
  ]);
  // The document that filled the order must be attached to the saved record too.
  expect(listDocuments(suite.company, 'document_order', 'DO-1002').map(({ entry }) => entry.name)).toEqual([
    'Dockside PO-19.pdf',
  ]);
  // A saved order must leave no kept work, or the next editor would offer to continue it.
  expect(storedWork).toBeNull();
});

test('a suite that works out only what it is asked for saves whole lines', async () => {
  suite.try('literal', { times: Infinity });
  const events = await open('A');
  await fillFrom('Albion Stores orders again');
  // The third line's quantity shows that filling has finished; edits made earlier could be
  // overwritten by it.
  await expect.element(field('Quantity, line 3')).toHaveValue('10');
  // The answer about the item is lost, and a later one does not take the quantity back.
  suite.try('status500', { match: 'FIELD_NAME=item_code' });
  await field('Item, line 1').fill('I2007');
  await field('Quantity, line 1').fill('4');
  // Moves the focus out of the quantity, so that its entry is ended before Save is pressed.
  await field('Remarks').click();
  await press('Save');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1002' }, { id: 'close' }]);
  const [head, ...lines] = orders().at(-1)!;
  // Looks up the rate in the item's own record, so the expected values do not come from the
  // editor. An unknown code makes the lookup throw, which fails the test.
  const rateOf = (code = '') =>
    Number(recordsOf(suite.company, 'item').find(([item]) => item!.dbId === code)![0]!.values.rate);
  expect(lines.map(({ descr, unit }) => Boolean(descr && unit))).toEqual([true, true, true]);
  // The quantity 4 at a rate of 32 gives 128.00, which shows that the description and value follow
  // the new item although its first answer was lost.
  expect([lines[0]!.descr, lines[0]!.ord_value]).toEqual(['Olive oil 5 l', '128.00']);
  for (const { item_code, ord_value, totqty } of lines)
    expect(ord_value).toBe((rateOf(item_code) * Number(totqty)).toFixed(2));
  // The stored values are texts, so they are converted before adding; toFixed(2) then removes
  // rounding remainders and restores the stored form.
  const sum = lines.reduce((total, { ord_value }) => total + Number(ord_value), 0);
  expect(head!.tot_value).toBe(sum.toFixed(2));
});

test('an order whose values the suite has not worked out is saved only if the user agrees', async () => {
  suite.try('literal', { times: Infinity });
  await open('E', 'DO-1001');
  // Added after opening and without an end, this makes every further item change fail until the
  // trial is taken away.
  suite.try('status500', { match: 'ITEM_CHANGE', times: Infinity });
  await field('Quantity, line 1').fill('4');
  await press('Save');
  await expect.element(page.getByText(/Do you want to save it so/)).toBeVisible();
  await press('CANCEL');
  // Refusing the question must leave the stored quantity at 12, although the editor already shows
  // 4.
  expect(orders()[0]![1]!.totqty).toBe('12');
  await expect.element(page.getByText(/has not worked this out yet/).first()).toBeVisible();
  // Takes away the failing trial, which was added last. The next Save can then have the values
  // worked out, and needs no question.
  suite.trials.pop();
  await press('Save');
  await expect.poll(() => orders()[0]![1]!.totqty).toBe('4');
  expect(Number(orders()[0]![1]!.ord_value)).toBeGreaterThan(0);
});

test('a confirmed order stays as it is', async () => {
  // A message from findLockMessage locks the order even though it is opened with the edit flag
  // "E".
  exportToWindow({ findLockMessage: async () => 'A confirmed order stays as it is.' });
  await open('E', 'DO-1001');
  // Waiting for a loaded line comes first, because a missing Save button would also be true of an
  // editor that is still loading.
  await expect.element(page.getByLabelText('Description, line 2')).toHaveTextContent('Ground coffee');
  await expect.element(page.getByRole('button', { name: 'Save' })).not.toBeInTheDocument();
});

test('lines of a document take the place of others only when the user wants it', async () => {
  await open('E', 'DO-1001');
  // The stored order has two lines, with the quantities 12 and 5. The document brings three, so a
  // third line tells replaced lines from untouched ones.
  await expect.element(field('Quantity, line 2')).toHaveValue('5');
  await fillFrom('Albion Stores orders again');
  await press('CANCEL');
  await expect.element(field('Quantity, line 2')).toHaveValue('5');
  await fillFrom('Albion Stores orders again');
  await press('YES');
  await expect.element(field('Quantity, line 3')).toHaveValue('10');
  // The number that already stood in the header stays, in place of the document's.
  await expect.element(field("Customer's order")).toHaveValue('PO-7702');
  await press('Save');
  // Exactly three quantities prove that the old lines were replaced and not extended to five.
  await expect
    .poll(() =>
      orders()
        .at(-1)!
        .slice(1)
        .map(({ totqty }) => totqty),
    )
    .toEqual(['24', '6', '10']);
});

test('a warning is passed once, after a question, and a lost server hears the whole order again', async () => {
  const events = await open('E', 'DO-1001');
  await field('Quantity, line 1').fill('90000');
  // Makes the server forget its open editors, so saving works only if the editor sends the whole
  // order again.
  suite.company.openEditors.clear();
  await press('Save');
  // The quantity 90000 raises a warning. Cancelling its question must store nothing, and the next
  // Save must ask again.
  await press('CANCEL');
  expect(orders()[0]![1]!.totqty).toBe('12');
  await press('Save');
  await press('YES');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1001' }, { id: 'close' }]);
  // Two presses of Save but one FORCESAVE show that the warning is passed only after YES.
  expect(suite.requests.filter(({ body }) => body.includes('FORCESAVE'))).toHaveLength(1);
  expect(orders()[0]![1]!.totqty).toBe('90000');
});

test('a wrong line says what is wrong with it until it is corrected, and is never saved', async () => {
  const events = await open('E', 'DO-1001');
  // Reads the alerts in page order: the field's own message first, then the summary that
  // ShownFields.firstFault builds with the line number.
  const alerts = () => [...document.querySelectorAll('[role=alert]')].map((one) => one.textContent!.trim());
  await field('Item, line 1').fill('');
  // Leaving the item field lets the empty value be checked; the message is expected without any
  // press of Save.
  await field('Quantity, line 2').click();
  await expect.poll(alerts).toEqual(['Item must be filled.', 'Line 1: Item must be filled.']);
  // The description belonged to the earlier item.
  await expect.element(page.getByLabelText('Description, line 1')).toHaveTextContent('');
  await press('Save');
  await expect
    .poll(alerts)
    .toEqual(['Item must be filled.', expect.stringMatching(/not saved yet. Line 1: Item must/)]);
  // The finish action is what saves, so no such request may have been sent while a fault remains.
  expect(suite.requests.filter(({ body }) => body.includes('ACTION=finish'))).toEqual([]);
  await field('Item, line 1').fill('I2005');
  await expect.poll(alerts).toEqual([]);
  await press('Save');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1001' }, { id: 'close' }]);
});

test('an item change of the device writes to the line, and to the header what a line does not have', async () => {
  await open('E', 'DO-1001');
  runLocalItemChange.mockResolvedValue({ cust_item__ref: 'X1', user_remarks: 'Fragile' });
  await field('Item, line 1').fill('I2005');
  await field('Quantity, line 1').click();
  await expect.element(field("Customer's item, line 1")).toHaveValue('X1');
  await expect.element(field('Notes')).toHaveValue('Fragile');
  // The second line must stay empty, as the answer concerns the changed line alone.
  await expect.element(field("Customer's item, line 2")).toHaveValue('');
});

// "1.200" is ambiguous by itself, so the other figures decide. Beside "1,250" the point marks
// decimals and the text stays "1.200"; beside "2,5" it groups thousands and gives "1200".
test.each([
  ['with points before decimals', ['2.5', '1,250', '1.200'], ['2.5', '1250', '1.200']],
  ['with commas before decimals', ['2,5', '12', '1.200'], ['2.5', '12', '1200']],
])('a document writes its figures %s', async (_, written, quantities) => {
  const lines = written.map((totqty) => ({ item_code: 'I2003', totqty }));
  // Replaces the answer of the document reader alone and passes every other question to the real
  // function.
  const askSuite: typeof pageFunctions.askSuite = async (question) =>
    question.servlet.endsWith('extraction/read') ? JSON.stringify({ lines }) : pageFunctions.askSuite(question);
  exportToWindow({ askSuite });
  await open('A');
  await fillFrom('Albion Stores orders again');
  for (const [index, quantity] of quantities.entries())
    await expect.element(field(`Quantity, line ${index + 1}`)).toHaveValue(quantity);
});

// Each row names the case, the request whose answer never comes, and the button that then has to
// wait for it.
test.each([
  ['a save', 'ITEM_CHANGE', 'Save'],
  ['a save after a typed name', 'AUTO_SEARCH_POPHELP', 'Save'],
  ['a new line', 'BLANK_DOM_FOR_ADD', 'Add a line'],
])(
  '%s that waits for a lost answer can be cancelled, and the order is saved at the next press',
  async (_, lost, name) => {
    const events = await open('E', 'DO-1001');
    // This click waits until the lines are shown, before the trial and the fake clock come in.
    await field('Quantity, line 1').click();
    suite.try('never', { match: lost });
    await field('Item, line 1').fill('red lentils');
    // Only setTimeout is faked, and it still advances with real time, so the page keeps working
    // while a test can jump ahead.
    vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
    // Registered at once, so the real clock returns even when a later expectation fails.
    onTestFinished(() => void vi.useRealTimers());
    await press(name);
    await expect.element(page.getByRole('button', { name: 'Waiting…' })).toBeDisabled();
    // The jump must come after the waiting button has appeared; a timer started later would not be
    // moved by it. Eight seconds are enough for Cancel to be offered.
    vi.advanceTimersByTime(8000);
    await press('Cancel');
    await expect.element(page.getByRole('button', { name: 'Save' })).toBeEnabled();
    expect(suite.requests.filter(({ body }) => body.includes('ACTION=finish'))).toEqual([]);
    await press('Save');
    await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1001' }, { id: 'close' }]);
    // The typed name has become I2002 and the second line is untouched. In the case of the new
    // line, the cancelled addition has left no third line.
    expect(
      orders()[0]!
        .slice(1)
        .map(({ item_code }) => item_code),
    ).toEqual(['I2002', 'I2016']);
  },
);

test.each(['SAVE_TRAN_LIKN', 'extraction/read'])(
  'a document whose answer is lost can be cancelled (%s)',
  async (lost) => {
    await open('A');
    suite.try('never', { match: lost });
    vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    await fillFrom('Albion Stores orders again');
    // The clock may jump only when the request has really gone out. Its name can stand in the URL
    // or in the body, so both are searched.
    await expect.poll(() => suite.requests.some(({ url, body }) => (url + body).includes(lost))).toBe(true);
    vi.advanceTimersByTime(8000);
    await press('Cancel');
    await expect.element(page.getByText(/has not answered yet/)).toBeVisible();
    await fillFrom('Albion Stores orders again');
    await expect.element(field('Quantity, line 3')).toHaveValue('10');
  },
);

test('an order that was begun before the app was closed goes on', async () => {
  await open('A');
  await field('Remarks').fill('Ring twice');
  // Work is kept some time after the entry, so the session must not end before it has arrived.
  await expect.poll(() => storedWork).not.toBeNull();
  endSession();
  // The new editor has another id, yet it must find the kept work and offer it with a question.
  await open('A', '', 'another');
  await press('YES');
  await expect.element(field('Remarks')).toHaveValue('Ring twice');
});

test('an order whose saving was not answered is saved once, also after the app was closed', async () => {
  await open('A');
  await fillFrom('Albion Stores orders again');
  await expect.element(field('Quantity, line 3')).toHaveValue('10');
  await expect.poll(() => storedWork).not.toBeNull();
  const before = orders().length;
  // Breaks the answers to two savings. The editor cannot tell from them whether the order was
  // stored.
  suite.try('half', { match: 'finish', times: 2 });
  await press('Save');
  await expect.element(page.getByText(/cannot be read/)).toBeVisible();
  await press('Save');
  // Both attempts must have reached the suite before the session ends, or the third saving would
  // not be a repetition.
  await expect.poll(() => suite.requests.filter(({ body }) => body.includes('ACTION=finish')).length).toBe(2);
  endSession();
  const events = await open('A', '', 'another');
  await press('YES');
  await press('Save');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1002' }, { id: 'close' }]);
  // Three attempts from two editors must add a single order.
  expect(orders()).toHaveLength(before + 1);
});

test('what was kept stays when the order cannot be opened', async () => {
  suite.network = false;
  await open('A');
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
  // Set after the failed opening, so the comparison below shows whether leaving an unopened editor
  // touches the kept work.
  const work = (storedWork = { editorId: 'editor' });
  // The next editor replaces this one.
  await open('V', 'DO-1001');
  // Compares by identity: the work must be neither dropped nor written anew with equal content.
  expect(storedWork).toBe(work);
});

test('nothing can be changed in view mode, nor without an answer of the server', async () => {
  suite.try('half', { match: 'FIRST_CALL' });
  await open('V', 'DO-1001');
  await press('Try again');
  await expect.element(page.getByLabelText('Description, line 2')).toHaveTextContent('Ground coffee');
  // Counts whatever could change the order: inputs, the save button and the look-up icons.
  expect(document.querySelectorAll('.qv-order :is(input, select, textarea, .save-button, .icon-pophelp)')).toHaveLength(
    0,
  );
  // Joins the edit flags under which a look-up is disabled. "AV" for order_date, for example,
  // means that it works only while editing; "AEV" means that it never works. Form 1 is the header
  // and form 2 the lines.
  const rests = (name: string, formNo = 1) =>
    ['A', 'E', 'V'].filter((flag) => isLookupDisabled(formNo, name, flag)).join('');
  expect([rests('order_date'), rests('cust_code'), rests('status'), rests('cust_pord')]).toEqual([
    'AV',
    'EV',
    'AEV',
    'V',
  ]);
  expect([rests('descr', 2), rests('unit', 2), rests('item_code', 2)]).toEqual(['AEV', 'EV', 'V']);
});

/** Lets the suite answer some actions of the editor otherwise: by a text, or by a failure. */
function answerOtherwise(answers: Record<string, string | Error>): void {
  const askSuite: typeof pageFunctions.askSuite = async (question) => {
    // An action that is not listed gives undefined and goes on to the real suite. An empty text is
    // still an answer, which is why ?? is used below and not ||.
    const answer = answers[question.parameters?.ACTION ?? ''];
    if (answer instanceof Error) throw answer;
    return answer ?? pageFunctions.askSuite(question);
  };
  exportToWindow({ askSuite });
}

test('an order without look-ups and item changes opens', async () => {
  answerOtherwise({ OBJ_POPHELPINFO_ALL: 'false', OBJ_ITEMCHANGE_DET: '' });
  await open('E', 'DO-1001');
  await expect.element(field('Quantity, line 2')).toHaveValue('5');
});

// Both "false" and an empty text must count as "nothing changes", also when kept work is taken up
// again.
test.each(['false', ''])('an unfinished order goes on where no value depends on another: "%s"', async (answer) => {
  answerOtherwise({ ITEM_CHANGE: answer });
  await open('E', 'DO-1001');
  await field('Remarks').fill('Ring twice');
  await expect.poll(() => storedWork).not.toBeNull();
  endSession();
  await open('E', 'DO-1001', 'another');
  await press('YES');
  await expect.element(field('Remarks')).toHaveValue('Ring twice');
});

test('an order is saved where the suite only confirms its checks and deletions by a word', async () => {
  // Neither answer contains rows, so the editor must accept a bare word for the check and an empty
  // text for the deletion.
  answerOtherwise({ VALIDATE: 'Success', DESELECT: '' });
  const events = await open('E', 'DO-1001');
  await press('Delete line 1');
  await expect.element(field('Quantity, line 2')).not.toBeInTheDocument();
  await press('Save');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1001' }, { id: 'close' }]);
});

const savedText = '<Root><prv_tran_id>DO-1001</prv_tran_id></Root>';
const warning = '<Errors><error type="W" id="CREDIT"><message>Over the limit.</message></error></Errors>';
const savedWithWarning = savedText.replace('<Root>', `<Root>${warning}`);
// The third answer arrives as a thrown failure, but its text carries the number of the saved
// order. It therefore counts as saved, with the warning added to the message on a new line.
test.each([
  ['by a word', 'Success', ''],
  ['by its rows', '<Root><Detail1 domID="1"><tran_id>DO-1001</tran_id></Detail1></Root>', ''],
  [
    'with a warning',
    new SuiteFailure('errors', { answer: { status: 200, text: savedWithWarning } }),
    '\nOver the limit.',
  ],
])('an order that the suite confirms %s is saved once', async (_, answer, warnings) => {
  const alert = vi.fn();
  replacePlainAlert(alert);
  answerOtherwise({ finish: answer });
  const events = await open('E', 'DO-1001');
  await field('Remarks').fill('Ring twice');
  await press('Save');
  await expect.poll(events).toEqual([{ id: 'saved', value: 'DO-1001' }, { id: 'close' }]);
  // Comparing all calls also proves that the user is told just once.
  expect(alert.mock.calls).toEqual([[`The order DO-1001 is saved.${warnings}`]]);
});

test('errors tell what they have', () => {
  const xml =
    '<Root><Errors><error><message>No</message><description><![CDATA[Stop]]></description></error></Errors></Root>';
  // Both readers return three texts, with the message first and the description last, and an empty
  // text for what is absent. The JSON reader ends the message with a line break; the XML reader
  // does not.
  expect(getErrorData(xml)).toEqual(['No', '', 'Stop']);
  expect(getErrorOfJsonData('{"Errors":{"error":{"message":"No"}}}')).toEqual(['No\n', '', '']);
});
