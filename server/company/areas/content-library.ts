import { contentLibrary } from '../../../src/contract/index.ts';
import { component, text, type Area, type SuiteObject } from '../definitions.ts';

/** The object under which the library's documents are filed. */
const library: SuiteObject = {
  name: contentLibrary.objName,
  title: 'Content Library',
  type: 'T',
  application: 'SFA',
  rights: { others: '*' },
  documents: {
    refSeries: contentLibrary.refSer,
    types: [
      {
        docType: 'Content Library',
        minAttachmentRequired: 0,
        maxAttachmentAllowed: 0,
        contentType: ['IMAGE', 'PDF', 'VIDEO', 'ZIP'],
      },
    ],
  },
  forms: [{ title: 'Document', scrFlag: 'F', key: ['doc_id'], columns: [text('doc_id', 'Document')] }],
};

export const createArea = (): Area => ({
  objects: [[library]],
  menu: {
    SFA: {
      Library: [
        component('content-library', 'Content Library', { isOfflineEnabled: 'true' }),
        component('employee-qr', 'My QR Code', { isOfflineEnabled: 'true' }),
      ],
    },
  },
});
