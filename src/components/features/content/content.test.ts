/*
 * Browser tests of the content library, run against a suite that holds the records of an example
 * company, so that both the screen and the stored data can be checked. Before each test the suite,
 * the storage and the mocks are set up afresh with MAYA signed in. Most tests show the library
 * through a common helper and then press elements by their accessible names. To bring about
 * failures and late answers, they tell the suite to disturb matching requests, or replace
 * functions on the window. The Angular compiler is imported ahead of the components, as Angular
 * needs it loaded to compile at run time.
 */
import '@angular/compiler';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { findInLibrary, listContents } from '../../../../server/company/content-library.ts';
import { startSuite, type TestSuite } from '../../../../server/for-tests.ts';
import { holdRequests } from '../../../../test/answers.ts';
import { exportToWindow, replacePlainAlert, VeltoGlobal } from '../../../base/index.ts';
import {
  contentLibrarySource,
  type ContentAnswer,
  type ContentRecord,
  type DashboardLink,
  type LinkRequest,
} from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { show } from '../../core/for-tests.ts';
import { chooseContents } from './choose-contents.ts';
import { LibraryDocuments } from './documents.ts';
import { ContentLibraryComponent } from './library.ts';
import { ContentListComponent } from './list.ts';
import { SearchByPipe } from './search-by.ts';

let suite: TestSuite;
const showAlert = vi.fn();
const invokeDashboardLink = vi.fn<(request: LinkRequest) => Promise<boolean>>();
// The storage is cleared before the user name is written, or the name would be lost. The window
// functions are exported each time, which also puts back mayCloseComponent after the test that
// replaces it.
beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  localStorage.setItem('userName', 'MAYA');
  replacePlainAlert(showAlert);
  exportToWindow({ ...pageFunctions, invokeDashboardLink, mayCloseComponent: async () => true });
  showAlert.mockReset();
  // A reset also removes the answer of the mock, so the promise of true has to be given again.
  invokeDashboardLink.mockReset().mockResolvedValue(true);
});
afterEach(() => suite.stop());

/**
 * With a plain text the whole name must match, letter case included. A regular expression decides
 * for itself, which the tests use for names that contain a count.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * A function and not a constant, because each test has a new suite with its own users.
 */
const maya = () => suite.company.users.find(({ code }) => code === 'MAYA')!;

/**
 * Takes the documents straight from the company's data and passes them in as the answer, with the
 * rights for all three restricted menu entries. The own link is there for the test of the links.
 * `outputs` adds listeners, such as onContentAttached.
 */
async function openTile(outputs: Record<string, (event: never) => void> = {}) {
  const userDocContents = await listContents(suite.company, maya());
  const data: ContentAnswer = { data: { userDocContents }, user_rights: 'ADI' };
  const own: DashboardLink = { LinkType: '1', LinkTitle: 'Own', TargetObject: 'visit' };
  await show(ContentLibraryComponent, { response: { data, links: [own] }, ...outputs });
}

/**
 * The name of a kind includes its number of associations, so a pattern such as /^Sales Orders 0/
 * also checks the count before it presses the button.
 */
async function associate(title: string, kind: RegExp) {
  await button(`More: ${title}`).click();
  await page.getByRole('menuitem', { name: 'Associate' }).click();
  await button(kind).click();
}
/**
 * Reads the stored record and not the screen. The first path is left out, and the rest has the
 * form 'sales_order/SO-1140'.
 */
const recordPathsOf = (docId: string) => findInLibrary(suite.company, docId)!.recordPaths.slice(1);

test.each([
  ['a title in another letter case', 'RANGE', 'A'],
  ['a description', 'fax', 'B'],
  ['the first association', 's-ord', 'B'],
  ['none but the first association', 'visit', ''],
  ['a document without a title', 'untitled', ''],
])('a search finds %s', (_, text, found) => {
  // Fills in only the fields that these cases need, hence the cast. Each further argument becomes
  // one association, in the given order.
  const content = (docId: string, shDescr: string, descr = '', ...series: string[]) =>
    ({ docId, shDescr, descr, REFERENCES: series.map((refSer) => ({ refSer, refSerDescr: '' })) }) as ContentRecord;
  const all = [
    content('A', 'The range'),
    content('B', 'Order', 'By fax', 'S-ORD', 'VISIT'),
    content('C', '', 'untitled'),
  ];
  // The expected ids are written as one text with a letter per document, so 'B' becomes ['B'] and
  // an empty text an empty list. B has S-ORD first and VISIT second: 's-ord' finds it, 'visit'
  // does not.
  expect(new SearchByPipe().transform(all, text).map(({ docId }) => docId)).toEqual([...found]);
});

test('a section has a title without underscores', async () => {
  await show(ContentListComponent, { refSerDescr: 'Goods_Return_Notes', contentList: [] });
  await expect.element(page.getByRole('heading', { name: 'Goods Return Notes' })).toBeVisible();
});

test('a pin that the server refuses is taken back, and one that it takes without a word stays', async () => {
  await openTile();
  // Read anew on each call, since the state changes during the test. It is the text 'true' or
  // 'false', not a boolean.
  const pin = () => button('Pin The whole range').element().ariaPressed;
  // Disturbs one request only: the second press below gets through.
  suite.try('errors', { match: 'contentLibrary/pin' });
  await button('Pin The whole range').click();
  await expect.poll(() => showAlert.mock.calls.length).toBe(1);
  await expect.poll(pin).toBe('false');
  await button('Pin The whole range').click();
  await expect
    .poll(async () => (await listContents(suite.company, maya())).filter(({ pinned }) => pinned === 'Y').length)
    .toBe(1);
  expect(pin()).toBe('true');
  // Replaces the function with which the page asks the suite, so from here on only the button
  // shows the outcome. The pin was set, so this press has to release it.
  exportToWindow({ askSuite: async () => '' });
  await button('Pin The whole range').click();
  await expect.poll(pin).toBe('false');
  // The single call is the one from the refused pin at the start; the last press added none.
  expect(showAlert).toHaveBeenCalledOnce();
});

test('a document leaves the library when the user confirms it', async () => {
  await openTile();
  const isListed = async () =>
    (await listContents(suite.company, maya())).some(({ shDescr }) => shDescr === 'The whole range');
  // CANCEL has to come first, because after YES the card is gone and its menu could not be opened
  // again.
  for (const answer of ['CANCEL', 'YES']) {
    await button('More: The whole range').click();
    await page.getByRole('menuitem', { name: 'Deactivate' }).click();
    await button(answer).click();
    await expect.poll(isListed).toBe(answer === 'CANCEL');
  }
});

test('a tile shows its own links and those of the library, which name the next view', async () => {
  const titles: string[][] = [];
  // Holds the newest links, while `titles` keeps the titles of every emission, so the first and
  // the latest can be compared.
  let last: DashboardLink[] = [];
  await openTile({
    onLinksCreation: (links: DashboardLink[]) => titles.push((last = links).map(({ LinkTitle }) => LinkTitle)),
  });
  // The links of the library come last: the one for pins, then the one for the grouping. `last` is
  // read again for the second press, as the first may have caused new links.
  last.at(-2)!.handler!(last.at(-2)!);
  last.at(-1)!.handler!(last.at(-1)!);
  await expect.poll(() => titles.at(-1)?.slice(-2)).toEqual(['Show All', 'Group By Document Type']);
  // The first emission names what a press would show next, with the tile's own link in front.
  // After both presses the two names have changed to their opposites.
  expect([titles[0]![0], titles[0]!.slice(-2)]).toEqual(['Own', ['Show Pinned', 'Group By Association']]);
  // No document is pinned in a fresh suite, so the view of pinned ones is empty.
  await expect.element(page.getByText('No document matches these filters.')).toBeVisible();
});

test('pages of a document are associated with an order; a removed one stays removed', async () => {
  const attached = vi.fn();
  await openTile({ onContentAttached: attached });
  await associate('The whole range', /^Sales Orders 0/);
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill('SO-1140');
  await button(/^Northside.*SO-1140/).click();
  await button(/12 pages: 1-12$/).click();
  // All 12 pages are selected at first. The switch clears them, so that the next three presses
  // select pages 3, 4 and 5 and do not remove them.
  await page.getByRole('switch', { name: 'Select All' }).click();
  for (const number of [3, 4, 5]) await button(`Page ${number}`).click();
  await button('Important: page 4').click();
  await button('Back').click();
  suite.try('half', { match: 'association' });
  await button('Done').click();
  // The same association is sent again by itself.
  await expect.element(button(/^Sales Orders 1/)).toBeVisible();
  expect(recordPathsOf('CL101')).toEqual(['sales_order/SO-1140']);
  // Neighbouring pages are stored as a range: 3, 4 and 5 become '3-5'.
  expect(findInLibrary(suite.company, 'CL101')!.pagesByRecord).toEqual({
    'sales_order/SO-1140': { selectedPages: '3-5', importantPages: '4' },
  });
  // The request went out twice, but the listener hears of one association.
  expect(attached).toHaveBeenCalledOnce();

  await button(/^Sales Orders 1/).click();
  await button('Remove SO-1140').click();
  await button('Done').click();
  await expect.element(button(/^Sales Orders 0/)).toBeVisible();
  expect(recordPathsOf('CL101')).toEqual([]);
  await button('Close').click();
});

test('a new association that is removed after its answer got lost is also removed at the server', async () => {
  await openTile();
  await associate('The whole range', /^Sales Orders 0/);
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill('SO-1140');
  await button(/^Northside.*SO-1140/).click();
  // Disturbs the first request and its automatic repeat. With only one disturbed, as in the test
  // before, the repeat would succeed and the message would not appear.
  suite.try('half', { match: 'association', times: 2 });
  await button('Done').click();
  await expect.element(page.getByText(/only a part/)).toBeVisible();
  // The page has no confirmation of the association, yet the server may hold it. The removal must
  // therefore be sent, and not just cancel a local entry.
  await button('Remove SO-1140').click();
  await button('Done').click();
  await expect.element(button(/^Sales Orders 0/)).toBeVisible();
  expect(recordPathsOf('CL101')).toEqual([]);
  await button('Close').click();
});

test('a new order gets the values of the document, and joins the association when it is saved', async () => {
  await openTile();
  await button('More: Order of Albion Stores').click();
  await page.getByRole('menuitem', { name: 'Import Order' }).click();
  // The optional chaining gives undefined until the link is invoked, so the poll goes on. The
  // first spread holds the values from the document, the second tells which document they came
  // from.
  await expect
    .poll(() => invokeDashboardLink.mock.calls[0]?.[0].record)
    .toEqual({
      ...{ cust_code: 'C1001', reference: 'PO-7731, call 2', remarks: 'Ring twice, then use the gate at the back.' },
      ...{ '@fromAng': 'true', docId: 'CL102', docName: 'order-albion.pdf', docType: 'Order' },
    });
  const { tarvexAng } = window as { tarvexAng?: { addNewTranfeed(id: string): void } };
  // Plays the part of the order's page, which reports the id of the saved order through this
  // object on the window. The object is gone after the call.
  tarvexAng!.addNewTranfeed('SO-1137');
  await expect.element(button('Remove SO-1137')).toBeVisible();
  expect(window).not.toHaveProperty('tarvexAng');
  await button('Done').click();
  await expect.element(button(/^Sales Orders 2/)).toBeVisible();
  // The document belonged to SO-1139 before, so the new order is added behind it and the count
  // becomes 2.
  expect(recordPathsOf('CL102')).toEqual(['sales_order/SO-1139', 'sales_order/SO-1137']);
  await button('Close').click();
});

test('a kind of transaction without a name goes by its series', async () => {
  // The association has no refSerDescr, so the option has to show the refSer, 'S-ORD'.
  const userDocContents = [{ docId: 'A', shDescr: 'Price list', REFERENCES: [{ refSer: 'S-ORD' }] }];
  await show(ContentLibraryComponent, { response: { data: { data: { userDocContents } } } });
  await page.getByRole('combobox', { name: 'Belongs to' }).click();
  await page.getByRole('option', { name: 'S-ORD', exact: true }).click();
  await expect.element(page.getByText('Price list')).toBeVisible();
});

test('a late list does not take the place of a later one', async () => {
  const library = new LibraryDocuments();
  suite.try('delay', { match: contentLibrarySource, milliseconds: 500 });
  // Not awaited: this request must still be under way when the next one starts.
  const early = library.loadContentList('');
  exportToWindow({ askSuite: async () => '{"data": {"userDocContents": [{"docId": "NEW"}]}}' });
  await library.loadContentList('');
  // The check is only worth something after the delayed answer has arrived as well; without this
  // line it would pass too early.
  await early;
  expect(library.contentList$()!.userDocContents.map(({ docId }) => docId)).toEqual(['NEW']);
});

test('no more than two series can be chosen', async () => {
  const all = await listContents(suite.company, maya());
  // Real records with replaced associations, one series for each, so the number of cards equals
  // the number of chosen series.
  const userDocContents = ['A', 'B', 'C'].map((refSer, index) => ({
    ...all[index]!,
    REFERENCES: [{ refSer, refSerDescr: refSer }],
  }));
  await show(ContentLibraryComponent, { response: { data: { data: { userDocContents } } } });
  const cards = () => document.querySelectorAll('content-card').length;
  const choose = (name: string) => page.getByRole('option', { name, exact: true }).click();
  await page.getByRole('combobox', { name: 'Belongs to' }).click();
  await choose('A');
  await choose('B');
  // Pressing ALL on top of A and B leaves those two chosen, which gives two cards and not three.
  await choose('ALL');
  expect(cards()).toBe(2);
  await choose('C');
  expect(showAlert).toHaveBeenCalledExactlyOnceWith('Cannot select more than two');
  // The refused third choice also closes the list of options, and the two cards stay.
  await expect.poll(() => document.querySelector('[role=option]')).toBeNull();
  expect(cards()).toBe(2);
});

test('documents are chosen with their pages, and a choice is only dropped after a question', async () => {
  await openTile();
  // Refuses each request to close, so the dialogs stay open and the test can go on in them.
  const mayCloseComponent = vi.fn().mockResolvedValue(false);
  exportToWindow({ mayCloseComponent });
  // Not awaited here, because the promise settles only when the dialog closes. CL104 is ticked
  // from the start.
  const chosen = chooseContents({ chosen: [{ docId: 'CL104', pageInfo: { selectedPages: '', importantPages: '' } }] });
  await page.getByRole('searchbox', { name: 'Search documents' }).last().fill('range');
  await page.getByRole('checkbox', { name: 'The whole range' }).click();
  await button('Close').click();
  await button('All pages').click();
  await button('Page 2').click();
  // Two dialogs are open now, and the last button belongs to the page chooser on top. Its changed
  // pages cause the second question, after the one for the ticked document.
  await button('Close').last().click();
  expect(mayCloseComponent).toHaveBeenCalledTimes(2);
  await button('Done').last().click();
  await expect.element(button('Pages 2')).toBeVisible();
  await button('Done').click();
  // CL104 comes back with its pages as they were, CL101 with the page chosen in the second dialog.
  expect((await chosen)!.map(({ docId, pageInfo }) => [docId, pageInfo.selectedPages])).toEqual([
    ['CL104', ''],
    ['CL101', '2'],
  ]);
});

test('an association that was not saved is there again after the session has ended', async () => {
  await openTile();
  await associate('Stand for 80 packets', /^Sales Orders 0/);
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill('SO-1136');
  await button(/SO-1136/).click();
  // The session may end only after the unsaved work has been kept under this key, or there would
  // be nothing to bring back.
  await expect.poll(() => pageFunctions.findWork('association CL104 S-ORD')).not.toBeNull();
  VeltoGlobal.getInstance().setSignedIn(false);
  await expect.poll(() => document.querySelector('qv-association')).toBeNull();
  await openTile();
  await associate('Stand for 80 packets', /^Sales Orders 0/);
  // This button exists only if the unsaved order was restored. Opening the association once more
  // then shows that the removal was kept too.
  await button('Remove SO-1136').click();
  await button('Close').click();
  await associate('Stand for 80 packets', /^Sales Orders 0/);
  await expect.element(page.getByText('The document belongs to none yet.')).toBeVisible();
  await button('Close').click();
});

const addExisting = async (id: string) => {
  await page.getByRole('searchbox', { name: 'Search existing ones' }).fill(id);
  // The lookahead passes over the button "Remove SO-1138", which contains the same id as the order
  // in the list of results.
  await button(new RegExp(`^(?!Remove).*${id}`)).click();
};

test('a late answer to a save changes only the association that was saved', async () => {
  const attached = vi.fn();
  await openTile({ onContentAttached: attached });
  await associate('The whole range', /^Sales Orders 0/);
  await addExisting('SO-1138');
  // Holds back the save until letThrough is called, so that another document can be opened in
  // between.
  const letThrough = holdRequests(suite, 'contentLibrary/association');
  await button('Done').click();
  await button('Close').click();
  await associate('Stand for 80 packets', /^Sales Orders 0/);
  await addExisting('SO-1136');
  expect(attached).not.toHaveBeenCalled();
  // The answer for CL101 arrives while CL104 is open with an unsaved order. The checks below show
  // that each document got its own order.
  letThrough();
  await expect.poll(() => attached.mock.calls.length).toBe(1);
  await button('Done').click();
  await expect.element(button(/^Sales Orders 1/)).toBeVisible();
  expect(recordPathsOf('CL101')).toEqual(['sales_order/SO-1138']);
  expect(recordPathsOf('CL104')).toContain('sales_order/SO-1136');
  await button('Close').click();
});

test('a late list, and a new order whose details come late, stay out of the next association', async () => {
  await openTile();
  suite.try('delay', { match: 'transactions?', milliseconds: 600 });
  await associate('Order of Albion Stores', /^Sales Orders 1/);
  await button('Back').click();
  await button(/^Customer Visits/).click();
  await expect.element(page.getByText('The document belongs to none yet.')).toBeVisible();
  // Waits longer than the delay of 600 milliseconds, so the late list has arrived when the same
  // check is made again.
  await new Promise((resolve) => setTimeout(resolve, 700));
  await expect.element(page.getByText('The document belongs to none yet.')).toBeVisible();
  await button('Back').click();

  await button(/^Sales Orders 1/).click();
  await button('New from this document').click();
  // The object appears once the new order has been opened, and only then can its page report an
  // id.
  await expect.poll(() => window).toHaveProperty('tarvexAng');
  suite.try('delay', { match: 'transaction?', milliseconds: 600 });
  (window as unknown as { tarvexAng: { addNewTranfeed(id: string): void } }).tarvexAng.addNewTranfeed('SO-1137');
  // Leaves Sales Orders while the details of SO-1137 are still on their way.
  await button('Back').click();
  await button(/^Customer Visits/).click();
  // Expects exactly one alert with one text: the user learns that the order was saved, while the
  // open list of visits stays empty.
  await expect.poll(() => showAlert.mock.calls.flat()).toEqual([expect.stringContaining('SO-1137 was saved')]);
  await expect.element(page.getByText('The document belongs to none yet.')).toBeVisible();
  await button('Close').click();
});
