import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { mdiStar } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';

/** Stars: those of a rating, the user's own to be set, or how many ratings have how many stars. */
@Component({
  selector: 'star-rating',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-stars {
      display: inline-flex;
      color: var(--line);
    }
    .qv-stars.qv-small {
      zoom: 0.7;
    }
    .qv-star {
      padding: 10px;
      border: 0;
      color: inherit;
      background: none;
      cursor: pointer;
    }
    /* The highest stands first in the page, so that those below a star follow it. */
    .qv-own {
      flex-direction: row-reverse;
      justify-content: flex-end;
      margin-left: -10px;
    }
    .qv-filled {
      color: #d1a400;
    }
    @media (hover: hover) {
      .qv-star:hover,
      .qv-star:hover ~ .qv-star {
        color: #d1a400;
      }
    }
    .qv-chart-row {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      width: 100%;
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--ink);
      background: none;
      cursor: pointer;
    }
    .qv-chart-line {
      flex: 1;
      height: 8px;
      overflow: hidden;
      border-radius: 4px;
      background: var(--line);
    }
    .qv-chart-line > span {
      display: block;
      height: 100%;
      background: #d1a400;
    }
    .qv-chart-stars {
      min-width: 7ch;
      text-align: start;
    }
    .qv-chart-count {
      min-width: 3ch;
      text-align: end;
    }
  `,
  template: `
    @if (isSmallRatings()) {
      <span class="qv-stars qv-small" role="img" [attr.aria-label]="words()">
        @for (value of range; track value) {
          <qv-icon [class.qv-filled]="$index < whole()" [path]="star" />
        }
      </span>
    } @else if (shown() >= 0 && isResponsive()) {
      <span class="qv-stars qv-own" role="group" aria-label="Your rating">
        @for (value of range; track value) {
          <button
            type="button"
            class="qv-star"
            [class.qv-filled]="value <= shown()"
            [attr.aria-label]="nameOf(value)"
            [attr.aria-pressed]="value === temp()"
            (click)="update(value)"
            (mouseenter)="reset()"
            (mouseleave)="setPrevious()"
          >
            <qv-icon [path]="star" />
          </button>
        }
      </span>
    } @else if (shown() >= 0) {
      <span class="qv-stars" role="img" [attr.aria-label]="words()">
        @for (value of range; track value) {
          <qv-icon [class.qv-filled]="$index < whole()" [path]="star" />
        }
      </span>
    }
    @if (ratingDetail()) {
      <div>{{ words() }}, {{ totalRatings() }} {{ totalRatings() === 1 ? 'rating' : 'ratings' }}</div>
      @for (value of range; track value) {
        @let count = overallRatings()[$index] ?? 0;
        <button type="button" class="qv-chart-row" (click)="filterBy.emit(value)">
          <span class="qv-chart-stars">{{ nameOf(value) }}</span>
          <span class="qv-chart-line">
            <span [style.width.%]="totalRatings() ? (100 * count) / totalRatings() : 0"></span>
          </span>
          <span class="qv-chart-count">{{ count }}</span>
        </button>
      }
    }
  `,
})
export class StarRatingComponent {
  readonly rate = input(0);
  /** True when the user may set the rating. */
  readonly isResponsive = input(false);
  readonly isSmallRatings = input(false);
  /** Shows how many ratings have how many stars. */
  readonly ratingDetail = input(false);
  /** Counts in the order of `range`. */
  readonly overallRatings = input<readonly number[]>([]);
  readonly updateRate = output<number>();
  readonly filterBy = output<number>();

  protected readonly star = mdiStar;
  protected readonly range = [5, 4, 3, 2, 1];
  protected readonly nameOf = (value: number): string => (value === 1 ? '1 star' : `${value} stars`);
  protected readonly shown = linkedSignal(() => this.rate());
  /** A mean of 4.2 fills four stars. */
  protected readonly whole = computed(() => Math.round(this.shown()));
  /** The rating while the pointer is over the stars. */
  protected readonly temp = linkedSignal(() => this.rate());
  protected readonly totalRatings = computed(() => this.overallRatings().reduce((sum, count) => sum + count, 0));
  protected readonly words = computed(() => (this.rate() > 0 ? `${this.rate()} of 5 stars` : 'Not rated yet'));

  /** Sets the rating. A second click on the lowest star takes it back. */
  update(value: number): void {
    const rate = this.temp() === 1 && value === 1 ? 0 : value;
    this.shown.set(rate);
    this.temp.set(rate);
    this.updateRate.emit(rate);
  }
  reset(): void {
    this.temp.set(this.shown());
    this.shown.set(0);
  }
  setPrevious(): void {
    this.shown.set(this.temp());
  }
}
