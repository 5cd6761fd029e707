/*
 * Chooses the card of a party from the code and type that the service reads from the metadata. A
 * known type passes its kind and the code on to RecordCardComponent, which does the loading.
 * Without a known type, a message appears if the code is missing too, and nothing if there is one.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import type { MasterRecordKind, PluginConfig } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { CardDataService } from './card-service.ts';
import { RecordCardComponent } from './record-card.ts';

const kinds: Record<string, MasterRecordKind> = { C: 'customer', E: 'employee', S: 'supplier', R: 'strg-customer' };

/** The card of a party, by its type. Other types have none. */
@Component({
  selector: 'qv-sundry-details',
  imports: [MessageComponent, RecordCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (kind(); as kind) {
      <qv-record-card [kind]="kind" [sunCode]="sunCode()" [pluginMetadata]="pluginMetadata()" />
    } @else if (!sunCode()) {
      <qv-message empty="No record was chosen" />
    }
  `,
})
export class SundryDetailsComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  private readonly service = inject(CardDataService);
  private readonly compValueArray = computed(() => this.service.getSundryDetails(this.pluginMetadata()));
  protected readonly sunCode = computed(() => this.compValueArray()[0] ?? null);
  /**
   * Blanks and case do not matter: " s " becomes "S" and gives 'supplier'. A missing type gives no
   * kind.
   */
  protected readonly kind = computed(() => kinds[(this.compValueArray()[1] ?? '').trim().toUpperCase()]);
}
