import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import type { DashboardRow, MasterRecordKind, PluginConfig } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { CardDataService, kindOf } from './card-service.ts';
import { CardTableComponent } from './card-table.ts';
import { cards } from './cards.ts';

/** Shows a master record. The component's name tells the kind of record: "customer-details". */
@Component({
  selector: 'qv-record-card',
  imports: [CardTableComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      margin: 0 auto;
    }
  `,
  template: `
    @if (records()?.[0]; as record) {
      <qv-card-table [lines]="lines()" [record]="record" />
    } @else {
      <qv-message
        [loading]="loading.isRunning()"
        [failure]="loading.failure()"
        [empty]="records() === null ? 'No record was chosen' : 'No data found'"
        (retry)="load()"
      />
    }
  `,
})
export class RecordCardComponent implements PluginComponent, OnInit {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  /** Code of a party, in place of the key in the metadata. */
  readonly sunCode = input<string | null>(null);
  /** Kind of the record, when another card shows this one. */
  readonly kind = input<MasterRecordKind>();

  /** Records of the answer: undefined until it has come, null if no key was given. */
  protected readonly records = signal<DashboardRow[] | null | undefined>(undefined);
  protected readonly loading = new Attempt();
  private readonly ownKind = computed(() => this.kind() ?? kindOf(this.pluginMetadata()));
  protected readonly lines = computed(() => cards[this.ownKind()!]);
  private readonly service = inject(CardDataService);

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    const kind = this.ownKind();
    const fieldValue = this.sunCode() || this.service.getFieldValue(this.pluginMetadata());
    if (!kind || !fieldValue) return this.records.set(null);
    await this.loading.run(async () => this.records.set(await this.service.getDataByColumn(kind, fieldValue)));
  }
}
