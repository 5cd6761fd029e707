/*
 * Drives look-up fields in a browser page against the test server that `startSession` sets up,
 * whose records, request log and network state the tests change and read through `suite`. Apart
 * from the tables for `bindFilter` and `matchWithCSV` at the end, each test mounts a field with
 * `show`, types or presses keys as a user would, and polls with `vi.waitFor`, since suggestions
 * and popups come asynchronously. Results are then read from the host's values, the page or the
 * request log. `suite` and `field` are shared by all tests: the hooks renew the one and dispose of
 * the other, so tests must run one after another.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { headOf, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { parseXml } from '../../base/index.ts';
import { PophelpMetadata } from '../../contract/index.ts';
import { removeCopies, userCopy } from '../../storage/index.ts';
import {
  autoSearchPath,
  bindFilter,
  FieldValues,
  getMVPopUpXmlString,
  LookupField,
  matchWithCSV,
  type LookupSettings,
} from './index.ts';

const customers = { objName: 'sales_order', formNo: 1, fieldName: 'cust_code', paramXml: '<a/>' };
/**
 * The storage key contains the typed text, so each text has a stored answer of its own. A test
 * below reads "customers a" directly and depends on this form.
 */
const query = (typed: string) => ({ path: autoSearchPath(customers, typed), storageKey: `customers ${typed}` });
/**
 * Writing the settings to XML and reading them back gives a complete definition from a partial
 * one, in the form in which the real ones are read. `more` comes last and can replace
 * `autoMinLen`.
 */
const definition = (more: Partial<PophelpMetadata>) =>
  PophelpMetadata.read(parseXml(PophelpMetadata.write({ autoMinLen: '1', ...more })).documentElement);

let suite: TestSuite;
/**
 * Stays set after a test, so in tests that show no field the hook disposes of the last one again.
 * `dispose` must bear repeated calls.
 */
let field: LookupField | undefined;

beforeEach(() => {
  suite = startSession('MAYA');
});
afterEach(async () => {
  field?.dispose();
  // Stored answers outlive a field. If they remained, the next test could find "alb" without a
  // request, and its expected list of searches would fail.
  await removeCopies();
});

/**
 * Mounts a field in the page, where it can take clicks and focus. `more` is spread last, so a test
 * can replace the host's companion settings, such as the definition.
 */
function show(more: Partial<LookupSettings>, host = new FieldValues()) {
  field = new LookupField({
    fieldId: 'Detail1.1.cust_code',
    label: 'Customer',
    host,
    definition: definition({}),
    ...more,
  });
  document.body.append(field.element);
  // Reads the names only, without the detail line. It looks at the shared `field` when called, so
  // after a second `show` the earlier `options` reads the newer field.
  const options = () =>
    [...field!.element.querySelectorAll('[role=option] .velto-SuggestBoxValue')].map((option) => option.textContent);
  return { field, host, options, box: field.control };
}
/**
 * Takes in every request, with null for one that has no CUST_CODE. Comparing the whole array
 * therefore also proves that nothing else was asked.
 */
const searches = () => suite.requests.map(({ url }) => new URLSearchParams(url.split('?')[1]).get('CUST_CODE'));

describe('a lookup that the server answers', () => {
  test('asks once, for what was typed last, and not again for a text that it knows', async () => {
    const { box, options } = show({ query });
    await userEvent.click(box);
    await userEvent.type(box, 'alb');
    await vi.waitFor(() => expect(options()).toEqual(['Albion Stores']));
    // Three letters were typed but only the last state was asked for: neither "a" nor "al" has a
    // request yet.
    expect(searches()).toEqual(['alb']);
    await userEvent.type(box, '{Backspace}');
    await vi.waitFor(() => expect(searches()).toEqual(['alb', 'al']));
    await userEvent.type(box, 'b');
    await vi.waitFor(() => expect(options()).toEqual(['Albion Stores']));
    // Typing "b" after "al" gives "alb" again, whose answer is known, so the log still has two
    // entries.
    expect(searches()).toEqual(['alb', 'al']);
  });

  test('hands over the record and runs the item change when one is picked', async () => {
    const host = Object.assign(new FieldValues(), { recordPicked: vi.fn(), itemChange: vi.fn(async () => {}) });
    const { box, options } = show({ query }, host);
    await userEvent.type(box, 'alb');
    await vi.waitFor(() => expect(options()).toHaveLength(1));
    // The arrow key moves to the first suggestion and Enter picks it; before that, typing alone
    // has not chosen a record.
    await userEvent.keyboard('{ArrowDown}{Enter}');
    expect(host.get('Detail1.1.cust_code')).toBe('C1001');
    expect(host.recordPicked.mock.calls[0]).toMatchObject(['Detail1.1.cust_code', { cust_name: 'Albion Stores' }]);
    expect(host.itemChange.mock.calls).toEqual([['cust_code', '1']]);
  });

  test('finds again without a network what it found before, and says so when it has nothing', async () => {
    const first = show({ query });
    await userEvent.type(first.box, 'alb');
    await vi.waitFor(() => expect(first.options()).toEqual(['Albion Stores']));
    // `show` is about to overwrite the shared variable, and the hook would then dispose of the
    // second field only.
    first.field.dispose();
    suite.network = false;
    const { box, options, field: second } = show({ query });
    await userEvent.type(box, 'alb');
    await vi.waitFor(() => expect(options()).toEqual(['Albion Stores']));
    // Makes "albx", for which no answer was stored, so the field has to report that the list is
    // out of reach instead of claiming that nothing matches.
    await userEvent.type(box, 'x');
    await vi.waitFor(() => expect(second.element.textContent).toContain('The list cannot be reached now'));
  });

  test('finds nothing where the server answers nothing', async () => {
    const answer = vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/xml', body: '' });
    const { box, field } = show({ query });
    await userEvent.type(box, 'zz');
    await vi.waitFor(() => expect(field.element.textContent).toContain('Nothing found'));
    answer.mockRestore();
  });

  test('does not keep an answer that only reports a failure', async () => {
    suite.try('status500');
    const { box, field } = show({ query });
    await userEvent.type(box, 'a');
    await vi.waitFor(() => expect(field.element.textContent).toContain('The list cannot be reached now'));
    // An empty text means that no copy exists. A stored failure would be offered again as the
    // answer for "a".
    expect(await userCopy('customers a').read()).toBe('');
  });
});

describe('a text that is typed and left', () => {
  // Types a text, leaves the field with Tab and returns the outcome. The host stands in for the
  // form: it starts the search that the field hands over and keeps its promise.
  const leave = async (typed: string) => {
    const finding: Promise<boolean>[] = [];
    const host = Object.assign(new FieldValues(), {
      findRecord: (_: string, __: string, find: (signal: AbortSignal) => Promise<boolean>) =>
        void finding.push(find(new AbortController().signal)),
    });
    const { box, field } = show({ query }, host);
    await userEvent.type(box, typed);
    await userEvent.tab();
    // The order matters: properties are evaluated from left to right, so awaiting the search first
    // ensures that value and fault are read after it has ended.
    return { isValue: await finding[0], value: host.get('Detail1.1.cust_code'), fault: field.fault };
  };

  test.each([
    ['a code in other letters', 'c1004', 'C1004', ''],
    ['a name', 'albion stores', 'C1001', ''],
    ['a part that one record has', 'albi', 'C1001', ''],
    ['a part that several have', 'market', 'market', 'Several records match "market". Please choose from the list.'],
    ['nothing known', 'xyz', 'xyz', 'No record matches "xyz". Please choose from the list.'],
  ])('stands for a record: %s', async (_, typed, value, fault) => {
    // A search yields true exactly when there is no fault. With a fault the typed text stays as
    // the value, as "market" does.
    expect(await leave(typed)).toEqual({ isValue: !fault, value, fault });
  });

  test('stands for the record with just this code, where longer ones begin with it', async () => {
    const { company } = suite;
    const [first] = recordsOf(company, 'customer');
    // The record is cloned because its code is changed next; without the clone, C1001 itself would
    // become C100. Now "c100" equals one code and begins others, such as C1001 and C1004.
    company.records.set('customer', [...recordsOf(company, 'customer'), structuredClone(first!)]);
    headOf(recordsOf(company, 'customer').at(-1)!).cust_code = 'C100';
    expect(await leave('c100')).toMatchObject({ value: 'C100', fault: '' });
  });

  test('joins the others as a record, also while the next one is typed', async () => {
    const host = Object.assign(new FieldValues(), {
      findRecord: (_: string, __: string, find: (signal: AbortSignal) => Promise<boolean>) =>
        void find(new AbortController().signal),
    });
    const { box, field } = show({ query, separator: ',' }, host);
    // Slow answers make the searches overlap: the loop commits each text and types the next
    // without waiting for a result.
    suite.try('delay', { milliseconds: 40, times: 9 });
    for (const typed of ['albion', 'c1004', 'xyz']) {
      await userEvent.type(box, typed);
      field.commit();
    }
    // The two codes must be joined in the order typed, while the fault concerns only "xyz", which
    // stays in the box for correction.
    await vi.waitFor(() =>
      expect([host.get('Detail1.1.cust_code'), field.fault]).toEqual(['C1001,C1004', expect.stringContaining('xyz')]),
    );
    expect(box.value).toBe('xyz');
  });

  test('counts as it is without a network', async () => {
    suite.network = false;
    // The code cannot be checked now, so it is accepted as typed, with no fault.
    expect(await leave('C1004')).toEqual({ isValue: true, value: 'C1004', fault: '' });
  });
});

test('Tab leads from open suggestions to the next field, and Alt+Down opens the whole list', async () => {
  const { box, options } = show({ query, list: () => getMVPopUpXmlString(customers, 'all') });
  // Gives Tab a known place to go behind the field. It is not part of the field, so the test
  // removes it itself.
  const next = document.body.appendChild(document.createElement('input'));
  await userEvent.type(box, 'al');
  await vi.waitFor(() => expect(options().length).toBeGreaterThan(1));
  await userEvent.tab();
  expect(document.activeElement).toBe(next);
  next.remove();
  box.focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await vi.waitFor(() => expect(document.querySelector('.lookupList')).not.toBeNull());
  // Later tests look for `.lookupList` in the whole document, so the popup must not stay open.
  document.querySelector<HTMLElement>('.cancelButton')!.click();
});

test('a search finds what is shown, and not what programs keep beside it', async () => {
  const { box, options, field } = show({ query });
  await userEvent.type(box, 'al');
  // Reads the whole text of a suggestion, unlike `options`, because a match may lie in the detail
  // line and not in the name.
  const offered = () => [...field.element.querySelectorAll('[role=option]')].map((option) => option.textContent!);
  await vi.waitFor(() => expect(options()[0]).toBe('Albion Stores'));
  // "false" stands in every record, "Salt Quay" in some.
  expect(offered().filter((text) => !/al/i.test(text))).toEqual([]);
  expect(offered()[0]).toContain('C1001 · Port Ellery');
});

test('a lookup on the device asks the server for no search and passes its filter', async () => {
  const host = new FieldValues([['Detail1.1.region', 'N']]);
  // `:region:` is filled from the host's "Detail1.1.region", the field in the same row as the
  // look-up. With "N" there, only records of that region may be offered.
  const { box, options } = show(
    { query, definition: definition({ dataModelName: 'customer', filterExpr: 'region == :region:' }) },
    host,
  );
  await userEvent.click(box);
  await vi.waitFor(() => expect(options().length).toBeGreaterThan(1));
  const shown = options();
  expect(shown).toContain('Albion Stores');
  expect(shown).not.toContain('Bay Trading');
  // A `query` was given too, yet the data model takes precedence and no search request goes out.
  expect(suite.requests.filter(({ url }) => url.includes('AUTO_SEARCH'))).toEqual([]);
});

test('a list on the device lets several be chosen, by the column that the definition names', async () => {
  const host = new FieldValues([['Detail1.1.cust_code', 'Cedar & Sons,Sold last year']]);
  const several = definition({ dataModelName: 'customer', multiOpt: '1', defaultCol: '2' });
  const { element } = show({ definition: several, separator: ',' }, host).field;
  await userEvent.click(element.querySelector('button[aria-label^="List"]')!);
  // Only "Cedar & Sons" is marked: `defaultCol` 2 makes the names the values, and no record has
  // "Sold last year".
  await vi.waitFor(() => expect(document.querySelectorAll('.lookupList .selectedBorder')).toHaveLength(1));
  await userEvent.click(document.querySelector('.lookupList [role=option]')!);
  await userEvent.click(document.querySelector('.doneButton')!);
  // The list does not know every value of the field.
  expect(host.get('Detail1.1.cust_code')).toBe('Sold last year,Cedar & Sons,Albion Stores');
});

test('keys search the list, walk through it and choose, and say where they are', async () => {
  const host = new FieldValues();
  const { element } = show({ definition: definition({ dataModelName: 'customer' }) }, host).field;
  await userEvent.click(element.querySelector('button')!);
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('type')).toBe('search'));
  // Enter in the search box chooses only when a single record is left. Several match "market", so
  // the list must stay open.
  await userEvent.keyboard('market{Enter}');
  const list = document.querySelector('.lookupList [role=listbox]')!;
  expect(list.querySelectorAll('[role=option]').length).toBeGreaterThan(1);
  // The first Down moves the focus into the list and reaches row 0; the others lead to 1, back to
  // 0 and to 1 again. The second row is the one chosen.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{ArrowDown}');
  // Must be read before Enter, which closes the popup and takes the row out of the page.
  const reached = document.getElementById(list.getAttribute('aria-activedescendant')!)!.textContent;
  await userEvent.keyboard('{Enter}');
  expect(reached).toContain(host.get('Detail1.1.cust_code'));
  expect(list.isConnected).toBe(false);
});

test('a kept list opens without the server, and takes in what is new there', async () => {
  const { element } = show({ list: (renewed) => getMVPopUpXmlString(customers, 'customers', renewed) }).field;
  // Closes the popup of an earlier call, if there is one, and opens a new one. C1001 is in both
  // the kept and the renewed list, so waiting for it does not tell which is shown.
  const open = async () => {
    document.querySelector<HTMLElement>('.cancelButton')?.click();
    await userEvent.click(element.querySelector('button')!);
    await vi.waitFor(() => expect(document.querySelector('.lookupList')?.textContent).toContain('C1001'));
  };
  const names = () => document.querySelector('.lookupList')!.textContent;
  await open();
  headOf(recordsOf(suite.company, 'customer')[0]!).cust_name = 'Albion & Daughters';
  await open();
  await vi.waitFor(() => expect(names()).toContain('Albion & Daughters'));
  suite.network = false;
  await open();
  // Checked without further waiting and without a network: the renewal must have replaced the kept
  // copy, not just the rows on the screen.
  expect(names()).toContain('Albion & Daughters');
  document.querySelector<HTMLElement>('.cancelButton')!.click();
});

describe('a filter', () => {
  const rows = [
    { site: "O'Hara", qty: '5' },
    { site: 'S1', qty: '7' },
  ];
  // Expected are the indexes of the rows that pass. Put into the expression as source, the third
  // value would make it true for every row; compared as one text, it equals no site. In the last
  // case "S1" has a sufficient quantity but lacks "Har".
  test.each([
    ['compares columns with fields', 'site == :site:', 'S1', [1]],
    ['takes a quote in a value as it stands', 'site == :site:', "O'Hara", [0]],
    ['cannot be changed by a value', "site == ':site:'", "x' || '1' == '1", []],
    ['looks into texts', 'site.indexOf(:site:) > -1 && value.qty > 4', 'Har', [0]],
  ])('%s', (_, expression, value, expected) => {
    const holds = bindFilter(expression, () => value);
    expect(rows.flatMap((row, at) => (holds(row) ? [at] : []))).toEqual(expected);
  });
});

// The arguments follow `matchWithCSV`. "C1-Albion" splits into "C1" and "Albion": with column 1
// only "C1" counts, with 2 either does. For the list with commas the texts are not consulted, so
// they may be empty.
test.each([
  ['one of several', 'A, C1 ,B', 'C1', '', 1, true],
  ['the code in front of a description', 'C1', 'C1', 'C1-Albion', 1, true],
  ['a description where the code counts', 'Albion', 'Albion', 'C1-Albion', 1, false],
  ['a description where any column counts', 'Albion', 'Albion', 'C1-Albion', 2, true],
  ['another letter case', 'c1', 'C1', 'C1', 1, false],
  ['nothing', null, '', '', 1, false],
])('a field holds %s', (_, source, match, feedValue, defaultCol, expected) => {
  expect(matchWithCSV(source, match, feedValue, defaultCol)).toBe(expected);
});
