import { familyDocuments } from '../../../src/contract/index.ts';
import { text, type Area } from '../definitions.ts';

/** Patients' family members. The app attaches documents to them, and needs this object for that. */
export const createArea = (): Area => ({
  objects: [
    [
      {
        name: familyDocuments.objName,
        title: 'Family Members',
        type: 'T',
        application: 'SFA',
        // Members are added with an appointment, so the menu has no entry for them.
        rights: { others: 'AEV' },
        forms: [
          {
            title: 'Member',
            scrFlag: 'F',
            key: ['ref_id'],
            dispMetadata: '<name>',
            columns: [text('ref_id', 'Id'), text('name', 'Name')],
          },
        ],
        documents: {
          refSeries: familyDocuments.refSeries,
          types: [
            { docType: 'Documents', minAttachmentRequired: 0, maxAttachmentAllowed: 0, contentType: ['IMAGE', 'PDF'] },
          ],
        },
      },
    ],
  ],
});
