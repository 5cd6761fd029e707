/*
 * Lays out the cards of one panel in a grid, below an optional title bar and the person's details.
 * The panel definition decides between one card with charts over all rows and one card for each
 * row, sorted by the row's order number. It also gives the template, whose minimum width sets the
 * columns of the grid. Choices and task links that come up from the cards are passed on unchanged
 * as outputs.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { mdiChevronDown, mdiMapMarker } from '@mdi/js';
import type { CardRow, DashboardLink, DashboardRow, PanelDefinition } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { textIn, valueIn } from '../../engine/rows.ts';
import { templateOf } from './card-templates.ts';
import { QVCustomCardComponent } from './card.ts';

/** Cards below a title bar that folds them away, with the person whom they are about. */
@Component({
  selector: 'qv-custom-card-panel',
  imports: [IconComponent, QVCustomCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-title-bar {
      display: flex;
      align-items: center;
      justify-content: space-between;
      width: 100%;
      min-height: 44px;
      padding: 0;
      border: 0;
      color: inherit;
      background: none;
      font-size: var(--text-m);
      font-weight: 600;
      text-align: start;
      cursor: pointer;
    }
    .qv-arrow {
      rotate: 180deg;
      transition: rotate 0.15s;
    }
    .collapse {
      rotate: 0deg;
    }
    .qv-person {
      margin-bottom: var(--space-3);
    }
    .qv-person qv-icon {
      vertical-align: middle;
    }
    .qv-headquarters {
      text-transform: uppercase;
    }
    .qv-last-report {
      color: var(--ink-soft);
      font-size: var(--text-s);
    }
    .qv-cards {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, var(--card-width)), 1fr));
      gap: var(--space-2);
    }
    .wide {
      grid-column: 1 / -1;
    }
  `,
  template: `
    @if (title()) {
      <button type="button" class="qv-title-bar" [attr.aria-expanded]="isExpanded()" (click)="onTitleClicked()">
        {{ title() }}
        <qv-icon class="qv-arrow" [class.collapse]="!isExpanded()" [path]="arrow" />
      </button>
    }
    @if (isExpanded()) {
      @if (person(); as person) {
        <div class="qv-person">
          <div>
            <b>{{ person.name }}</b>
            @if (person.designation) {
              ({{ person.designation }}),
            }
            @if (person.headquarters) {
              <qv-icon [path]="pin" /><span class="qv-headquarters">{{ person.headquarters }}</span>
            }
          </div>
          @if (person.last_dcr_date) {
            <div class="qv-last-report">Last Confirmed DCR Date: {{ person.last_dcr_date }}</div>
          }
        </div>
      }
      <div class="qv-cards" [class]="'CONTENT_' + template()" [style.--card-width]="width()">
        @if (isSingle()) {
          <qv-custom-card
            [chartConfig]="component()"
            [card]="component().row ?? {}"
            [cards]="cards()"
            [template]="template()"
            [isSelection]="isSelection()"
            (onSelect)="onSelect($event)"
          />
        } @else {
          @for (card of sortedCards(); track $index) {
            <qv-custom-card
              [class]="cssOf(card)"
              [card]="card"
              [template]="template()"
              [isSelection]="isSelection()"
              (onSelect)="onSelect($event)"
              (onPerformAction)="performAction($event)"
            />
          }
        }
      </div>
    }
  `,
})
export class QVCustomCardPanelComponent {
  readonly title = input('');
  /**
   * The repeated cards are tracked by position, so a card component is reused when another row
   * moves to its place. Its check for a preselected row is done only once, with the first row it
   * gets.
   */
  readonly cards = input.required<CardRow[]>();
  readonly component = input.required<PanelDefinition>();
  /** True when a tap chooses a card. */
  readonly isSelection = input(false);
  /** The row with the name, post and place of the person. */
  readonly parentData = input<DashboardRow>({});
  /** The chosen card. */
  readonly onDrillDown = output<DashboardRow>();
  /** The link to the form of a new task about a card. */
  readonly onPerformAction = output<DashboardLink>();

  protected readonly arrow = mdiChevronDown;
  protected readonly pin = mdiMapMarker;
  /**
   * Opens the panel again whenever another definition object arrives. Until then, the state that
   * the user chose with the title bar stays. Without a title there is no button, and the panel
   * remains open.
   */
  protected readonly isExpanded = linkedSignal({ source: this.component, computation: () => true });
  /** True for a single card with charts over all rows. */
  protected readonly isSingle = computed(() => this.component().component_type === 'CHART_CARD');
  protected readonly template = computed(() => this.component().template ?? 'default');
  /**
   * Passed to the grid as the least width of a column. "share" gives 9em, while "compact" has no
   * width and gets 16em. An unknown name falls back to the default template, and so to 16em as
   * well.
   */
  protected readonly width = computed(() => templateOf(this.template()).width ?? '16em');

  /** Cards in the order of the numbers in their order columns. Cards without one come first. */
  protected readonly sortedCards = computed(() => {
    // Order numbers are compared as numbers, so "10" comes after "9". `parseInt` gives NaN for a
    // missing or wordy value, which a comparison cannot order, hence the 0.
    const placeOf = (card: CardRow) => parseInt(String(valueIn(card, card.order_column ?? '') ?? ''), 10) || 0;
    // `toSorted` makes a copy, because the array belongs to the parent. It is stable: cards with
    // equal numbers keep the order in which they came. The places 2, none, 1 become none, 1, 2.
    return this.cards().toSorted((one, other) => placeOf(one) - placeOf(other));
  });
  protected readonly person = computed(() => {
    const columns = Object.entries(this.component().person ?? {});
    // Null hides the whole block in the template. An object with empty texts would still count as
    // a person there.
    if (!columns.length) return null;
    const entries = columns.map(([part, column]) => [part, textIn(this.parentData(), column)]);
    // The keys stay the same, but the values change from column names to the texts in
    // `parentData`. A definition of name: "EMP" becomes name: the text of column EMP.
    return Object.fromEntries(entries) as NonNullable<PanelDefinition['person']>;
  });

  /** Class of a card. With "custom" in the metadata, each row names its own. */
  protected cssOf(card: CardRow): string {
    const { card_css = '' } = this.component();
    // A row without a class of its own gets an empty one. The class "wide" makes a card span the
    // full width of the grid.
    return card_css === 'custom' ? (card.CARD_COL_CSS ?? '') : card_css;
  }
  /**
   * The card itself checks `isSelection` before it emits, so no check is needed here. A
   * preselected card arrives here without a tap.
   */
  protected onSelect(card: CardRow): void {
    this.onDrillDown.emit(card);
  }
  protected performAction(link: DashboardLink): void {
    this.onPerformAction.emit(link);
  }
  protected onTitleClicked(): void {
    // Folding removes the cards from the page instead of hiding them. Unfolding creates new ones,
    // so a preselected card reports its choice again, and listeners must cope with the repetition.
    this.isExpanded.update((isExpanded) => !isExpanded);
  }
}
