/*
 * Checks the wizard of presentations in a real browser against a suite that runs inside the test,
 * after three tests of the brand functions alone. The suite can lose its network or spoil an
 * answer, and it records its requests, so the tests can count the saves. Opening the manager again
 * stands for a restart of the app, since drafts and waiting work outlive the component. Each test
 * starts with a new suite, and the cleanup removes what would otherwise reach the next one.
 */
import { show } from '../../core/for-tests.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startSuite, type TestSuite } from '../../../../server/for-tests.ts';
import { offeredBrands } from '../../../../server/company/composed-presentations.ts';
import { exportToWindow, replacePlainAlert, VeltoGlobal } from '../../../base/index.ts';
import type { OfferedBrand, OfferedContent, PresentationFlow } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { createFlow, getSelectedJson, moveBrand, openSelection, selectContent, selectWhole } from './brands.ts';
import { PresentationManagerComponent } from './presentation-manager.ts';

/**
 * The types end in a blank on purpose: "PDF " must still give a path that ends in ".pdf".
 */
const content = (docId: string, rest: Partial<OfferedContent> = {}): OfferedContent => ({
  ...{ docId, docName: `${docId}.pdf`, docTypeAttach: 'Deck ', docType: 'PDF ', pageInfo: '' },
  ...rest,
});
/**
 * Each character of docs becomes one document, so "edc" offers e, d and c in that order.
 */
const brand = (brand_code: string, docs: string, must_pitch = 'N'): OfferedBrand => ({
  ...{ brand_code, description: brand_code.trim(), sh_descr: '', tag_line: '', must_pitch },
  brandContents: [...docs].map((id) => content(id)),
});
/**
 * Writes a flow as short lines. "2 A 3a 4b" is brand A in second place with documents a and b; the
 * numbers of documents run on from the brand before.
 */
const orderOf = (flow: PresentationFlow['PRES_FLOW']) =>
  flow.BRANDS.map(({ ORDER, BRAND_CODE, DOCS }) =>
    [ORDER, BRAND_CODE, ...DOCS.map(({ ORDER: place, DOC_ID }) => place + DOC_ID)].join(' '),
  );

test('a stored selection comes back in its order, without what is no longer offered', () => {
  // The stored order is GONE, B, A, and B holds its documents as e, d, c.
  const stored = getSelectedJson(
    [brand('GONE', 'x'), brand('B', 'edc'), brand('A', 'ab')].map((one) => selectWhole(one, true)),
  );
  // GONE and document e are no longer offered, and the code of A has gained a blank. B keeps d
  // before c as stored, FIXED joins after the stored brands because it must be pitched, and C
  // stays unselected at the end.
  const offered = [brand('A ', 'ab'), brand('FIXED', 'fg', 'Y'), brand('B', 'cd'), brand('C', 'h')];
  const brands = openSelection(offered, JSON.stringify(createFlow(stored)));
  expect(orderOf(getSelectedJson(brands))).toEqual(['1 B 1d 2c', '2 A 3a 4b', '3 FIXED 5f 6g']);
  expect(brands.at(-1)).toMatchObject({ brand_code: 'C', selected: false, selectedItems: 0 });
  // Stored text that is cut short counts as no selection, which leaves only the brand that must be
  // pitched.
  expect(orderOf(getSelectedJson(openSelection(offered, '{"PRES_FLOW":')))).toEqual(['1 FIXED 1f 2g']);
});

test('documents select their brand, and take the pages that were chosen for this presentation', () => {
  // Covers page information that can be read, that is cut short, and that is absent. The last two
  // both come out as a single blank. The third id also checks that the folder part and the blank
  // stay out of the file path.
  const pages = [
    content('a', { pageInfo: '{"selectedPages": "1,3-5"}' }),
    content('b', { pageInfo: '{"selected' }),
    content('../c ', { docType: 'png' }),
  ];
  const offered = [{ ...brand('A', ''), brandContents: pages }];
  // One document out of three is enough to select the brand, but not to mark it as wholly
  // selected.
  const one = selectContent(openSelection(offered, '')[0]!, 'a', true);
  expect(one).toMatchObject({ selected: true, selectedItems: 1, isAllselected: false });
  const flow = getSelectedJson([selectWhole(one, true)]);
  expect(flow.BRANDS[0]!.DOCS.map(({ PAGE_INFO, FILE_PATH }) => [PAGE_INFO, FILE_PATH])).toEqual([
    ['1,3-5', '/base/cache/downloads/files/a.pdf'],
    [' ', '/base/cache/downloads/files/b.pdf'],
    [' ', '/base/cache/downloads/files/c.png'],
  ]);
  // A stored blank must win over the offered "1,3-5". Otherwise reopening would bring back pages
  // that this presentation doesn't use.
  flow.BRANDS[0]!.DOCS[0]!.PAGE_INFO = ' ';
  const again = getSelectedJson(openSelection(offered, JSON.stringify(createFlow(flow))));
  expect(again.BRANDS[0]!.DOCS.map(({ PAGE_INFO }) => PAGE_INFO)).toEqual([' ', ' ', ' ']);
});

// B and C stand for the hidden brands between the two. Moving down lands after the target and
// moving up lands before it, so A onto D gives BCDA and D onto A gives DABC.
test.each([
  ['down', 'A', 'D', 'BCDA'],
  ['up', 'D', 'A', 'DABC'],
])('a brand moves %s past those that are hidden', (_, moved, target, order) => {
  const brands = openSelection(
    [...'ABCD'].map((code) => brand(code, '')),
    '',
  );
  const find = (code: string) => brands.find(({ brand_code }) => brand_code === code)!;
  const codes = moveBrand(brands, find(moved), find(target)).map(({ brand_code }) => brand_code);
  expect(codes.join('')).toBe(order);
});

let suite: TestSuite;
// Leaving the form is always allowed here, so no test has to answer a question before it gets back
// to the list.
beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  exportToWindow({ ...pageFunctions, getQVHostURL: () => '', mayCloseComponent: async () => true });
});
afterEach(async () => {
  // Waiting presentations are kept outside the component, so they would turn up in the next test's
  // list.
  await pageFunctions.dropWork('PRESENTATIONS');
  suite.stop();
  // Dialogs are attached outside the component and don't vanish with it. One left over would be
  // found by alert() and press().
  document.querySelectorAll('.cdk-overlay-container > *, .qv-overlay').forEach((one) => one.remove());
  // The manager only asks whether this property exists, so setting it to undefined would still
  // make it a phone.
  Reflect.deleteProperty(window, '_getHostURL');
});

const open = () => show(PresentationManagerComponent, { pluginMetadata: new ConfigMap() });
/**
 * Takes the last match in the document when several buttons share a name.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const box = (name: string) => page.getByRole('checkbox', { name });
const brandNames = () => [...document.querySelectorAll('.qv-brand-name')].map((one) => one.textContent!.trim());
/**
 * Undefined while no dialog is open, which lets a poll wait for one.
 */
const alert = () => document.querySelector('mat-dialog-content')?.textContent?.trim();
/**
 * Counts attempts, including those made while the network is off.
 */
const saves = () => suite.requests.filter(({ url }) => url.includes('/save'));

// Follows one presentation through a restart, a save without network and a save whose answer is
// damaged. It must end up on the server exactly once, with its order of brands.
test('a new presentation is composed, waits for the server, and is the same when it opens again', async () => {
  await open();
  await press('New presentation');
  // The form is still empty, so it must stay and ask for a description.
  await press('Next');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please describe');
  await page.getByLabelText('Description').fill('Tea for two');
  await press('Next');
  await box('Linden Tea').click();
  // The app is killed, and starts again.
  const draft = () => pageFunctions.findWork<{ presentation: object }>('PRESENTATION_DRAFT');
  await expect.poll(async () => JSON.stringify(await draft())).toContain('Linden Tea');
  VeltoGlobal.getInstance().setSignedIn(false);
  // No card is pressed this time: the draft alone has to bring the form back.
  await open();
  await expect.element(page.getByLabelText('Description')).toHaveValue('Tea for two');
  await press('Next');
  await expect.element(box('Linden Tea')).toBeChecked();
  // This brand must be presented, so its box stays ticked.
  await box('North Field Honey').click();
  await expect.poll(alert).toBe('Brand is important, cannot be deselected.');
  await press('OK');
  await press('Selected');
  await expect.poll(brandNames).toEqual(['North Field Honey', 'Linden Tea']);
  // The second handle belongs to Linden Tea, so the arrow key swaps the two brands.
  (document.querySelectorAll('.qv-brand-handle')[1] as HTMLElement).focus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(brandNames).toEqual(['Linden Tea', 'North Field Honey']);
  suite.network = false;
  await press('Done');
  await expect.element(page.getByText('Waits on this device for the server')).toBeVisible();
  // Otherwise this save would get the answer that is meant for the next one.
  await expect.poll(saves).toHaveLength(1);
  suite.network = true;
  // The answer of the first save gets lost.
  suite.try('half', { match: '/save' });
  // Opening loads the list and then sends what waits, which makes the second save.
  await open();
  // The server has taken it, although only a part of the answer comes.
  await expect.poll(saves).toHaveLength(2);
  await expect.element(page.getByText(/^Not saved/)).not.toBeInTheDocument();
  await open();
  await expect.element(page.getByText('Tea for two')).toBeVisible();
  // Two saves went out, yet the presentation may have only one card beside the other one.
  expect(document.querySelectorAll('selectable-card')).toHaveLength(2);
  // Opening once more sent nothing, so the entry no longer waits on the device.
  expect(saves()).toHaveLength(2);
  await press(/^Tea for two/);
  await press('Next');
  // The brands that weren't chosen must follow the two chosen ones in the order in which they are
  // offered.
  const others = offeredBrands.map(({ description }) => description).filter((name) => !/Tea|Honey/.test(name));
  await expect.poll(brandNames).toEqual(['Linden Tea', 'North Field Honey', ...others]);
  await expect.element(box('Linden Tea')).toBeChecked();
});

test('the list is up to date, and a finished presentation is sent, when the user comes back to them', async () => {
  await open();
  await expect.element(page.getByRole('button', { name: /^Breakfast shelf/ })).toBeVisible();
  suite.network = false;
  // The list comes from the copy of the first visit, so its card can still be opened below.
  await open();
  await expect.element(page.getByText(/^You are offline/)).toBeVisible();
  await press('New presentation');
  await page.getByLabelText('Description').fill('Bread');
  await press('Next');
  await press('Done');
  await expect.element(page.getByText('Waits on this device for the server')).toBeVisible();
  await press(/^Breakfast shelf/);
  suite.network = true;
  // The form is open at this moment, so the event itself reloads nothing. Going back has to fetch
  // the list and send the waiting presentation.
  window.dispatchEvent(new Event('online'));
  await press('Back');
  await expect.element(page.getByText('Waits on this device for the server')).not.toBeInTheDocument();
  await expect.element(page.getByText(/^You are offline/)).not.toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: /^Bread/ }).first()).toBeVisible();
});

// Neither answer contains the saved presentation, so the manager must load the list again to learn
// its id.
test.each(['', 'Thank you, it is noted.'])(
  'a new presentation is saved once where the suite answers "%s"',
  async (words) => {
    const alert = vi.fn();
    replacePlainAlert(alert);
    const askSuite: typeof pageFunctions.askSuite = async (question) => {
      // The question still reaches the suite, so the save really happens; only its answer is
      // replaced.
      const answer = await pageFunctions.askSuite(question);
      return question.servlet.endsWith('/save') ? words : answer;
    };
    exportToWindow({ askSuite });
    await open();
    await press('New presentation');
    await page.getByLabelText('Description').fill('Bread and butter');
    await press('Next');
    await press('Done');
    const card = page.getByRole('button', { name: /^Bread and butter/ });
    await expect.element(card).toBeVisible();
    await expect.element(page.getByText(/^Not saved|^Waits/)).not.toBeInTheDocument();
    // Words from the suite are shown once and unchanged, and an empty answer shows no alert.
    expect(alert.mock.calls).toEqual(words ? [[words]] : []);
    // It has the id of the suite, so that a change does not make another one.
    await card.click();
    await page.getByLabelText('Description').fill('Bread, butter and jam');
    await press('Next');
    await press('Done');
    await expect.element(page.getByRole('button', { name: /^Bread, butter/ })).toBeVisible();
    // The old name matches no card now. A second presentation made by the change would have left
    // it in place.
    await expect.element(card).not.toBeInTheDocument();
  },
);

test('a list of presentations that cannot be read says so in words', async () => {
  // This is valid JSON but not a list, so parsing alone doesn't reveal the failure.
  exportToWindow({ askSuite: async () => 'null' });
  await open();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The answer of the server cannot be read.');
});

test('brands are offered without a word about the result', async () => {
  const askSuite: typeof pageFunctions.askSuite = async (question) => {
    const answer = await pageFunctions.askSuite(question);
    // Only the word about the result is cut out; the brands themselves stay in the answer.
    return question.servlet.endsWith('/brands') ? answer.replace('"result":"success",', '') : answer;
  };
  exportToWindow({ askSuite });
  await open();
  await press('New presentation');
  await page.getByLabelText('Description').fill('Bread');
  await press('Next');
  await expect.element(box('Linden Tea')).toBeVisible();
});

test('the phone plays the chosen documents from its own files, and names those that it lacks', async () => {
  const play = vi.fn();
  Object.assign(window, { plugins: { PresentationPlayer: { play } } });
  const reach = async () => {
    await open();
    await press(/^Breakfast shelf/);
    await press('Next');
    await expect.element(box('Old Quay Coffee')).toBeVisible();
    await press('Preview');
    // Selected documents start ticked in the preview, so this click leaves the film out.
    await box('old-quay-coffee.mp4').click();
    await press('Play');
  };
  await reach();
  // Without the native function the page counts as a browser, and the player isn't called.
  await expect.poll(alert).toBe('No Preview Available for Browser');
  await press('OK');
  await press('Close');
  // The manager reads this property when it is created, so reach() has to open a new one.
  Object.assign(window, { _getHostURL: () => '' });
  // One document can't be fetched. The others must still be played, and the message must name the
  // one that is lacking.
  suite.try('status500', { match: 'DOC_ID=BR103' });
  await reach();
  await expect.poll(() => play.mock.calls.length).toBe(1);
  // The dialog draws its text a moment after the player has started.
  await expect.poll(alert).toMatch(/: north-field-honey.zip$/);
  // The player gets a list with one JSON text, hence the three steps: first call, first argument,
  // first element.
  const flow = JSON.parse((play.mock.calls[0] as [[string]])[0][0]) as PresentationFlow;
  const coffee = flow.PRES_FLOW.BRANDS[0]!;
  // One document of the brand is left, because the film was unticked.
  expect([coffee.BRAND_CODE, coffee.DOCS.length, flow.INDEX.FUNCTION_NAME]).toEqual(['COFFEE', 1, 'callPresDataModel']);
});
