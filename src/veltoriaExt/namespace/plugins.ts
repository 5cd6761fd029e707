import { messageOf } from '../../base/index.ts';
import type { Constant } from '../../plugins/core/index.ts';
import { CommentsPlugin, VeltoSharePlugin, VeltoUsagePlugin } from '../people/index.ts';
import { AttachmentsPlugin, ContentPlugin } from '../record/index.ts';
import { exportPlugin } from './page-plugin.ts';

type Told = ((value: unknown) => void) | null | undefined;

/** Functions of the page that are missing are passed over. */
const tell = (answer: Promise<unknown>, success: Told, failure: Told) =>
  void answer.then(
    (value) => success?.(value),
    (error) => failure?.(messageOf(error)),
  );

const attachments = {
  requestImagesInfoArray: (plugin: AttachmentsPlugin, success: Told, failure: Told) =>
    tell(plugin.requestImagesInfoArray(), success, failure),
  async requestImageArray(plugin: AttachmentsPlugin, success: Told, failure: Told) {
    const images = plugin
      .requestImagesInfoArray()
      .then((infos) => infos.map((info) => plugin.createImageElement(info.DOC_ID, info.FILE_TYPE, info.FILE_NAME)));
    tell(images, success, failure);
  },
  createImageElement: (
    plugin: AttachmentsPlugin,
    docId: string,
    fileType: string,
    fileName: string,
    mode: Constant | null,
    success: Told,
    failure: Told,
  ) =>
    plugin.createImageElement(docId, fileType, fileName, mode?.name, {
      success: (news) => success?.(news),
      failure: (reason) => failure?.(reason),
    }),
  previewFile: (plugin: AttachmentsPlugin, docId: string, fileName: string, fileType: string, swipes: unknown) =>
    plugin.previewFile(docId, fileName, fileType, Boolean(swipes)),
};

const content = { disableSwipeNavigation: (plugin: ContentPlugin) => plugin.disableSwipeNavigation() };

/** The plugins by the names under which pages find them. */
export function exportVeltoPlugins(plugins: Record<string, unknown>): void {
  exportPlugin(plugins, 'AttachmentsPlugin', () => new AttachmentsPlugin(), attachments);
  exportPlugin(plugins, 'ContentPlugin', () => new ContentPlugin(), content);
  exportPlugin(plugins, 'SharePlugin', () => new VeltoSharePlugin());
  exportPlugin(plugins, 'CommentsPlugin', () => new CommentsPlugin());
  exportPlugin(plugins, 'UsagePlugin', () => new VeltoUsagePlugin());
}
