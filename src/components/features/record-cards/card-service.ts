import { Injectable } from '@angular/core';
import {
  masterRecordKeys,
  masterRecordKinds,
  masterRecordPath,
  type DashboardRow,
  type MasterRecordKind,
  type PluginConfig,
} from '../../../contract/index.ts';
import { compDataOf } from '../../core/plugin-host.ts';
import { askForJson, throwIfRefused, unreadable } from '../../core/server.ts';
import { textIn } from '../../dashboards/engine/rows.ts';

/** Kind of the card that a component's name stands for: "customer-details". */
export const kindOf = (config: PluginConfig): MasterRecordKind | undefined =>
  masterRecordKinds.find((kind) => compDataOf(config).componentName === `${kind}-details`);

const rowOf = (config: PluginConfig): DashboardRow => (compDataOf(config).feedData as DashboardRow | undefined) ?? {};

/** Finds the record that a card is to show. */
@Injectable({ providedIn: 'root' })
export class CardDataService {
  /** Key of the record: the opener's `fieldValue`, or the key in the row that the card was opened for. */
  getFieldValue(config: PluginConfig): string {
    const kind = kindOf(config);
    return (
      textIn({ ...compDataOf(config) }, 'fieldValue') || (kind ? textIn(rowOf(config), masterRecordKeys[kind]) : '')
    );
  }

  async getDataByColumn(kind: MasterRecordKind, key: string): Promise<DashboardRow[]> {
    const question = { servlet: masterRecordPath + kind, parameters: { KEY: key } };
    const answer = await askForJson<{ data?: DashboardRow[] } | null>(question);
    throwIfRefused(answer);
    if (!Array.isArray(answer?.data)) throw unreadable();
    return answer.data;
  }

  /** Code and type of the party in the row that the opener has shown; an empty list where there is none. */
  getSundryDetails(config: PluginConfig): string[] {
    const [code = '', type = ''] = ['SUNDRY_CODE', 'SUNDRY_TYPE'].map((column) => textIn(rowOf(config), column));
    return code ? [code, type] : [];
  }
}
