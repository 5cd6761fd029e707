/*
 * Lets the user edit the order and the ticked members of one field, and hands back a changed copy
 * of it. The ticks live in one set, which is replaced at each change. The search decides only
 * which members are listed and what the "All" box acts on; ticks on members out of sight stay.
 * Nothing reaches the opener until finish() closes the overlay with the new field.
 */
import { ScrollingModule } from '@angular/cdk/scrolling';
import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { matchingItems } from '../../../../contract/index.ts';
import { OpenOverlay } from '../../../core/open-overlay.ts';
import { textScale } from '../../../core/text-size.ts';
import type { ReportField } from '../model/report.ts';

/** Dialog for the order and filter of a field, with a list of its members to tick. */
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
    <input type="search" placeholder="Search" aria-label="Search" (input)="searchText.set($any($event.target).value)" />
    @if (foundMembers().length) {
      <label>
        <input type="checkbox" [checked]="areAllChosen()" (change)="chooseAll($any($event.target).checked)" />
        <b>{{ searchText() ? 'All that were found' : 'All' }}</b>
      </label>
    } @else {
      <p class="qv-message">Nothing found</p>
    }
    <cdk-virtual-scroll-viewport class="qv-filter-members" [itemSize]="rowHeight" [style.--row.px]="rowHeight">
      <label *cdkVirtualFor="let member of foundMembers()">
        <input
          type="checkbox"
          [checked]="chosenMembers().has(member)"
          (change)="choose([member], $any($event.target).checked)"
        />
        {{ member || '(blank)' }}
      </label>
    </cdk-virtual-scroll-viewport>
    <button type="button" class="qv-main-button" [disabled]="!chosenMembers().size" (click)="finish()">Done</button>
  `,
})
export class PivotFilterComponent {
  readonly field = input.required<ReportField>();
  readonly members = input.required<string[]>();
  private readonly overlay = inject<OpenOverlay<ReportField>>(OpenOverlay);
  /**
   * The virtual list works out positions from one fixed height, so the same number also sets the
   * CSS height of the rows. A text scale of 1.5 gives 66 pixels.
   */
  protected readonly rowHeight = Math.round(44 * textScale());

  protected readonly searchText = signal('');
  protected readonly sort = linkedSignal(() => this.field().sort ?? 'asc');
  /**
   * A field without filter members counts as unfiltered, so all members are ticked. Filter members
   * that the data lacks are left out: a filter of A and X on data with A and B ticks only A.
   */
  private readonly initialMembers = computed<ReadonlySet<string>>(() => {
    const filterMembers = new Set(this.field().filter?.members ?? []);
    return new Set(filterMembers.size ? this.members().filter((member) => filterMembers.has(member)) : this.members());
  });
  /**
   * Starts as the very set that initialMembers holds, and starts over when the field or the
   * members change.
   */
  protected readonly chosenMembers = linkedSignal(() => this.initialMembers());
  protected readonly foundMembers = computed(() =>
    matchingItems(this.members(), this.searchText(), (member) => member),
  );
  /**
   * True for an empty list too, but the template shows this box only when something was found.
   */
  protected readonly areAllChosen = computed(() =>
    this.foundMembers().every((member) => this.chosenMembers().has(member)),
  );

  /**
   * Works on a copy, because a signal does not report a set changed in place, and because the
   * first set is shared with initialMembers, which finish() compares with.
   */
  protected choose(members: string[], isChosen: boolean): void {
    const chosen = new Set(this.chosenMembers());
    for (const member of members)
      if (isChosen) chosen.add(member);
      else chosen.delete(member);
    this.chosenMembers.set(chosen);
  }
  protected chooseAll(areChosen: boolean): void {
    this.choose(this.foundMembers(), areChosen);
  }

  /**
   * Closes with the new order and filter. When all members are ticked, the filter is dropped, so that members of later
   * data show as well. A filter that the user has not changed keeps members that are missing in the data now.
   */
  protected finish(): void {
    const [chosen, initial] = [this.chosenMembers(), this.initialMembers()];
    const isSame = chosen.size === initial.size && [...chosen].every((member) => initial.has(member));
    // Ticks come only from the member list, so equal counts mean that all are ticked. Of A, B and
    // C, ticking A and B gives those two; ticking all three gives an empty list, which
    // initialMembers reads as no filter.
    const filterMembers = chosen.size === this.members().length ? [] : [...chosen];
    // In the example of A and X, an untouched dialog returns both, although only A was ticked.
    const members = isSame ? this.field().filter?.members : filterMembers;
    // Ascending is the default when the field is read, so it is stored as no order at all.
    const sort = this.sort() === 'asc' ? undefined : this.sort();
    this.overlay.close({ ...this.field(), sort, filter: { members } });
  }
}
