/*
 * Drives form pages in a real browser against a session started for each test, and checks what the
 * user sees, what the transaction holds and what was requested. `open` opens an object of that
 * session, while `showFields` writes a layout and a row itself; both hand over to `show`, which
 * draws the page and returns helpers to find its fields. Whatever a test puts into the document is
 * noted in `endings`, which run after it. Field ids have the form `Detail1.1.name`: form 1, row 1.
 * A few tests at the end need no transaction and work on a single function or widget.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startSession } from '../../../test/session.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { MenuEntry, writeLayoutElement, type LayoutElement } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { ObjDetails } from '../../objects/index.ts';
import { OpenTransaction } from '../transaction/index.ts';
import { FieldValues } from '../../widgets/index.ts';
import { FreeFormPage, resizeMainContentPanel } from './index.ts';
import { SwitchesField } from './switches-field.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;
/**
 * Cleanup steps of the running test. The list is emptied after use, or the next test would dispose
 * of the same pages again.
 */
let endings: (() => void)[] = [];

beforeEach(() => {
  suite = startSession();
  // The alert resolves at once, so code that awaits it goes on without a click. Its texts are read
  // from the mock.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  vi.spyOn(window, 'open').mockReturnValue(null);
});
afterEach(() => {
  for (const end of endings) end();
  endings = [];
});

/**
 * Expects a transaction whose row and layout are in place, because the page reads the layout and
 * draws its inputs in its constructor.
 */
function show(transaction: OpenTransaction) {
  const formPage = new FreeFormPage(
    transaction,
    transaction.pages.current.formNo,
    transaction.pages.current.domId || 1,
  );
  document.body.append(formPage.element);
  // The page goes before its transaction, so its inputs have stopped listening when that ends.
  endings.push(
    () => formPage.dispose(),
    () => transaction.end(),
  );
  const box = (name: string) => document.getElementById(`Detail1.1.${name}`) as HTMLInputElement;
  // Gives '' where the element for messages is there but empty, and undefined where the field has
  // none. A test for '' therefore also proves that the field can show a message.
  const messageAt = (name: string) => box(name).closest('.inputField')!.querySelector('[role=alert]')?.textContent;
  return { formPage, transaction, box, messageAt };
}

async function open(objName: string) {
  const transaction = new OpenTransaction({ entry: MenuEntry.of({ objName, objType: 'T' }), mode: 'A' });
  // A failed opening ends the test here, rather than later at a field that cannot be found.
  expect(await transaction.open()).toBe(true);
  return show(transaction);
}

/** A page with just these fields. */
function showFields(columns: Partial<LayoutElement<'ColumnObject'>>[], values: Record<string, string> = {}) {
  // This transaction is never opened. Layout and row are put in by hand, both for form 1, or `box`
  // would find nothing.
  const transaction = new OpenTransaction({ entry: MenuEntry.of({ objName: 'trial', objType: 'T' }), mode: 'A' });
  ObjDetails.of('trial').setLayout(1, columns.map((column) => writeLayoutElement('ColumnObject', column)).join(''));
  transaction.data.putRow({ formNo: 1, domId: 1, dbId: '', values });
  return show(transaction);
}

describe('a page that cannot be left', () => {
  test('tells what is missing at each field, and leads to the first one, out of a closed group too', async () => {
    const { formPage, transaction, box, messageAt } = await open('sales_order');
    // With the customer filled in, the empty terms are the first thing missing, so that is where
    // the focus must go.
    transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001', 'Detail1.1.terms': '' });
    const header = formPage.element.querySelector<HTMLElement>('.groupHeader')!;
    header.click();
    // Proves that the click has closed the group. The focus further down can then only arrive if
    // `reveal` has opened it again, as a hidden input takes none.
    expect(box('terms').checkVisibility()).toBe(false);
    expect(formPage.check()).toBe(false);
    expect(messageAt('terms')).toBe('Terms must be filled.');
    await vi.waitFor(() => expect(document.activeElement).toBe(box('terms')));
    await userEvent.selectOptions(box('terms'), 'Cash');
    expect(messageAt('terms')).toBe('');
    expect(formPage.check()).toBe(true);
  });

  test('stops at a date that is none, also on a page that was drawn anew', async () => {
    const { formPage, transaction, box } = await open('sales_order');
    transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001' });
    await userEvent.fill(box('delivery_date'), '31/02/2027');
    expect(formPage.check()).toBe(false);
    // Both pages give their inputs the same ids, so the first one goes before the second is drawn.
    formPage.dispose();
    const again = show(transaction);
    // Forgets the alerts of the first page, so that "exactly once" counts the second check alone.
    vi.mocked(VeltoAlertBox.getInstance().showAlert).mockClear();
    expect(again.formPage.check()).toBe(false);
    expect(again.messageAt('delivery_date')).toBe('Invalid date ');
    expect(VeltoAlertBox.getInstance().showAlert).toHaveBeenCalledExactlyOnceWith(
      'Delivery having invalid date, please input a valid date ',
    );
  });

  test('shows what the server has found, until the field changes', async () => {
    const { transaction, box, messageAt } = await open('sales_order');
    transaction.faults.set('Detail1.1.cust_code', 'This customer is on hold.');
    expect(messageAt('cust_code')).toBe('This customer is on hold.');
    // Typing into another field must leave the message alone; only a change of the field it
    // belongs to removes it.
    await userEvent.type(box('reference'), 'x');
    expect(messageAt('cust_code')).toBe('This customer is on hold.');
    await userEvent.type(box('cust_code'), 'C');
    expect(messageAt('cust_code')).toBe('');
  });
});

test('the answer to a change fills other fields, while the user types on where Enter has led him', async () => {
  const { transaction, box } = await open('sales_order');
  transaction.fields.fill({ 'Detail1.1.reference': 'PO' });
  await userEvent.type(box('cust_code'), 'C1001');
  await expect.element(page.getByRole('option', { name: 'Albion Stores' })).toBeVisible();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(box('reference'));
  // Typing replaces the "PO" that was there, so Enter must have selected it. With the caret merely
  // behind it, the field would read "POPO 4711".
  await userEvent.keyboard('PO 4711');
  await vi.waitFor(() => expect(box('cust_name').value).toBe('Albion Stores'));
  // Looked at only after the customer's name has arrived, to show that the answer did not
  // overwrite what was typed meanwhile.
  expect(box('reference').value).toBe('PO 4711');
  expect(document.activeElement).toBe(box('reference'));
});

test.each([
  ['at once', '', true],
  ['once the keyboard has gone, where the typed text is looked up', 'al', false],
])('the list of a lookup opens %s, and what is chosen goes into the field', async (_, typed, opens) => {
  suite.signIn('OMAR');
  const { transaction, box } = await open('customer');
  await userEvent.fill(box('head_office'), typed);
  await userEvent.click(page.getByLabelText('List of Belongs to'));
  // The button must take the focus from the box, because a phone's keyboard stays open as long as
  // a text box has it.
  expect(document.activeElement).not.toBe(box('head_office'));
  await new Promise((resolve) => setTimeout(resolve, 200));
  // After 200 milliseconds the list is open for an empty box, but not yet for "al". The click
  // below waits until the entry appears, so it suits both cases.
  expect(document.querySelector('.entryPopup') !== null).toBe(opens);
  await page.getByText('Cedar & Sons').click();
  expect(transaction.fields.get('Detail1.1.head_office')).toBe('C1003');
});

// Three rows have no settings and so get the edit style `multi`; the last one reaches the same
// input by its format. Texts turn to upper case before they are compared: "b" becomes "B", which
// "A,B" has already, so nothing is added.
test.each([
  ['one that is there already', 'b{Enter}', 'A,B'],
  ['a new one', 'c{Enter}', 'A,B,C'],
  ['one that a comma ends', 'd,', 'A,B,D'],
  ['by its format', 'e{Enter}f{Enter}', 'A,B,E,F', { format: 'multiInput' }],
])('a field takes several texts: %s', async (_, typed, expected, settings: object = { editStyle: 'multi' }) => {
  const { transaction, box } = showFields([{ name: 'tags', textCase: 'upper', ...settings }], { tags: 'A,B' });
  await userEvent.type(box('tags'), typed);
  expect(transaction.fields.get('Detail1.1.tags')).toBe(expected);
  expect(box('tags').value).toBe('');
});

test('a document goes to the transaction as the server knows it', async () => {
  const { formPage, transaction } = showFields([{ name: 'label', editStyle: 'document' }]);
  // The server has a new one since a time without a network.
  transaction.server.editorId = 'LATER';
  await userEvent.upload(formPage.element.querySelector('[type=file]')!, new File(['B-7'], 'label.txt'));
  await vi.waitFor(() => expect(transaction.fields.get('Detail1.1.label')).toBe('label.txt'));
  const upload = suite.requests.find(({ url, body }) => (url + body).includes('UPLOAD_DOCUMENT'))!;
  expect(upload.url + upload.body).toContain('LATER');
});

test('a text that no record matches stops the page once, and may then go to the server', async () => {
  suite.signIn('OMAR');
  const { box, formPage, messageAt, transaction } = await open('customer');
  const values = { cust_code: 'C9', cust_name: 'New Shop', region: 'N' };
  // Fills the other fields, so that only `head_office` can stop the page.
  transaction.fields.replace(transaction.data.getRow(1, 1)!, values);
  await userEvent.fill(box('head_office'), 'nowhere');
  await userEvent.tab();
  await transaction.fields.waitUntilIdle();
  // The text ends up as it was, "nowhere", so the message about it must still stand.
  await userEvent.type(box('head_office'), 's{Backspace}');
  expect(messageAt('head_office')).toBe('No record matches "nowhere".');
  // The calls run from left to right: the first check refuses, the second lets the same text pass.
  expect([formPage.check(), formPage.check()]).toEqual([false, true]);
  expect(transaction.fields.get('Detail1.1.head_office')).toBe('nowhere');
});

test('a list whose file cannot be loaded says so, and another try brings it', async () => {
  // The form asks for it before its page does.
  suite.try('status500', { match: 'item_group', times: 2 });
  const { box } = await open('wo_observ_entry');
  const text = () => box('goods_group').parentElement!.textContent;
  await vi.waitFor(() => expect(text()).toContain('This list could not be loaded.'));
  await page.getByRole('button', { name: 'Try again' }).click();
  await vi.waitFor(() => expect(text()).toContain('Dry goods'));
  expect(text()).not.toContain('could not be loaded');
  // The file that all users share is only asked for where the user has none.
  const files = suite.requests.flatMap(({ url }) => /SCOPE_DATA([^?]*)/.exec(url)?.[1] ?? []);
  // The requests of the form and of the page use up the two failures; the button makes the third,
  // which succeeds. A failure does not lead to the shared file, so the path stays the user's own.
  expect(files).toEqual(Array(3).fill('/MAYA/item_group.json'));
});

describe('a step waits for a document that is being sent', () => {
  const choose = async (trial: Parameters<TestSuite['try']>[0]) => {
    const shown = showFields([{ name: 'label', editStyle: 'document' }]);
    // Set before the file is chosen, because choosing it starts the upload.
    suite.try(trial, { match: 'UPLOAD_DOCUMENT', milliseconds: 300 });
    await userEvent.upload(shown.formPage.element.querySelector('[type=file]')!, new File(['B-7'], 'label.txt'));
    return { ...shown, fields: shown.transaction.fields };
  };

  test('until it is there', async () => {
    const { fields } = await choose('delay');
    await fields.waitUntilIdle();
    expect(fields.get('Detail1.1.label')).toBe('label.txt');
  });

  test('until the user moves on without it', async () => {
    const { fields, formPage } = await choose('never');
    // Not awaited yet: the upload never ends, so only `moveOn` can settle this promise.
    const idle = fields.waitUntilIdle();
    fields.moveOn();
    await idle;
    expect(VeltoAlertBox.getInstance().showAlert).toHaveBeenCalledWith('label.txt was not sent, and is missing.');
    expect(formPage.check()).toBe(true);
  });

  test.each([
    ['status500', /^label.txt could not be sent.$/],
    ['no', /^label.txt was not taken: /],
  ] as const)('and stops once if that fails, before it or meanwhile: %s', async (trial, message) => {
    const { fields, formPage, messageAt } = await choose(trial);
    await vi.waitFor(() => expect(messageAt('label')).toMatch(message));
    expect([formPage.check(), formPage.check()]).toEqual([false, true]);
    // A second upload that fails while the step is already waiting for it. Here the wait itself
    // rejects and counts as the one stop, so the next wait and the check both pass.
    void fields.run('Detail1.1.label', 'upload', () => Promise.reject(new Error('label.txt is too large.')));
    await expect(fields.waitUntilIdle()).rejects.toThrow();
    expect(messageAt('label')).toBe('label.txt is too large.');
    await fields.waitUntilIdle();
    expect(formPage.check()).toBe(true);
  });
});

describe('an argument field', () => {
  const openArgument = async (value: string) => {
    const { transaction, box, messageAt, formPage } = await open('driver_day');
    transaction.fields.fill({
      'Detail1.1.driver': 'Ines',
      'Detail1.1.parked_at': '1,2',
      'Detail1.1.delivers_for': value,
    });
    // The id contains dots, which a selector starting with # would take for classes.
    const types = formPage.element.querySelector<HTMLSelectElement>('[id="Detail1.1.delivers_for"]')!;
    const typeOf = () => types.selectedOptions[0]!.textContent;
    return {
      transaction,
      box,
      messageAt,
      formPage,
      typeOf,
      readValue: () => transaction.fields.get('Detail1.1.delivers_for'),
    };
  };

  // A value without a type, "S001,S002", shows as the first type. An unknown type, "other=1",
  // selects nothing and has no parts.
  test.each([
    ['site_code=S001,S002', 'These sites', ['S001,S002']],
    ['S001,S002', 'These sites', ['S001,S002']],
    ['site_code_range=S001,', 'From site to site', ['S001', '']],
    ['site_code_all', 'All sites', []],
    ['other=1', '', []],
  ])('shows "%s" as "%s"', async (value, type, entries) => {
    const { formPage, typeOf, readValue } = await openArgument(value);
    const shown = [...formPage.element.querySelectorAll('.argumentParts > .inputField')].map((part) => {
      const tokens = [...part.querySelectorAll('.token-input-token > p')].map((token) => token.textContent);
      // A part with tokens gives their texts, joined by commas; without tokens the join is empty
      // and the text of its input counts.
      return tokens.join() || part.querySelector('input')!.value;
    });
    // The value must come back unchanged: merely showing "S001,S002" may not add a type to it.
    expect([typeOf(), shown, readValue()]).toEqual([type, entries, value]);
  });

  test('takes the sites whose names were typed, and refuses others, also on the way to the next page', async () => {
    const { transaction, box, formPage, readValue } = await openArgument('');
    await userEvent.selectOptions(box('delivers_for'), 'From site to site');
    expect(readValue()).toBe('');
    await userEvent.fill(page.getByLabelText('From', { exact: true }), 'harb');
    await userEvent.fill(page.getByLabelText('To', { exact: true }), 'nowhere');
    // Passes because the names are still being looked up. The refusal is only known once the
    // fields are idle, which is why a step has to wait for that.
    expect(formPage.check()).toBe(true);
    await transaction.fields.waitUntilIdle();
    // "harb" has become the code of its site, while "nowhere" stays as typed.
    expect(readValue()).toBe('site_code_range=S001,nowhere');
    expect(transaction.faults.get('Detail1.1.delivers_for')).toContain('No record matches "nowhere"');
    expect(formPage.check()).toBe(false);
    expect(page.getByText(/No record matches/).elements()).toHaveLength(1);
    await userEvent.selectOptions(box('delivers_for'), 'All sites');
    await vi.waitFor(() => expect(readValue()).toBe('site_code_all=S001,S002,S003,S004'));
    expect(formPage.check()).toBe(true);
  });
});

test.each([
  ['[phone]', '+47 555 02 100', 'tel:+4755502100', ''],
  ['[phone]', '', '', 'Please Enter Mobile Number.'],
  ['[email]', 'maya@example.com', 'mailto:maya@example.com', ''],
  ['[email]', 'maya@example.com?bcc=eve@example.com', '', 'Please Enter Valid Mail Id.'],
  ['[weburl]', 'example.com', 'https://example.com', ''],
  ['[weburl]', 'javascript:alert(1)', 'https://javascript:alert(1)', ''],
])('a field of the format %s with "%s"', (format, text, address, refusal) => {
  state.callerInterface = 'BROWSER';
  const { formPage } = showFields([{ name: 'contact', format }], { contact: text });
  formPage.element.querySelector<HTMLElement>('.fieldAction')!.click();
  expect(vi.mocked(window.open).mock.calls.map(([opened]) => opened)).toEqual(address ? [address] : []);
  expect(vi.mocked(VeltoAlertBox.getInstance().showAlert).mock.calls.flat()).toEqual(refusal ? [refusal] : []);
});

// The widths lie on both sides of each limit: two columns from 640, three from 1024. The panel of
// tax details stays at two even with 1200.
test.each([
  [639, '', 'freeFormContentOneColumn'],
  [640, '', 'freeFormContentTwoColumn'],
  [1023, '', 'freeFormContentTwoColumn'],
  [1024, '', 'freeFormContentThreeColumn'],
  [1200, 'TaxDetailsFlowPnl', 'freeFormContentTwoColumn'],
])('a page of %i pixels %s has its columns', (width, id, style) => {
  const group = h('div', { class: 'grpBoxfreeFormContents groupContainer' });
  const container = h('div', { id, class: 'own', style: `width:${width}px` }, group);
  document.body.append(container);
  endings.push(() => container.remove());
  resizeMainContentPanel(container, true);
  // With group boxes the columns go to the group, and the container keeps its classes. Without
  // them, below, the container gets the columns and keeps "own".
  expect([container.className, group.className]).toEqual(['own', `${style} groupContainer`]);
  resizeMainContentPanel(container);
  expect(container.className).toBe(`own ${style} freeformColumnContainer`);
});

test('questions without an answer do not show as "Yes" in a read-only field', () => {
  const questions = new Map(Object.entries({ MX: 'Mixer', FL: 'Floor' }));
  const host = new FieldValues([['Detail1.1.cleaned', '{"MX":"Yes"}']]);
  const field = new SwitchesField({ fieldId: 'Detail1.1.cleaned', host, questions, readOnly: true });
  // "Mixer" has a switch, which adds no text; "Floor" has no answer, so a note stands in place of
  // its switch.
  expect(field.element.textContent).toBe('MixerFloorNot answered');
  expect(field.element.querySelectorAll('[role=switch]')).toHaveLength(1);
});

test('group boxes open and close together', async () => {
  const { formPage } = await open('sales_order');
  const headers = [...formPage.element.querySelectorAll('.groupHeader')];
  const states = () => headers.map((header) => header.querySelector('button')!.ariaExpanded);
  const choose = async (name: string) => {
    await userEvent.click(headers[0]!, { button: 'right' });
    // Without `exact`, "Expand" would match any longer name that contains it.
    await page.getByRole('button', { name, exact: true }).click();
  };
  await choose('Collapse All');
  expect(states()).toEqual(['false', 'false']);
  await choose('Expand');
  expect(states()).toEqual(['true', 'false']);
});
