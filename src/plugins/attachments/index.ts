export { AttachmentsPlugin, type ImageInfo } from './attachments-plugin.ts';
export * from './popup.ts';
