import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { findInLibrary } from '../../../server/company/content-library.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { fileTypesOf, hostPlugins, type DoneEvent, type PluginOptions } from '../core/index.ts';
import { appSurroundings } from '../host/surroundings.ts';
import { ArObjectPlugin } from './ar-objects.ts';
import { ContentPlugin } from './content-plugin.ts';

beforeEach(() => {
  hostPlugins(() => appSurroundings);
  document.body.replaceChildren();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

function openAddPage(options: PluginOptions = {}) {
  const onDone = vi.fn<(event: DoneEvent) => void>();
  const plugin = new ContentPlugin();
  plugin.addHandler({ onDone });
  plugin.init({
    OBJ_NAME: 'sales_order',
    REF_SERIES: 'S-ORD',
    REF_ID: 'SO-1140',
    DOC_TYPE: 'Other documents',
    ...options,
  });
  plugin.getAddUI();
  return onDone;
}

test('documents of the library are linked to a record, and none of their content is sent', async () => {
  const suite = startSession();
  const onDone = openAddPage();
  suite.try('errors', { match: 'LIBRARY_DOCUMENTS' });
  await button('Content Library').click();
  await button('Try again').click();
  const search = page.getByRole('searchbox');
  await search.fill('COFFEE~SP');
  await button(/^coffee~spring/).click();
  await search.fill('oats, autumn');
  await button(/^oats~autumn/).click();
  await button('Done').click();
  await expect.element(page.getByText('oats~autumn.pdf')).toBeVisible();
  await button('Done').click();
  await expect
    .poll(() => onDone.mock.calls.map(([{ docId, action }]) => `${action} ${docId}`))
    .toEqual(['ADD CL115', 'ADD CL111']);
  expect(findInLibrary(suite.company, 'CL115')!.recordPaths).toContain('sales_order/SO-1140');
  expect(suite.requests.filter(({ url, body }) => /UPLOAD|GET_DOCUMENT|%PDF/.test(url + body))).toEqual([]);
});

test('a linked document is added when the server confirms it in a word, and stays chosen when it refuses', async () => {
  const suite = startSession();
  const answers = ['false', 'Success'];
  rewriteAnswers(suite, (_, request) => {
    if (request.includes('DOCUMENT_GET_DATA')) return '<Document></Document>';
    return request.includes('SAVE_TRAN_LIKN') ? answers.shift()! : null;
  });
  const onDone = openAddPage();
  await button('Content Library').click();
  await page.getByRole('searchbox').fill('COFFEE~SP');
  await button(/^coffee~spring/).click();
  await button('Done').click();
  await button('Done').click();
  await button('Try again').click();
  await expect.poll(() => onDone.mock.calls.map(([{ docId }]) => docId)).toEqual(['CL115']);
});

test.each(['DOC_CONTENT', 'both'])('with the link option %s there is no way to the library', async (DOC_LINK_OPT) => {
  startSession();
  openAddPage({ DOC_LINK_OPT });
  await expect.element(button('File')).toBeVisible();
  expect(button('Content Library').elements()).toEqual([]);
});

test.each([
  ['iOS', "'USDZ','DAE'"],
  ['Android', "'SFB'"],
] as const)('on %s AR objects are %s', (deviceOS, types) => {
  vi.spyOn(VeltoGlobal.getInstance(), 'deviceOS', 'get').mockReturnValue(deviceOS);
  ArObjectPlugin.init();
  expect([ArObjectPlugin.typeList, fileTypesOf('AR_OBJECT').length]).toEqual([types, types.split(',').length]);
});
