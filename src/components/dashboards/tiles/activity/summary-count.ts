import { Pipe, type PipeTransform } from '@angular/core';
import type { DashboardRow } from '../../../../contract/index.ts';

/**
 * Counts records by their keys, and leaves out keys without records. "3 CALLS, 2 MISSED" is the text of
 * `events | summaryCount: 'CALL,MISSED' : 'TYPE' : 'TYPE_DESCR'`.
 */
@Pipe({ name: 'summaryCount' })
export class SummaryCountPipe implements PipeTransform {
  transform(
    list: readonly DashboardRow[] | null | undefined | '',
    keys: string | null | undefined,
    keyField: string,
    labelField: string,
  ): string {
    if (!keys || !list) return '';
    return keys
      .split(',')
      .flatMap((key) => {
        const records = list.filter((record) => String(record[keyField]) === key);
        if (!records.length) return [];
        const isMany = records.length > 1 && key !== 'MISSED';
        return [`${records.length} ${String(records[0]![labelField] ?? '')}${isMany ? 'S' : ''}`];
      })
      .join(', ');
  }
}
