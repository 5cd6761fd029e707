/*
 * Maps the names of plugins to functions that load their component classes. A module is imported
 * here only when its function is called, and the promise resolves to the class itself, not to the
 * module. If the import fails, the promise is rejected.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'invoice-transaction': () =>
    import('./invoice/invoice-transaction.ts').then(({ InvoiceTransactionComponent }) => InvoiceTransactionComponent),
  'extract-template': () =>
    import('./order/extract-template-editor.ts').then(
      ({ ExtractTemplateEditorComponent }) => ExtractTemplateEditorComponent,
    ),
  'attachments-viewer': () =>
    import('./documents/attachments-viewer.ts').then(({ AttachmentsViewerComponent }) => AttachmentsViewerComponent),
  'pdf-viewer-editor': () =>
    import('./documents/pdf-viewer.ts').then(({ PdfViewerEditorComponent }) => PdfViewerEditorComponent),
  'upload-progress-list': () =>
    import('./upload-progress.ts').then(({ UploadProgressListComponent }) => UploadProgressListComponent),
  'tagged-entries': () => import('./tagged-entries.ts').then(({ TaggedEntriesComponent }) => TaggedEntriesComponent),
};
