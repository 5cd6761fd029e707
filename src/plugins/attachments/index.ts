export { AttachmentsPlugin, type ImageInfo } from './attachments-plugin.ts';
