export { ContentPlugin, type ContentSettings } from './content-plugin.ts';
export { fieldsOf, writeDetailForm } from './fields.ts';
export { oldListNote, RecordDocuments } from './record-documents.ts';
export { countText } from './type-list.ts';
