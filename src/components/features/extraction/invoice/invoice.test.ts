/*
 * Runs the invoice component in a browser page together with the suite's server code, and compares
 * what the user sees with what the company has received. The setup before each test starts the
 * page and puts a mock in place of the alert, so messages to the user are read from `showAlert`.
 * Most tests open a library document, act on fields by their labels, and wait for the result. The
 * tests of page reading and of the row format call the functions directly, without the component.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { documentsOf } from '../../../../../server/company/documents.ts';
import { extract, extractionOf } from '../../../../../server/company/extraction.ts';
import { writePdf } from '../../../../../server/company/files/write.ts';
import { libraryFiles } from '../../../../../server/company/library-files.ts';
import type { TestSuite } from '../../../../../server/for-tests.ts';
import { exportToWindow, replacePlainAlert } from '../../../../base/index.ts';
import { rowsOfDocument, writeDetails } from '../../../../contract/index.ts';
import { pageFunctions } from '../../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../../core/plugin-config.ts';
import { InvoiceTransactionComponent } from './invoice-transaction.ts';

let suite: TestSuite;
const showAlert = vi.fn();
beforeEach(() => {
  suite = startPage({ findWork: async () => null, keepWork: async () => {}, dropWork: async () => {} });
  replacePlainAlert(showAlert);
  // The mock is shared by the whole module. Some tests compare its full list of calls, so messages
  // of an earlier test must not remain in it.
  showAlert.mockReset();
});

/** Opens an invoice as the content library hands it over. */
async function open(docName: string): Promise<HTMLElement> {
  const docId = libraryFiles.find(({ name }) => name === docName)!.id;
  const contentData = { docId, docName, fileType: 'pdf' };
  const element = await show(InvoiceTransactionComponent, {
    pluginMetadata: new ConfigMap([['compData', { contentData }]]),
  });
  // The size does not choose between table and cards: that depends on the viewport and the text
  // scale.
  Object.assign(element.style, { width: '1000px', height: '600px' });
  // The component does not wait for the extraction when it starts, so the first line's field shows
  // that the values have arrived. A document without lines would never pass here.
  await expect.element(field('Quantity, line 1')).toBeInTheDocument();
  return element;
}
const field = (name: string) => page.getByRole('textbox', { name, exact: true });

/** Selects a text of the document, without its last letter, and takes it. */
async function enterFromDocument(text: string, name: string): Promise<void> {
  await field(name).click();
  await expect.element(page.getByText(text, { exact: true })).toBeInTheDocument();
  const node = page.getByText(text, { exact: true }).element().firstChild!;
  // For "HP/88" the range ends at offset 4 and covers "HP/8". The field must still receive
  // "HP/88", so the selection has to be widened to the whole text.
  getSelection()!.setBaseAndExtent(node, 0, node, text.length - 1);
  await page.getByRole('button', { name: 'Use text' }).click();
  await expect.element(field(name)).toHaveValue(text);
}

test('a text goes into the field at hand, and the next invoice of the supplier is read by its label', async () => {
  await open('Harbour 88.pdf');
  await expect.element(field('Invoice no')).toHaveValue('');
  await enterFromDocument('HP/88', 'Invoice no');
  await expect.element(page.getByText('YML updated successfuly')).toBeVisible();
  // No rule is learnt from a value of a line.
  await enterFromDocument('112.40', 'Amount, line 1');
  // The template is named by the part before the first blank, so "Harbour 88.pdf" and "Harbour
  // 93.pdf" share "Harbour".
  const { fields } = extractionOf(suite.company).templates.get('Harbour')!;
  expect(fields.map(({ regularExpLabel, regularExp }) => [regularExpLabel, regularExp])).toEqual([
    ['invoice_no', 'Our reference\\s*:\\s*(\\S+)'],
  ]);
  // A new component starts with no learnt rules of its own. The number can therefore be found only
  // through the template stored on the server.
  await open('Harbour 93.pdf');
  await expect.element(field('Invoice no')).toHaveValue('HP/93');
});

test.each(['status500', 'no', 'errors'] as const)('lines stay until the server has taken them: %s', async (kind) => {
  await open('Ellery 2041.pdf');
  // The changed quantity later proves that the corrected rows are sent, not the extracted ones.
  await field('Quantity, line 2').fill('26');
  suite.try(kind, { match: 'UPLOAD_DOCUMENT_DETAILS' });
  const send = () => page.getByRole('button', { name: 'Send' }).click();
  await send();
  // The wording differs with the kind of failure, so just the number of messages is checked.
  await expect.poll(() => showAlert.mock.calls.length).toBe(1);
  await expect.element(field('Quantity, line 2')).toHaveValue('26');
  expect(extractionOf(suite.company).received.size).toBe(0);
  await send();
  await expect.poll(() => showAlert.mock.lastCall).toEqual(['3 rows of Ellery 2041.pdf are entered.']);
  const { rows } = [...extractionOf(suite.company).received.values()][0]!;
  expect(rows[1]).toMatchObject({ invoice_no: 'EM-2041', item: 'F550', quantity: '26' });
  expect(rows[1]).not.toHaveProperty('currency');
  // This button is back because a successful send clears the document.
  await expect.element(page.getByRole('button', { name: 'Choose from the library' })).toBeVisible();
});

test('an invoice whose answer got lost is entered once, also when its document is opened anew', async () => {
  const send = () => page.getByRole('button', { name: 'Send' }).click();
  await open('Ellery 2041.pdf');
  suite.try('lost', { match: 'UPLOAD_DOCUMENT_DETAILS' });
  await send();
  await expect.poll(() => showAlert.mock.lastCall).toEqual([expect.stringContaining('may have arrived')]);
  // The lost answer leaves the reference stored under the document's id, and the new component
  // takes it up instead of drawing a random number. With a new reference, the second send would
  // count as another invoice.
  await open('Ellery 2041.pdf');
  await send();
  await expect.poll(() => showAlert.mock.lastCall).toEqual(['3 rows of Ellery 2041.pdf are entered.']);
  expect(extractionOf(suite.company).received.size).toBe(1);
});

test('figures are sent as the document writes them, and one without lines says why it cannot be sent', async () => {
  const openWith = (extractedData: object) => {
    const contentData = {
      docId: libraryFiles[0]!.id,
      docName: 'Fax.pdf',
      extractedData: JSON.stringify(extractedData),
    };
    return show(InvoiceTransactionComponent, { pluginMetadata: new ConfigMap([['compData', { contentData }]]) });
  };
  // An empty list is truthy, so these values are shown as they are and no new extraction starts.
  await openWith({ lines: [] });
  await expect.element(page.getByText(/has no lines that could be read/)).toBeVisible();
  await openWith({ lines: [{ item: 'F405', quantity: '12,5' }] });
  await page.getByRole('button', { name: 'Send' }).click();
  await expect.poll(() => showAlert.mock.calls).toEqual([['1 row of Fax.pdf is entered.']]);
});

test('large text makes cards of the lines, whose amounts no edge cuts', async () => {
  const root = document.documentElement;
  const [width, height] = [innerWidth, innerHeight];
  // At 1280 pixels the rule for narrow screens cannot apply, which leaves the text scale to
  // decide.
  await page.viewport(1280, 800);
  onTestFinished(async () => {
    root.style.fontSize = '';
    await page.viewport(width, height);
  });
  expect((await open('Ellery 2041.pdf')).querySelector('.qv-cards')).toBeNull();
  root.style.fontSize = '200%';
  await new Promise(requestAnimationFrame);
  // The scale is read when the breakpoint observer emits, not when the font size changes, so the
  // document is opened again.
  expect((await open('Ellery 2041.pdf')).querySelector('.qv-cards')).not.toBeNull();
});

test('the lines of all pages are read', async () => {
  // Texts stand 80 units apart from 56 on: 56, 136, 216 and so forth. Titles and values thus share
  // their positions.
  const line = (...texts: string[]) => texts.map((text, index): [number, string] => [56 + index * 80, text]);
  const titles = line('Item', 'Description', 'Quantity', 'Price', 'Amount');
  const pages = ['F405', 'F550'].map((code) => [titles, line(code, 'Flour', '2', '1.00', '2.00'), 'Please turn over.']);
  const { documents } = documentsOf(suite.company);
  const entry = { ...documents[0]!.entry, id: 'two-pages', name: 'Two.pdf', fileType: 'PDF' };
  documents.push({ ...documents[0]!, entry, content: () => writePdf('Mill', pages) });
  const { lines } = (await extract(suite.company, 'two-pages', '')) as { lines: { item: string }[] };
  expect(lines.map(({ item }) => item)).toEqual(['F405', 'F550']);
});

test('arrow keys lead through the lines, and the rows become a spreadsheet', async () => {
  // The component reports success and closes the document only if this function returns true.
  const exportToFile = vi.fn<typeof pageFunctions.exportToFile>(async () => true);
  exportToWindow({ exportToFile });
  await open('Ellery 2041.pdf');
  await field('Rate, line 1').click();
  // One step up and three down from the first of three lines must end in the last line, in the
  // same column.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}');
  expect(document.activeElement!.id).toBe('detail.2.3.rate');
  await page.getByRole('button', { name: 'Spreadsheet' }).click();
  await expect.poll(() => showAlert.mock.calls).toEqual([['Excel file downloaded successfully.']]);
  const [{ data, filename }] = exportToFile.mock.lastCall!;
  expect([filename, (data as Blob).size > 1000]).toEqual(['Ellery 2041.xlsx', true]);
});

test('a line counts more than the header, and names become names of elements', () => {
  // The first line keeps its own total "2", while the empty one takes "5" from the header. The
  // currency is left out, and "1st note" becomes `_1st_note`, since an XML name can neither start
  // with a digit nor contain a blank.
  const rows = rowsOfDocument({
    header: { total: '5', currency: 'EUR', '1st note': '<a>' },
    lines: [{ total: '2' }, {}],
  });
  expect(writeDetails(rows)).toBe(
    ['2', '5']
      .map((total) => `<Detail><total><![CDATA[${total}]]></total><_1st_note><![CDATA[<a>]]></_1st_note></Detail>`)
      .join('')
      .replace(/^/, '<root>')
      .concat('</root>'),
  );
  // Header values alone make no row.
  expect(rowsOfDocument({ header: { total: '5' } })).toEqual([]);
});
