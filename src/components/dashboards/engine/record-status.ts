import { Subject } from 'rxjs';
import { recordStatusPath, type RecordStatus, type RecordStatusChange } from '../../../contract/index.ts';
import { askForJson } from '../../core/server.ts';

export const isInUse = (status: unknown): boolean => String(status ?? '').toUpperCase() === 'Y';
export const statusOf = (isActive: boolean): RecordStatus => (isActive ? 'Y' : 'N');

/** Statuses that were saved in this page, for tiles that show the same record. */
export const savedStatuses = new Subject<{ objName: string } & RecordStatusChange>();

/** Tells the server whether a record is in use. Rejects with the server's words when it refuses. */
export async function saveStatus(objName: string, key: string, isActive: boolean): Promise<void> {
  const change: RecordStatusChange = { key, status: statusOf(isActive) };
  const answer = await askForJson<{ result?: string; message?: string } | null>({
    servlet: recordStatusPath + encodeURIComponent(objName),
    method: 'POST',
    json: change,
    isRepeatable: true,
  });
  if (answer?.result !== 'success') throw new Error(answer?.message || 'The server has not saved the status.');
  savedStatuses.next({ objName, ...change });
}
