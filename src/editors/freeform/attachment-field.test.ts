import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSession } from '../../../test/session.ts';
import { openScreen } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { contribute as offerPlugins } from '../../plugins/contribution.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();
offerPlugins();

test('a document that waits with its transaction is not given up without a question', async () => {
  startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'true' });
  await openScreen('editor', entry, { keyValues: 'SO-1140:' });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Edit');
  await press('Add new attachment.');
  await page.getByRole('button', { name: 'Other documents' }).click();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['Left at the gate'], 'note.txt'));
  await vi.waitFor(() => expect(document.querySelector('.addPage')).toBeTruthy());
  document.querySelector('.addPage')!.dispatchEvent(new DragEvent('drop', { dataTransfer }));
  await press('Done');
  await expect.element(page.getByRole('button', { name: 'note.txt' })).toBeVisible();
  await press('Abort');
  await expect.element(page.getByText('You will loose the changes')).toBeVisible();
  await press('OK');
});

test('a line of a saved record has documents of its own', async () => {
  const suite = startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'goods_return', objType: 'T', isOfflineEnabled: 'false' });
  await openScreen('editor', entry, { mode: 'E', keyValues: 'RT-1001:' });
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await page.getByText('Olive oil').click();
  await vi.waitFor(() => expect(document.querySelector('[id$=pictures] button')).toBeTruthy());
  const asked = suite.requests.filter(({ url, body }) => /REF_ID=RT-1001/.test(url + String(body)));
  // Only those of the record itself, on its first page.
  expect(asked.every(({ url, body }) => !/pictures/.test(url + String(body)))).toBe(true);
});
