export { AttachmentsPlugin, rootPanelOf, type PageCallback } from './attachments.ts';
export { ContentPlugin } from './content.ts';
