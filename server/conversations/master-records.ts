/*
 * Looks up master records by key and changes the status of records. Both handlers take the kind
 * from the rest of the path after their prefix, and both report failure in the `result` of the
 * JSON.
 */
import {
  masterRecordKeys,
  masterRecordPath,
  recordStatusPath,
  type MasterRecordKind,
} from '../../src/contract/index.ts';
import type { RecordStatusChange } from '../../src/contract/index.ts';
import { masterRecords } from '../company/master-records.ts';
import { changeStatus } from '../company/record-status.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

export const conversations: Conversation[] = [
  {
    path: masterRecordPath,
    answer({ path, get, suite: { company } }) {
      const kind = path.slice(masterRecordPath.length) as MasterRecordKind;
      // The cast does not check the kind. It is known only if it has a key column here.
      const column = masterRecordKeys[kind];
      if (!column) return json({ result: 'error', message: `There are no records of the kind "${kind}".` });
      // A key that matches nothing is no error: `data` is then an empty list.
      const data = masterRecords(company, kind).filter((record) => record[column] === get('KEY'));
      return json({ result: 'success', data });
    },
  },
  {
    path: recordStatusPath,
    answer({ path, body, suite: { company } }) {
      const { key, status } = JSON.parse(body) as RecordStatusChange;
      // A message means that the change was refused; without one it counts as done.
      const message = changeStatus(company, path.slice(recordStatusPath.length), key, status);
      return json(message ? { result: 'error', message } : { result: 'success' });
    },
  },
];
