export { AttachmentsPlugin, type PageCallback } from './attachments.ts';
export { ContentPlugin, recreatePopup } from './content.ts';
