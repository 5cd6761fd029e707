import { messageOf } from '../../base/index.ts';
import type { Constant } from '../../plugins/core/index.ts';
import { CommentsPlugin, VeltoSharePlugin, VeltoUsagePlugin } from '../people/index.ts';
import { AttachmentsPlugin, ContentPlugin } from '../record/index.ts';
import { exportPlugin } from './page-plugin.ts';

type Callback = ((value: unknown) => void) | null | undefined;

/** Passes a result or an error to the page's callbacks, if the page has given them. */
const report = (answer: Promise<unknown>, success: Callback, failure: Callback) =>
  void answer.then(
    (value) => success?.(value),
    (error) => failure?.(messageOf(error)),
  );

const attachments = {
  requestImagesInfoArray: (plugin: AttachmentsPlugin, success: Callback, failure: Callback) =>
    report(plugin.requestImagesInfoArray(), success, failure),
  async requestImageArray(plugin: AttachmentsPlugin, success: Callback, failure: Callback) {
    const images = plugin
      .requestImagesInfoArray()
      .then((infos) => infos.map((info) => plugin.createImageElement(info.DOC_ID, info.FILE_TYPE, info.FILE_NAME)));
    report(images, success, failure);
  },
  createImageElement: (
    plugin: AttachmentsPlugin,
    docId: string | number,
    fileType: string,
    fileName: string,
    mode: Constant | null,
    success: Callback,
    failure: Callback,
  ) =>
    plugin.createImageElement(String(docId), fileType, fileName, mode?.name, {
      success: (news) => success?.(news),
      failure: (reason) => failure?.(reason),
    }),
  previewFile: (
    plugin: AttachmentsPlugin,
    docId: string | number,
    fileName: string,
    fileType: string,
    canSwipe: unknown,
  ) => plugin.previewFile(String(docId), fileName, fileType, Boolean(canSwipe)),
};

const content = { disableSwipeNavigation: (plugin: ContentPlugin) => plugin.disableSwipeNavigation() };

/** Adds all plugins under the names by which pages use them. */
export function exportVeltoPlugins(plugins: Record<string, unknown>): void {
  exportPlugin(plugins, 'AttachmentsPlugin', () => new AttachmentsPlugin(), attachments);
  exportPlugin(plugins, 'ContentPlugin', () => new ContentPlugin(), content);
  exportPlugin(plugins, 'SharePlugin', () => new VeltoSharePlugin());
  exportPlugin(plugins, 'CommentsPlugin', () => new CommentsPlugin());
  exportPlugin(plugins, 'UsagePlugin', () => new VeltoUsagePlugin());
}
