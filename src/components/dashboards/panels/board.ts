import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { DashboardLink } from '../../../contract/index.ts';
import { chartColour } from '../../../media/index.ts';
import { textScale } from '../../core/text-size.ts';
import type { CompositeDrillDownEvent, TileData } from '../engine/tile-kind.ts';
import { DashboardCompositeComponent } from './composite.ts';

/** A tile of several panels: below each other on a phone, side by side where there is room. */
@Component({
  selector: 'qv-board',
  imports: [DashboardCompositeComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-4) var(--space-5);
    }
    dashboard-composite {
      flex: 1 1 auto;
      width: 20rem;
      min-width: min(100%, 20rem);
      max-width: 100%;
    }
  `,
  template: `
    @for (config of reportData().composite; track config.id) {
      <dashboard-composite
        [reportData]="reportData()"
        [compositeConfig]="config"
        [drillDownCompositeInfo]="reportData().drillDownCompositeInfo"
        [openedPanels]="openedPanels()"
        (onDrillDown)="onDrillDown.emit($event)"
        (onPerformAction)="onPerformAction.emit($event)"
      />
    }
  `,
})
export class BoardComponent {
  readonly reportData = input.required<TileData>();
  readonly openedPanels = input.required<Map<string, unknown>>();
  readonly onDrillDown = output<CompositeDrillDownEvent>();
  readonly onPerformAction = output<DashboardLink>();

  constructor() {
    // The panels need both. Reading them later would make the browser lay out a half-drawn board for it.
    textScale();
    chartColour(0);
  }
}
