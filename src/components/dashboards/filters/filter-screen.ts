import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChildren,
} from '@angular/core';
import type { FilterDefinition } from '../../../contract/index.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import type { OpenDashboard } from '../engine/open-dashboard.ts';
import { FilterInputComponent } from './filter-input.ts';

/** All filters of a dashboard. The dashboard gets the changes when the user applies them. */
@Component({
  selector: 'filter-screen',
  imports: [FilterInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      background: var(--paper);
    }
    .qv-filters {
      flex: 1;
      min-height: 0;
      overflow: auto;
      padding: var(--space-3);
      scroll-padding-block: var(--space-5);
    }
    .qv-filters-beside {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(280px, 1fr));
      gap: 0 var(--space-5);
    }
    .qv-filter-foot {
      display: flex;
      gap: var(--space-2);
      justify-content: end;
      padding: var(--space-2) var(--space-3);
      border-top: 1px solid var(--line);
    }
  `,
  template: `
    <div class="qv-filters" [class.qv-filters-beside]="deviceType() === 'BROWSER'">
      @for (reset of [resets()]; track reset) {
        @for (filter of changedFilters(); track filter.col_name) {
          <filter-input [filterInfo]="filter" [dateFormat]="dateFormat()" (valueChange)="updateFilterParam($event)" />
        }
      }
    </div>
    <div class="qv-filter-foot">
      <button type="button" (click)="reset()">Reset</button>
      <button type="button" class="qv-main-button" [disabled]="isApplying()" (click)="apply()">Apply</button>
    </div>
  `,
})
export class FilterScreenComponent {
  readonly dashboard = input.required<OpenDashboard>();
  /** "BROWSER" lays the filters out side by side. */
  readonly deviceType = input('');
  readonly dateFormat = input(inject(DashboardService).dateFormat);
  /** The filters as they were applied. */
  readonly done = output<FilterDefinition[]>();
  private readonly inputs = viewChildren(FilterInputComponent);
  /** Number of resets. Each reset draws the inputs anew, so that texts which are no valid value go, too. */
  protected readonly resets = signal(0);
  /** True while a search for typed values ends. */
  protected readonly isApplying = signal(false);
  private readonly destroyed = inject(DestroyRef);
  protected readonly changedFilters = linkedSignal(() => this.dashboard().filters());

  protected updateFilterParam(changed: FilterDefinition): void {
    this.changedFilters.update((filters) => filters.map((one) => (one.col_name === changed.col_name ? changed : one)));
  }
  protected reset(): void {
    this.resets.update((count) => count + 1);
    this.changedFilters.set(this.dashboard().initialFilters);
  }
  protected async apply(): Promise<void> {
    this.isApplying.set(true);
    await Promise.all(this.inputs().map((input) => input.whenSearched()));
    this.isApplying.set(false);
    // The input shows its own message.
    if (this.destroyed.destroyed || this.inputs().some((input) => input.invalidText())) return;
    this.dashboard().filters.set(this.changedFilters());
    this.done.emit(this.changedFilters());
  }
}
