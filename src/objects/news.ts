import { Events } from '../base/index.ts';
import type { TransactionRow } from '../contract/index.ts';

/** Events about an object's records, for the lists that show them. */
export const objectNews = new Events<{
  /**
   * A record was saved in an editor, or changed by an action. `key` is empty for a new record that waits on the device.
   * `rows` are the saved rows, where the sender has them.
   */
  saved: { objName: string; key: string; rows: TransactionRow[] };
}>();
