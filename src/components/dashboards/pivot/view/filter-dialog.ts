import { ScrollingModule } from '@angular/cdk/scrolling';
import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { OpenOverlay } from '../../../core/open-overlay.ts';
import { textScale } from '../../../core/text-size.ts';
import type { ReportField } from '../model/report.ts';

/** The order and filter of a field, with a list of its members to tick. */
@Component({
  selector: 'qv-pivot-filter',
  imports: [ScrollingModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--space-2);
      height: 100%;
      padding: var(--space-3);
    }
    .qv-filter-members {
      flex: 1 1 auto;
      height: 50vh;
      min-height: 90px;
    }
    label {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      min-height: 44px;
    }
    .qv-filter-members label {
      height: var(--row);
      overflow: hidden;
    }
    input[type='checkbox'] {
      flex: none;
      width: 20px;
      height: 20px;
    }
    input[type='search'],
    select {
      flex: 1;
      min-width: 0;
      min-height: 44px;
      padding: 0 var(--space-2);
      border: 1px solid var(--line);
      border-radius: 8px;
      background: var(--paper);
      font-size: var(--text-field);
    }
  `,
  template: `
    <label>
      Order
      <select (change)="sort.set($any($event.target).value)">
        <option value="asc" [selected]="sort() !== 'desc'">First to last</option>
        <option value="desc" [selected]="sort() === 'desc'">Last to first</option>
      </select>
    </label>
    <input type="search" placeholder="Search" aria-label="Search" (input)="typed.set($any($event.target).value)" />
    @if (matching().length) {
      <label>
        <input type="checkbox" [checked]="areAllChosen()" (change)="chooseAll($any($event.target).checked)" />
        <b>{{ typed() ? 'All that were found' : 'All' }}</b>
      </label>
    } @else {
      <p class="qv-message">Nothing found</p>
    }
    <cdk-virtual-scroll-viewport class="qv-filter-members" [itemSize]="rowHeight" [style.--row.px]="rowHeight">
      <label *cdkVirtualFor="let member of matching()">
        <input
          type="checkbox"
          [checked]="chosen().has(member)"
          (change)="choose([member], $any($event.target).checked)"
        />
        {{ member || '(blank)' }}
      </label>
    </cdk-virtual-scroll-viewport>
    <button type="button" class="qv-main-button" [disabled]="!chosen().size" (click)="finish()">Done</button>
  `,
})
export class PivotFilterComponent {
  readonly field = input.required<ReportField>();
  readonly members = input.required<string[]>();
  private readonly overlay = inject<OpenOverlay<ReportField>>(OpenOverlay);
  protected readonly rowHeight = Math.round(44 * textScale());

  protected readonly typed = signal('');
  protected readonly sort = linkedSignal(() => this.field().sort ?? 'asc');
  private readonly first = computed<ReadonlySet<string>>(() => {
    const kept = new Set(this.field().filter?.members ?? []);
    return new Set(kept.size ? this.members().filter((member) => kept.has(member)) : this.members());
  });
  protected readonly chosen = linkedSignal(() => this.first());
  protected readonly matching = computed(() => {
    const typed = this.typed().trim().toLowerCase();
    return this.members().filter((member) => member.toLowerCase().includes(typed));
  });
  protected readonly areAllChosen = computed(() => this.matching().every((member) => this.chosen().has(member)));

  protected choose(members: string[], isChosen: boolean): void {
    const chosen = new Set(this.chosen());
    for (const member of members)
      if (isChosen) chosen.add(member);
      else chosen.delete(member);
    this.chosen.set(chosen);
  }
  protected chooseAll(areChosen: boolean): void {
    this.choose(this.matching(), areChosen);
  }

  /**
   * Closes with the new order and filter. When all members are ticked there is no filter, so that members of later data
   * count as well. A filter that the user has left alone keeps members that the data lack now.
   */
  protected finish(): void {
    const [chosen, first] = [this.chosen(), this.first()];
    const isSame = chosen.size === first.size && [...chosen].every((member) => first.has(member));
    const own = chosen.size === this.members().length ? [] : [...chosen];
    const members = isSame ? this.field().filter?.members : own;
    const sort = this.sort() === 'asc' ? undefined : this.sort();
    this.overlay.close({ ...this.field(), sort, filter: { members } });
  }
}
