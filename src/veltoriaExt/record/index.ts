export { AttachmentsPlugin, rootPanelOf, type PageCallback } from './attachments.ts';
export { ContentPlugin, recreatePopup } from './content.ts';
