import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { DashboardRow, PluginConfig } from '../../../contract/index.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { CardTableComponent } from './card-table.ts';
import { value } from './cards.ts';

/** The card of a device. The opener brings all its data, so the server is not asked. */
@Component({
  selector: 'qv-terminal-details',
  imports: [CardTableComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      margin: 0 auto;
    }
  `,
  template: `<qv-card-table [lines]="lines" [record]="devicedetails()" />`,
})
export class TerminalDetailsComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  /** Details of the device, from the opener's data or from the row that the card was opened for. */
  protected readonly devicedetails = computed((): DashboardRow => {
    const compData = compDataOf(this.pluginMetadata());
    return { ...compData, ...(compData.feedData as DashboardRow | undefined) };
  });
  protected readonly lines = [
    value('Terminal', 'TERMINAL_ID'),
    value('Device', 'DEVICE_MODEL'),
    value('System', 'OS_VERSION'),
    value('Version of the app', 'APP_VERSION'),
    value('User', 'USER_NAME'),
    value('Site', 'SITE_DESCR'),
    value('Last seen', 'LAST_SEEN'),
  ];
}
