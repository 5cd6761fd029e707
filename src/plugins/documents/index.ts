export { ContentPlugin } from './content-plugin.ts';
export { documentDate, RecordDocuments } from './record-documents.ts';
export { countText } from './type-list.ts';
