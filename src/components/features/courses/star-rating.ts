import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { mdiStar } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';

/** Shows a rating as stars, lets the user set his own, or shows the number of ratings for each number of stars. */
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
      <span class="qv-stars qv-small" role="img" [attr.aria-label]="description()">
        @for (value of range; track value) {
          <qv-icon [class.qv-filled]="$index < filledStars()" [path]="star" />
        }
      </span>
    } @else if (shownRate() >= 0 && isResponsive()) {
      <span class="qv-stars qv-own" role="group" aria-label="Your rating">
        @for (value of range; track value) {
          <button
            type="button"
            class="qv-star"
            [class.qv-filled]="value <= shownRate()"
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
    } @else if (shownRate() >= 0) {
      <span class="qv-stars" role="img" [attr.aria-label]="description()">
        @for (value of range; track value) {
          <qv-icon [class.qv-filled]="$index < filledStars()" [path]="star" />
        }
      </span>
    }
    @if (ratingDetail()) {
      <div>{{ description() }}, {{ totalRatings() }} {{ totalRatings() === 1 ? 'rating' : 'ratings' }}</div>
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
  /** True if the user can set the rating. */
  readonly isResponsive = input(false);
  readonly isSmallRatings = input(false);
  /** True to show the number of ratings for each number of stars. */
  readonly ratingDetail = input(false);
  /** Number of ratings with 5, 4, 3, 2 and 1 stars. */
  readonly overallRatings = input<readonly number[]>([]);
  readonly updateRate = output<number>();
  /** Emits a number of stars whose ratings the user wants to see. */
  readonly filterBy = output<number>();

  protected readonly star = mdiStar;
  protected readonly range = [5, 4, 3, 2, 1];
  protected readonly nameOf = (value: number): string => (value === 1 ? '1 star' : `${value} stars`);
  protected readonly shownRate = linkedSignal(() => this.rate());
  /** Number of filled stars: four for a mean of 4.2. */
  protected readonly filledStars = computed(() => Math.round(this.shownRate()));
  /** The rating. `shownRate` is 0 while the pointer is over the stars, and gets this value back afterwards. */
  protected readonly temp = linkedSignal(() => this.rate());
  protected readonly totalRatings = computed(() => this.overallRatings().reduce((sum, count) => sum + count, 0));
  protected readonly description = computed(() => (this.rate() > 0 ? `${this.rate()} of 5 stars` : 'Not rated yet'));

  /** Sets the rating. A second click on the lowest star removes it. */
  update(value: number): void {
    const rate = this.temp() === 1 && value === 1 ? 0 : value;
    this.shownRate.set(rate);
    this.temp.set(rate);
    this.updateRate.emit(rate);
  }
  reset(): void {
    this.temp.set(this.shownRate());
    this.shownRate.set(0);
  }
  setPrevious(): void {
    this.shownRate.set(this.temp());
  }
}
