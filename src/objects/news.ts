import { Events } from '../base/index.ts';
import type { TransactionRow } from '../contract/index.ts';

/** What lists of an object's records follow. */
export const objectNews = new Events<{
  /** An editor has saved a record. `key` is empty while it waits on the device. */
  saved: { objName: string; key: string; rows: TransactionRow[] };
}>();
