import { Subject } from 'rxjs';
import { plainAlert } from '../../../base/index.ts';
import { recordStatusPath, type RecordStatus, type RecordStatusChange } from '../../../contract/index.ts';
import { askForChange } from '../../core/server.ts';

/** Whether a status means that the record is in use: Y in use, N not. */
export const isInUse = (status: unknown): boolean => String(status ?? '').toUpperCase() === 'Y';
export const statusOf = (isActive: boolean): RecordStatus => (isActive ? 'Y' : 'N');

/** Emits each status that was saved in this page, so that other tiles with the same record show it. */
export const savedStatuses = new Subject<{ objName: string } & RecordStatusChange>();

/** Saves on the server whether a record is in use. Rejects with the server's message when it refuses. */
export async function saveStatus(objName: string, key: string, isActive: boolean): Promise<void> {
  const change: RecordStatusChange = { key, status: statusOf(isActive) };
  const servlet = recordStatusPath + encodeURIComponent(objName);
  const { sentence } = await askForChange({ servlet, method: 'POST', json: change }, 'repeat');
  if (sentence) plainAlert(sentence);
  savedStatuses.next({ objName, ...change });
}
