/*
 * Runs the loading of object metadata against a simulated server and checks what comes from the
 * network, what from the device's copies, and what an editor ends up with. Each test starts with a
 * fresh `suite`: its `network` cuts the connection, `try` makes answers fail and `requests`
 * records what was asked. Calling `setSignedIn(true)` drops the details held for the session but
 * leaves the device's copies, so the tests use it to tell memory from storage.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../server/for-tests.ts';
import { rewriteAnswers } from '../../test/answers.ts';
import { startSession } from '../../test/session.ts';
import { VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { writeLayoutElement } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { askCached, keepCached } from './cached.ts';
import { createNewWizardObjDetails, loadObjDetails, ObjDetails, prepareEditor, taxForm } from './index.ts';

let suite: TestSuite;

beforeEach(() => {
  suite = startSession('MAYA');
});

/**
 * Without `as const`, `editor` would widen to `string` and no longer fit `EditorKind`.
 */
const order = { objName: 'sales_order', objType: 'T', editor: 'trans' } as const;
/**
 * Failed requests count too, so a number that stays the same means that a copy or a shared answer
 * was used.
 */
const countRequests = (text: string) => suite.requests.filter(({ url }) => url.includes(text)).length;

test('an editor finds everything that it draws its forms from', async () => {
  const details = (await createNewWizardObjDetails(order))!;
  expect(details.forms.map(({ title, scrFlag }) => `${title} ${scrFlag}`)).toEqual(['Order F', 'Lines T']);
  expect(details.getField(2, 'qty')).toMatchObject({ label: 'Quantity', dataType: 'number', required: true });
  expect(details.getField(1, 'total')).toMatchObject({ readOnly: true, precision: 2, groupBox: 'total' });
  expect(details.getOptions(1, 'terms')?.get('D14')).toBe('14 days');
  expect(details.pophelps.get('cust_code')?.sqlStr).toBe('?');
  // Item changes are looked up by form and field together: `qty` is a field of the lines, so form
  // 1 has none.
  expect([details.hasItemChange(2, 'qty'), details.hasItemChange(1, 'qty')]).toEqual([true, false]);
  expect(details.getKeyInfo(1)).toEqual([
    { label: 'Order', column: 'order_no' },
    { label: '', column: 'cust_name' },
  ]);
  expect([details.may('D'), details.may('D', 'A')]).toEqual([false, true]);
  // `createNewWizardObjDetails` does not wait for the tax layout, so it may arrive after the
  // details are returned.
  await vi.waitFor(() => expect(details.getField(taxForm, 'tax_perc')?.dataType).toBe('decimal'));

  // The second time it all comes from the device.
  suite.network = false;
  VeltoGlobal.getInstance().setSignedIn(true);
  // Proves that the shared details are gone. Otherwise the forms below could come from memory and
  // say nothing about the copies.
  expect(ObjDetails.of('sales_order').object).toBeNull();
  expect((await createNewWizardObjDetails(order))?.forms).toHaveLength(2);
});

test('an object without look-ups and item changes opens without a message, also without a network', async () => {
  // The action of the shared list, `OBJ_POPHELPINFO_ALL_X`, contains the first text as well, so
  // both lookup lists are refused.
  for (const match of ['OBJ_POPHELPINFO_ALL', 'OBJ_ITEMCHANGE_DET']) suite.try('no', { match, times: 9 });
  expect((await createNewWizardObjDetails(order))?.pophelps.size).toBe(0);
  suite.network = false;
  VeltoGlobal.getInstance().offline = true;
  VeltoGlobal.getInstance().setSignedIn(true);
  expect((await createNewWizardObjDetails(order))?.forms).toHaveLength(2);
  expect(window.alert).not.toHaveBeenCalled();
});

test('a form keeps its key when another screen loads its layout again', () => {
  const details = ObjDetails.of('trial');
  details.setLayout(1, writeLayoutElement('table_column', { name: 'order_no', key: 'yes' }));
  // `ObjDetails.of` is shared by screens, so a second layout for form 1 must not change the key
  // that is already in use.
  details.setLayout(1, writeLayoutElement('table_column', { name: 'line_no', key: 'yes' }));
  expect(details.getKeyColumns(1)).toEqual(['order_no']);
});

test('a refused answer is not kept, and another application asks for itself', async () => {
  suite.try('status500');
  await expect(loadObjDetails('customer')).rejects.toMatchObject({ reason: 'answer' });
  suite.try('errors');
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  await expect(loadObjDetails('customer')).rejects.toMatchObject({ reason: 'errors' });
  expect((await loadObjDetails('customer'))?.object?.title).toBe('Customers');
  await loadObjDetails('customer');
  // Two refused answers and the accepted one make three. The fourth call is served without a
  // request.
  expect(countRequests('OBJ_DETAILS')).toBe(3);
  VeltoConstants.conApplNm = 'ESS';
  VeltoGlobal.getInstance().setSignedIn(true);
  expect(ObjDetails.of('customer').object).toBeNull();
  await loadObjDetails('customer');
  expect(countRequests('OBJ_DETAILS')).toBe(4);
});

test.each(['page', 'half'] as const)('what the network makes of an answer (%s) is not kept', async (kind) => {
  suite.try(kind, { match: 'ACTION=OBJ_DETAILS' });
  // Neither kind can be read by `readObjectDetails`, so `isObjectAnswer` turns it down and the
  // next call asks again.
  await expect(loadObjDetails('customer')).rejects.toMatchObject({ reason: 'answer' });
  expect((await loadObjDetails('customer'))?.object?.title).toBe('Customers');
});

test('a full device works on with what the server tells', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  expect((await createNewWizardObjDetails(order))?.forms).toHaveLength(2);
  full.mockRestore();
});

test('rights are those of the session, and the last ones known without a network', async () => {
  const maySell = async () => {
    // Rights are asked for once in a session, so each look at them needs a new one.
    VeltoGlobal.getInstance().setSignedIn(true);
    return (await loadObjDetails('sales_order'))?.may('A');
  };
  expect(await maySell()).toBe(true);
  suite.company.objects.find(({ name }) => name === 'sales_order')!.rights = { MAYA: 'V' };
  expect(await maySell()).toBe(false);
  suite.network = false;
  // The copy from the second session counts here, not the first one, which still allowed adding.
  expect(await maySell()).toBe(false);
});

test('layouts that break off are asked for again, after one question for all of them', async () => {
  const confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValueOnce(true);
  // Forms 1 and 2 are asked for side by side and use up both failures in the first round.
  // `downloadMetadata` asks the user only after both have ended, then loads just the missing ones.
  suite.try('status500', { match: 'ACTION=OBJ_METADATA', times: 2 });
  const details = await createNewWizardObjDetails(order);
  expect([details?.getField(1, 'total'), details?.getField(2, 'qty')]).not.toContain(undefined);
  expect(confirm).toHaveBeenCalledExactlyOnceWith('Downloading metadata fail. Would you like to try again ?');
});

test('an editor that opens while its forms are loaded ahead waits for the same answers', async () => {
  prepareEditor('sales_order');
  expect((await createNewWizardObjDetails(order))?.forms).toHaveLength(2);
  // The two forms of an order, and the tax lines.
  await vi.waitFor(() => expect(countRequests('ACTION=OBJ_METADATA')).toBe(3));
  // The details are ready by now and already hold the tax layout, so not even that is requested
  // again.
  await createNewWizardObjDetails(order);
  expect(countRequests('ACTION=OBJ_METADATA')).toBe(3);
});

test('forms that were not loaded ahead as a whole are asked for when the editor opens', async () => {
  // Without the item changes, `loadEditorDetails` does not put its details among the ready ones.
  // `findPrepared` then returns null, and the editor loads them itself.
  suite.try('status500', { match: 'OBJ_ITEMCHANGE_DET' });
  prepareEditor('sales_order');
  const details = await createNewWizardObjDetails(order);
  expect(details?.hasItemChange(2, 'qty')).toBe(true);
});

test('an open editor keeps its forms, and the next one has the new ones', async () => {
  await createNewWizardObjDetails(order);
  rewriteAnswers(suite, (text, request) =>
    request.includes('ACTION=OBJ_METADATA') ? text.replaceAll('Quantity', 'Number of packs') : null,
  );
  // On the next day, the device's copies are used once more.
  VeltoGlobal.getInstance().setSignedIn(true);
  // This editor is drawn from the old copies while the server is asked again behind it.
  const open = (await createNewWizardObjDetails(order))!;
  const labelOf = (details: ObjDetails | null) => details?.getField(2, 'qty')?.label;
  // Once a renewed answer arrives, `onRenewed` discards the ready details, so a later opening
  // builds new ones. Opening is repeated because that moment is not known.
  await vi.waitFor(async () => expect(labelOf(await createNewWizardObjDetails(order))).toBe('Number of packs'));
  expect(labelOf(open)).toBe('Quantity');
});

test('the way through a wizard leads past its sub-forms', async () => {
  const visit = (await createNewWizardObjDetails({ objName: 'visit', objType: 'W', editor: 'wizard' }))!;
  const forms = [1, 2, 3, 4, 5];
  // Forms 3 and 4 belong to form 2, so the way is 1, 2, 5. From 3 or 4 it goes on to 5, or back to
  // 1 rather than to 2.
  expect(forms.map((formNo) => visit.getNextForm(formNo))).toEqual([2, 5, 5, 5, null]);
  expect(forms.map((formNo) => visit.getPreviousForm(formNo))).toEqual([null, 1, 1, 1, 2]);
  expect(forms.map((formNo) => visit.getSubForms(formNo))).toEqual([[], [3, 4], [], [], []]);
});

test('rights that come late are those of the next time, and are waited for only once', async () => {
  const question = { name: 'LATE', servlet: 'x', holdsRights: true };
  await keepCached('LATE', '<Root>old</Root>');
  VeltoGlobal.getInstance().setSignedIn(true);
  // The answer takes longer than `askCached` waits for rights, so the copy has to stand in.
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    () => new Promise((resolve) => setTimeout(() => resolve(new Response('<Root>new</Root>')), 3300)),
  );
  const begin = performance.now();
  expect(await askCached(question)).toContain('old');
  expect(await askCached(question)).toContain('old');
  // Both calls together end before the answer could arrive, so the second has not begun a full
  // wait of its own.
  expect(performance.now() - begin).toBeLessThan(3300);
  await vi.waitFor(async () => expect(await askCached(question)).toContain('new'));
  // The second call and the repeated ones above all relied on the first request.
  expect(fetch).toHaveBeenCalledOnce();
  vi.mocked(fetch).mockRestore();
});
