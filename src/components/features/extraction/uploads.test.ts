/*
 * Renders the upload list in a browser and runs a FileUploader whose requests the test settles by
 * hand. Three files go into one run: the first is answered, the other two are removed through
 * their buttons. The awaited run then reports which files were sent and which failed, while the
 * page shows the progress.
 */
import { show } from '../../core/for-tests.ts';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { FileUploader, PickedFile } from '../../../plugins/core/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { UploadProgressListComponent } from './upload-progress.ts';

test('files show on their way to the suite, and one that is removed ends alone', async () => {
  const element = await show(UploadProgressListComponent, { pluginMetadata: new ConfigMap() });
  expect(element.textContent).toContain('No files have been uploaded');
  // Replaced by each request, so a call answers the latest one asked.
  let arrive = () => {};
  const uploader = new FileUploader({
    ask: ({ signal, onProgress }) =>
      new Promise((answer, fail) => {
        // An abort that came earlier fires no event for a listener added now, so it must be
        // checked first.
        signal!.throwIfAborted();
        signal!.addEventListener('abort', () => fail(new Error('aborted')));
        onProgress?.(0.5);
        arrive = () => answer('Success');
      }),
  });
  const files = ['first.pdf', 'second.pdf', 'third.pdf'].map((name) => PickedFile.fromPage(new File(['text'], name)));
  const upload = { OBJ_NAME: 'visit' };
  const run = uploader.run(files.map((file) => ({ file, upload, commit: null })));
  await expect.element(page.getByRole('progressbar', { name: 'first.pdf' })).toHaveAttribute('value', '50');
  arrive();
  await expect.element(page.getByRole('img', { name: 'Uploaded' })).toBeInTheDocument();
  await page.getByRole('button', { name: 'Remove third.pdf' }).click();
  await page.getByRole('button', { name: 'Remove second.pdf' }).click();
  const { sent, failed } = await run;
  // Failed files come back in their original order, although the third was removed before the
  // second.
  expect([sent, failed.map(({ file }) => file)]).toEqual([[files[0]], files.slice(1)]);
  expect(element.textContent).not.toContain('second.pdf');
});
