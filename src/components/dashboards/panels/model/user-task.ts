import type { DashboardRow, UserTask } from '../../../../contract/index.ts';
import { textIn } from '../../engine/rows.ts';

/** A pending, planned task for the person in a row, about the record in it. The record's series is always "SELL-P". */
export function taskOf(row: DashboardRow): UserTask {
  const record = textIn(row, 'TRAN_ID');
  return {
    USER_ID__ASSIGNED: textIn(row, 'EMP_CODE'),
    USER_ID__REPORT_TO: textIn(row, 'REPORT_TO'),
    TASK_DESCR: textIn(row, 'ACTION'),
    CURR_STATUS: 'P',
    TASK_TYPE: 'P',
    REF_SER: 'SELL-P',
    REF_ID: record && `${record}~${textIn(row, 'LINE_NO')}`,
  };
}
