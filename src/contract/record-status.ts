/**
 * Whether a record is in use. Settled: `POST rest/recordStatus/OBJECT` takes a `RecordStatusChange` as JSON. It answers
 * `{"result": "error", "message": "…"}` when the record stays as it is. The same change may come twice.
 */
export const recordStatusPath = 'rest/recordStatus/';

/** "Y": in use. */
export type RecordStatus = 'Y' | 'N';
export interface RecordStatusChange {
  key: string;
  status: RecordStatus;
}
