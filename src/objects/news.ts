import { Events } from '../base/index.ts';
import type { TransactionRow } from '../contract/index.ts';

/** Events about an object's records, for the lists that show them. */
export const objectNews = new Events<{
  /** An editor has saved a record. `key` is empty while it waits on the device. */
  saved: { objName: string; key: string; rows: TransactionRow[] };
}>();
