/*
 * Serves one record as a file, chosen by object name and record id: as an XML transaction for the
 * action DOWNLOAD_XML, as CSV for any other.
 */
import { errorAnswer, writeTransaction } from '../../src/contract/index.ts';
import { findObject, findRecord, headOf, rightsOf } from '../company/index.ts';
import type { Conversation } from '../suite.ts';

export const conversations: Conversation[] = [
  {
    // Downloads a record: as XML, or as a table for spreadsheets.
    path: 'RecordFileServlet',
    answer({ suite, session, get }) {
      // An unknown object, an unknown record and missing rights share one refusal. An object
      // without `isVisibleTo` hides nothing, since only an explicit false refuses.
      const object = findObject(suite.company, get('OBJ_NAME'));
      const record = findRecord(suite.company, get('OBJ_NAME'), get('REF_ID'));
      if (
        !object ||
        !record ||
        !rightsOf(object, session.user) ||
        object.isVisibleTo?.(headOf(record), session.user) === false
      )
        return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description: get('REF_ID') });
      if (get('ACTION') === 'DOWNLOAD_XML') return { type: 'text/xml', body: writeTransaction({ rows: record }) };
      // One line per row, with the values in the order the row holds them and no heading line.
      const lines = record.map(({ values }) =>
        Object.values(values)
          .map((value) => JSON.stringify(value))
          .join(','),
      );
      return { type: 'text/csv', body: lines.join('\r\n') };
    },
  },
];
