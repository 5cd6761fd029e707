import type { RecordStatus } from '../../src/contract/index.ts';
import { findMaster, type Records } from './records.ts';

/** Records that are no longer in use, as "customer C1001", by company. */
const unused = new WeakMap<Records, Set<string>>();

export const statusOf = (company: Records, objName: string, key: string): RecordStatus =>
  unused.get(company)?.has(`${objName} ${key}`) ? 'N' : 'Y';

/** Changes the status of a record. Returns the reason why it is refused, or the empty text. */
export function changeStatus(company: Records, objName: string, key: string, status: RecordStatus): string {
  const record = findMaster(company, objName, key);
  if (!record) return 'This record is not known.';
  if (record.on_hold === 'true') return `${record.cust_name} is on hold: only the accounts department can change that.`;
  const keys = unused.get(company) ?? new Set<string>();
  unused.set(company, keys);
  if (status === 'N') keys.add(`${objName} ${key}`);
  else keys.delete(`${objName} ${key}`);
  return '';
}
