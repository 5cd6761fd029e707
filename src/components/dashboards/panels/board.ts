import { ChangeDetectionStrategy, Component, effect, input, output, signal } from '@angular/core';
import type { DashboardLink } from '../../../contract/index.ts';
import { chartColour } from '../../../media/index.ts';
import { textScale } from '../../core/text-size.ts';
import type { BoardDrillDownEvent, TileData } from '../engine/tile-kind.ts';
import { DashboardCompositeComponent } from './composite.ts';

/**
 * Number of panels that are drawn in one task. A board may have a dozen, and the page would not react while it draws
 * them all.
 */
const panelsPerTask = 3;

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
    dashboard-composite,
    .qv-panel-place {
      flex: 1 1 auto;
      width: 20rem;
      min-width: min(100%, 20rem);
      max-width: 100%;
    }
  `,
  template: `
    @for (config of reportData().composite; track config.id) {
      @if ($index < drawnPanels()) {
        <dashboard-composite
          [reportData]="reportData()"
          [compositeConfig]="config"
          [drillDownCompositeInfo]="reportData().drillDownCompositeInfo"
          [openedPanels]="openedPanels()"
          (onDrillDown)="onDrillDown.emit($event)"
          (onPerformAction)="onPerformAction.emit($event)"
        />
      } @else {
        <div
          class="qv-panel-place"
          [class]="config.compositeCss"
          [style.width]="config.compositeWidth"
          [style.min-height]="config.compositeHeight"
        ></div>
      }
    }
  `,
})
export class BoardComponent {
  readonly reportData = input.required<TileData>();
  /** Notes for which panels the link of a preselected card was opened, so that it does not open again. */
  readonly openedPanels = input.required<Map<string, unknown>>();
  /** Asks for the tile or board that a tapped row leads to. */
  readonly onDrillDown = output<BoardDrillDownEvent>();
  /** A link to follow, for a new task about a card for instance. */
  readonly onPerformAction = output<DashboardLink>();
  /** Number of panels that are drawn. The others keep their places, so that no panel changes its width meanwhile. */
  protected readonly drawnPanels = signal(panelsPerTask);

  constructor() {
    effect((onCleanup) => {
      if (this.drawnPanels() >= (this.reportData().composite?.length ?? 0)) return;
      const timer = setTimeout(() => this.drawnPanels.update((count) => count + panelsPerTask));
      onCleanup(() => clearTimeout(timer));
    });
    // The panels need the text size and the colours of charts. To read these later, the browser would have to lay out
    // the half-drawn board.
    textScale();
    chartColour(0);
  }
}
