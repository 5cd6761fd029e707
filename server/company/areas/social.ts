/*
 * Registers an object for posts so that their documents have types with limits on number and
 * content. Its name and `refSeries` come from the contract, so that both sides file under the same
 * ones. The object gets an empty list of records.
 */
import { postObject } from '../../../src/contract/index.ts';
import { text, type Area, type SuiteObject } from '../definitions.ts';

/** The object under which the documents of posts are filed. The posts themselves are in `company/social.ts`. */
const post: SuiteObject = {
  name: postObject.objName,
  title: 'Collaborate Post',
  type: 'W',
  application: 'ESS',
  rights: { others: '*' },
  documents: {
    refSeries: postObject.refSeries,
    types: [
      {
        docType: 'Attachments',
        minAttachmentRequired: 0,
        maxAttachmentAllowed: 10,
        contentType: ['IMAGE', 'PDF', 'VIDEO', 'ZIP', 'MS_EXCEL'],
      },
      ...['Group Image', 'Circle Image'].map((docType) => ({
        docType,
        minAttachmentRequired: 0,
        maxAttachmentAllowed: 0,
        contentType: ['IMAGE'],
      })),
    ],
  },
  forms: [
    {
      title: 'Post',
      scrFlag: 'F',
      key: ['post_ref'],
      columns: [text('post_ref', 'Post', { fixed: true }), text('files', 'Documents', { edit: 'attach' })],
    },
  ],
};

/**
 * The post object itself isn't in the menu. The two entries here lead to other names, so they
 * carry their own title and type.
 */
export const createArea = (): Area => ({
  objects: [[post, []]],
  menu: {
    SFA: {
      People: [
        { title: 'Notifications', objName: 'notification_log', objType: 'N' },
        { title: 'Sent Messages', objName: 'message_comp', objType: 'A' },
      ],
    },
  },
});
