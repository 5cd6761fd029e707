/*
 * Checks the rules learnt from selected texts and the template names with plain tables, and then
 * runs the attachments viewer in a browser. Each test gets a fresh suite from `startPage`, on
 * which the viewer test sets up a failing request.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../../server/for-tests.ts';
import { ConfigMap } from '../../../core/plugin-config.ts';
import { AttachmentsViewerComponent } from './attachments-viewer.ts';
import { getRegularExp, templateNameOf } from './selection-rules.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

/**
 * Only label and value vary between the cases; the value stands in both `Text` and `all_text_val`.
 */
const record = (Label: string, value: string) => ({
  ...{ Label, LabelPosition: 0, Text: value, all_text: '', all_text_val: value },
});

// A value with spaces needs a pattern that admits them, while "1200" gets `\S+`. "Invoice No" ends
// in no colon or full stop, and ":" has no words before it, so neither gives a rule.
test.each([
  ['Invoice Date:', '12 Mar 2021', 'Invoice Date\\s*:\\s*([\\S \\S]+)', 'Invoice Date'],
  ['Total.', '1200', 'Total\\s*\\.\\s*(\\S+)', 'Total'],
  ['P.O. No.', '7', 'P\\.O\\. No\\s*\\.\\s*(\\S+)', 'P.O. No'],
  [' Net (EUR) :', '7', 'Net \\(EUR\\)\\s*:\\s*(\\S+)', 'Net (EUR)'],
  ['Invoice No', '7', undefined, undefined],
  [':', '7', undefined, undefined],
])('the rule behind the label "%s"', (label, value, rule, labelOnFile) => {
  const learnt = getRegularExp(record(label, value), 'total');
  expect([learnt?.regularExp, learnt?.labelOnFile]).toEqual([rule, labelOnFile]);
  // Applies the rule to the line it was learnt from: "Total. 1200" must give back "1200".
  if (learnt) expect(new RegExp(learnt.regularExp).exec(`${label} ${value}`)?.[1]).toBe(value);
  // Without a key for the field, no label gives a rule.
  expect(getRegularExp(record(label, value), '')).toBeNull();
});

test('documents whose names begin alike share their rules', () => {
  const names = ['Invoice 123.pdf', 'INV-7.pdf', 'A.b.pdf', 'scan'];
  expect(names.map(templateNameOf)).toEqual(['Invoice', 'INV-7', 'A.b', '']);
});

test('the documents of an order show one after the other, and the host hears which', async () => {
  const selected = vi.fn();
  const compData = { OBJ_NAME: 'document_order', REF_ID: 'DO-1001', REF_SER: 'D-ORD', MODULE: '' };
  // Set before the viewer is shown, because it sends its request as soon as it starts.
  suite.try('status500', { match: 'DOCUMENT_GET_DATA' });
  const element = await show(AttachmentsViewerComponent, {
    pluginMetadata: new ConfigMap([['compData', compData]]),
    selected,
  });
  element.style.height = '600px';
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('Order No: PO-7702')).toBeInTheDocument();
  await page.getByRole('button', { name: 'Next document' }).click();
  await expect.element(page.getByRole('img', { name: 'Albion shelf.png' })).toBeVisible();
  await page.getByRole('button', { name: 'Next document' }).click();
  // Text in a frame is not found by the page's locators, so it is read from the frame's own
  // document, again at each poll until it has loaded.
  const words = () => element.querySelector('iframe')?.contentDocument?.body.textContent;
  await expect.poll(words).toContain('Our number: PO-7702');
  await expect.element(page.getByRole('button', { name: 'Next document' })).toBeDisabled();
  // The last call belongs to the second click on "Next document", which leads to index 2 of three
  // documents.
  expect(selected.mock.lastCall![0]).toMatchObject({
    currentFileData: { FileName: 'Albion note.txt', isFileTypeImage: false },
    totalNoOfAttachments: 3,
  });
});
