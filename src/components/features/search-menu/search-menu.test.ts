/*
 * Tests the search menu from single conditions up to the query that `openList` receives. The first
 * two tests call the filter functions directly, with three columns made here; the others show the
 * component, or call its service, against a `suite` that is started anew before each test. That
 * suite counts requests, can spoil a chosen answer and can cut the network. The signed-in user and
 * the date pattern come from `localStorage`, so both must be set before anything is shown or
 * loaded.
 */
import { application, show, startPage } from '../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { savedFiltersOf } from '../../../../server/company/search.ts';
import { findObject } from '../../../../server/company/index.ts';
import { ColumnInfo, componentCopies, type FilterOperator, type ListQuery } from '../../../contract/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import {
  createFilter,
  getAdvQuery,
  getFilterExpr,
  readFilterRecord,
  readValues,
  writeFilterRecord,
  type FilterColumn,
} from './filters.ts';
import { AppSearchMenuComponent } from './search-menu.ts';
import { SearchMenuService } from './search-menu-service.ts';

/**
 * Given to the filter functions directly and also stored for the page, so that both read days
 * alike.
 */
const pattern = 'dd/MM/yyyy';
const column = (logicalName: string, type: string): FilterColumn => {
  const physicalName = `H.${logicalName.toUpperCase()}`;
  return { ...ColumnInfo.of({ displayName: logicalName, logicalName, physicalName, type }), options: null };
};
/**
 * One column for each way of reading a value: text is trimmed and quoted, a number loses its
 * grouping marks, and a day must exist in the calendar.
 */
const columns = [column('name', 'char'), column('amount', 'decimal'), column('day', 'date')];

// The last item is part of either the condition or the error message. In `a, b c,d'` the commas
// part three values, the blank inside `b c` stays and the quote is doubled. `1.234,5` and
// `1,234.50` show that the last mark is taken as the decimal one.
test.each<[field: string, operator: FilterOperator, texts: string[], expected: string]>([
  ['name', '=', [" O'Hara "], " H.NAME = 'O''Hara' "],
  ['name', 'LIKE ENDS WITH', ['x'], " H.NAME LIKE '%x' "],
  ['name', 'LIKE STARTS WITH', ['x'], " H.NAME LIKE 'x%' "],
  ['name', 'CONTAINS', ["'"], " H.NAME LIKE '%''%' "],
  ['name', 'IN', ["a, b c,d'"], " H.NAME IN ('a','b c','d''') "],
  ['name', 'BETWEEN', [' New  York', "Oslo' "], " H.NAME BETWEEN 'New  York' AND 'Oslo''' "],
  ['amount', '>=', ['1,234.50'], " H.AMOUNT >= '1234.50' "],
  ['amount', 'BETWEEN', ['-5', '1.234,5'], " H.AMOUNT BETWEEN '-5' AND '1234.5' "],
  ['amount', '=', ["1 OR '1'='1"], 'is not a number'],
  ['amount', 'BETWEEN', ['20', '3'], 'before the first'],
  ['day', '<', ['31/02/2027'], 'is not a date'],
  ['name', 'IN', [' , '], 'Provide Value'],
])('%s %s %j, entered or asked for, is written as %s', (field, operator, texts, expected) => {
  const { physicalName } = columns.find(({ logicalName }) => logicalName === field)!;
  // Takes the whole way of a filter: values, record, conditions read back from the record,
  // expression. A fault in any of these steps ends up in the returned text.
  const write = (isAsked: boolean) => {
    try {
      // A question mark for each value makes the condition ask for it later. The texts then arrive
      // as `answers`, so they are checked when the expression is written and not when the
      // condition is built.
      const values = isAsked
        ? texts.map(() => '?')
        : readValues(column(field, typeOf(field)), operator, texts, pattern);
      const condition = { column: physicalName, operator, values, joint: '' } as const;
      const record = writeFilterRecord([condition], columns, {
        selectedInputFieldIndx: null,
        editselectedFilterName: '',
      });
      const filter = { ...createFilter(readFilterRecord(record, columns), 'F'), answers: isAsked ? texts : [] };
      return getFilterExpr(filter, columns, pattern);
    } catch (error) {
      // Returning the message lets one `toContain` serve the good rows and the refused ones.
      return (error as Error).message;
    }
  };
  for (const isAsked of [false, true]) expect(write(isAsked)).toContain(expected);
});
/**
 * May stand below the table that uses it, because test bodies run only after the module has been
 * evaluated.
 */
const typeOf = (field: string) => columns.find(({ logicalName }) => logicalName === field)!.type;

test('filters are joined by And, conditions as they were chosen; only offered columns are taken', () => {
  // A joint links its condition to the next one, so the last condition has none.
  const conditions = [
    { column: 'H.NAME', operator: '=', values: ['a'], joint: 'OR' },
    { column: 'H.NAME', operator: '!=', values: ['b'], joint: '' },
  ] as const;
  const built = createFilter(
    conditions.map((one) => ({ ...one, values: [...one.values] })),
    'built',
  );
  // A saved expression goes into the query as it is, within brackets.
  const saved = { ...createFilter([], 'saved'), savedExpression: 'H.DAY < TODAY()' };
  const query = (...filters: (typeof built)[]) => getAdvQuery(filters, columns, pattern);
  // The third filter equals the second but has no tick, and so adds nothing.
  expect(query(saved, built, { ...built, isTicked: false })).toBe(
    "(H.DAY < TODAY())And( H.NAME = 'a' Or H.NAME != 'b' )",
  );
  expect(query()).toBe('');
  const replaced = { selectedInputFieldIndx: null, editselectedFilterName: '' };
  // The second name belongs to no column. Reading must refuse the whole record, or the name's text
  // would become part of the expression.
  const record = {
    ...writeFilterRecord(built.conditions, columns, replaced),
    fieldNameArrLst: ['name', '1=1 OR H.NAME'],
  };
  expect(() => readFilterRecord(record, columns)).toThrow();
});

let suite: TestSuite;
/**
 * The unused parameters give the recorded calls their types, so that `lastCall` can be read by
 * position.
 */
const openList = vi.fn(async (_objName: string, _query?: ListQuery) => true);
beforeEach(() => {
  suite = startPage({ openList, mayCloseComponent: async () => true });
  Object.assign(localStorage, { userName: 'MAYA', APPL_DATE_FORMAT: pattern });
  // The mock outlives a single test, and `lastCall` would otherwise still show the query of the
  // one before.
  openList.mockClear();
});

const open = (compData: object = {}) => {
  const pluginMetadata = new ConfigMap();
  pluginMetadata.put('compData', compData);
  return show(AppSearchMenuComponent, { pluginMetadata });
};
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
/**
 * `at` counts fields of the same label from 0, so 1 is the field of the second condition.
 */
const choose = (label: string, text: string, at = 0) =>
  page.getByLabelText(label, { exact: true }).nth(at).selectOptions(text);
const labels = () => [...document.querySelectorAll('.qv-filter-label')].map((one) => one.textContent);

test('an object is searched by looked-up arguments, permanent filters and built ones, and once more with another amount', async () => {
  const delivery = findObject(suite.company, 'delivery')!;
  const user = suite.company.users.find(({ code }) => code === 'MAYA')!;
  // The filter is a default one: it appears in the expected query although no step here ticks it.
  savedFiltersOf(suite.company, user, delivery).push({
    ...{ name: 'Late', expression: 'H.DUE_DATE < TODAY()', isDefault: true },
  });
  // The text "null" counts as no name, so the list of objects shows first.
  await open({ objName: 'null' });
  expect(document.documentElement.style.getPropertyValue('--themeColor')).toBe('#7bc6ff');
  await press('Deliveries delivery');
  await press('Customer: Choose');
  for (const name of ['Albion Stores', 'Blue Anchor Deli']) await page.getByRole('dialog').getByText(name).click();
  await press('Done');
  await press('Add');
  await choose('Joined by', 'And');
  await expect.element(page.getByRole('alert')).toHaveTextContent('No Filter Expression Is Created !');
  await choose('Field', 'Region');
  await press('Done');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Select Appropriate Operator');
  await choose('Operator', '=');
  // The user picks the name North, but the query carries its code, N.
  await choose('Value', 'North');
  // The second choice replaces the first joint and adds no further condition, so the next field is
  // still at 1.
  await choose('Joined by', 'And');
  await choose('Joined by', 'Or');
  await choose('Field', 'Amount', 1);
  await choose('Operator', '>', 1);
  await choose('Value or prompt', 'Prompt', 1);
  await press('Done');
  await press('Search');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please enter value for Amount field.');
  const amount = page.getByLabelText('Amount >').last();
  // A built filter starts with a tick, which this click removes. Entering the amount has to set it
  // again, since the expected query contains the filter.
  await page.getByRole('checkbox', { name: /^Region = North/ }).click();
  await amount.fill('1,500');
  await press('Search');
  // Arguments without a value are sent too, as empty texts. The two customers become one value
  // with a comma between the codes.
  const feedArguments = [
    { name: 'cust_code', type: 'char', value: expect.stringMatching(/^C\d+,C\d+$/) },
    { name: 'due_date', type: 'date', value: '' },
    { name: 'carrier', type: 'char', value: '' },
  ];
  const expression = (text: string) => `(H.DUE_DATE < TODAY())And( H.REGION = 'N' Or H.AMOUNT > '${text}' )`;
  await expect
    .poll(() => openList.mock.lastCall)
    .toEqual(['delivery', { expression: expression('1500'), feedArguments }]);
  await amount.fill('20');
  // A double click in a field selects its number, and does not open the filter's editor.
  await amount.dblClick();
  expect(document.querySelector('dialog')).toBeNull();
  await press('Search');
  // Polled, because `lastCall` holds the query with 1500 until the second search has got through.
  await expect.poll(() => openList.mock.lastCall?.[1]?.expression).toBe(expression('20'));
});

test('an edited filter takes the last place, and a removed one leaves nothing behind', async () => {
  await open({ objName: 'delivery' });
  for (const name of ['Hill', 'Quay']) {
    await press('Add');
    await choose('Field', 'Name');
    await choose('Operator', 'CONTAINS');
    await page.getByRole('textbox', { name: 'Value' }).fill(name);
    await press('Done');
  }
  await press('Edit Name CONTAINS Hill');
  await page.getByRole('textbox', { name: 'Value' }).fill('Lane');
  await press('Done');
  // Built filters follow the permanent ones, whose three labels are skipped.
  await expect.poll(() => labels().slice(3)).toEqual(['Name CONTAINS Quay', 'Name CONTAINS Lane']);
  await press('Edit Name CONTAINS Quay');
  await press('Remove');
  await press('Search');
  await expect
    .poll(() => openList.mock.lastCall?.[1]?.expression)
    .toBe("( H.NAME LIKE '%Lane%' )".replace('NAME', 'CUST_NAME'));
});

test('the list of objects is kept for its user; a damaged copy is loaded again', async () => {
  const service = (await application()).injector.get(SearchMenuService);
  const form = { SQL_INPUT: '', EDITOR_ID: '', FORM_NO: '', PARAMXML: '', PKVLAUE: '', EDIT_FLAG: '' };
  const parameters = { ACTION: 'AUTO_SEARCH_POPHELP', FIELD_NAME: 'OBJ_NAME__SCOPE', OBJ_NAME: '', ...form };
  // Returns how many requests a load took; 0 means that the device's copy was used.
  const load = async (isRefreshed = false) => {
    const before = suite.requests.length;
    const rows = await service.getPophelpData(parameters, 'OBJ_NAME__SCOPE', isRefreshed, '');
    expect(rows.map(({ id }) => id)).toContain('Deliveries (delivery)');
    return suite.requests.length - before;
  };
  // The awaits run in order: the first load stores a copy, the second uses it, and the third asks
  // again because it refreshes.
  expect([await load(), await load(), await load(true)]).toEqual([1, 0, 1]);
  // Broken JSON, JSON that is no list, and a list whose row has no id.
  for (const damaged of ['[{', '{}', '[null]']) {
    // The key consists of user, look-up and object name; the last is empty here, hence the
    // underscore at the end.
    componentCopies.put('MAYA_OBJ_NAME__SCOPE_', damaged);
    expect([await load(), await load()]).toEqual([1, 0]);
  }
  // Without a user there is no key, so nothing is stored and each load asks the server.
  localStorage.removeItem('userName');
  expect([await load(), await load()]).toEqual([1, 1]);
});

test('an object that cannot be loaded can be tried again, and opens without a network from then on', async () => {
  suite.try('status500', { match: 'OBJ_DETAILS' });
  await open({ objName: 'delivery' });
  await press('Try again');
  await expect.element(page.getByText('Not delivered')).toBeVisible();
  // The successful second try has stored the answers under the user's name, and these now replace
  // the server's.
  suite.network = false;
  await open({ objName: 'delivery' });
  await expect.element(page.getByText('Not delivered')).toBeVisible();
});

test('uploads of an object show since a day, and stay when an answer cannot be read', async () => {
  await open({ objName: 'customer' });
  await press('Uploads');
  await expect.element(page.getByText(/New outlets/)).toBeVisible();
  expect(document.querySelectorAll('.qv-job')).toHaveLength(1);
  // Address and body are joined so that the pattern finds the parameters in either of them.
  const lastRequest = suite.requests.at(-1)!;
  expect(`${lastRequest.url}${lastRequest.body}`).toMatch(
    /obj_name=customer.*from_date=\d\d%2F\d\d%2F\d{4}&action=fromExcel/,
  );
  suite.try('no', { match: 'UploadStatus' });
  await page.getByRole('textbox', { name: 'Since' }).fill('01/12/2026');
  await userEvent.tab();
  await expect.element(page.getByRole('alert')).toHaveTextContent('cannot be read');
  expect(document.querySelectorAll('.qv-job')).toHaveLength(1);
});
