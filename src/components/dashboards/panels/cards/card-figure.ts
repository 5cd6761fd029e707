/*
 * Draws one percentage of a card, with a small chart around it and its caption below. The card and
 * the part are the only inputs: the part decides which set of the card's columns is read, and the
 * computed values for number, chart type, series and options derive from that set. The chart and
 * the percentage disappear when the metadata switch is off or the column has no text, while the
 * caption line stays. Colours come from the computed style of the element, so they depend on where
 * the card stands in the page.
 */
import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, input } from '@angular/core';
import type { CardRow } from '../../../../contract/index.ts';
import { numberIn, textIn } from '../../engine/rows.ts';
import { QVCustomChartComponent } from '../charts/custom-chart.ts';
import { shareRing } from '../charts/share-ring.ts';
import type { FigurePart } from './card-templates.ts';

/** Metadata write a switch as true, "true", "Y" or 1. */
const isOn = (value: unknown): boolean => /^(true|y|yes|1)$/i.test(String(value ?? ''));

/**
 * A figure of a card: a percentage with a small chart, and with its caption below. The parts for sales have an amount
 * above it.
 */
@Component({
  selector: 'qv-card-figure',
  imports: [QVCustomChartComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      text-align: center;
    }
    .qv-figure-heading {
      font-size: var(--text-l);
      font-weight: 700;
    }
    .qv-figure {
      display: inline-grid;
      grid-template: 4.5rem / 4.5rem;
      place-items: center;
    }
    .qv-figure > * {
      grid-area: 1 / 1;
    }
    /* The whole, of which the chart draws a part */
    .qv-figure-ring {
      box-sizing: border-box;
      width: 100%;
      height: 100%;
      border: 0.5rem solid var(--line);
      border-radius: 50%;
    }
    .qv-figure-chart {
      width: 100%;
      height: 100%;
    }
    .qv-figure-text {
      color: var(--ink-soft);
      font-size: var(--text-s);
    }
  `,
  template: `
    @if (heading()) {
      <div class="qv-figure-heading">{{ heading() }}</div>
    }
    @if (isVisible()) {
      <div class="qv-figure">
        @if (isRing()) {
          <span class="qv-figure-ring"></span>
        }
        <qv-custom-chart
          class="qv-figure-chart"
          [chartType]="type()"
          [chartTitle]="text()"
          [datasets]="series()"
          [labels]="card().labels ?? ['%']"
          [colors]="colours()"
          [options]="options()"
          [parentData]="card()"
        />
        <b>{{ valueOf(column()) }}%</b>
      </div>
    }
    <div class="qv-figure-text">{{ text() }}</div>
  `,
})
export class CardFigureComponent {
  readonly card = input.required<CardRow>();
  readonly part = input.required<FigurePart>();

  /** The fields of the card that belong to this part. */
  private readonly fields = computed(() => {
    const card = this.card();
    // Both sets get the same four keys, so nothing below has to know which part is drawn.
    // `heading` and `column` are names of columns to look up in the card, while `text` is the
    // caption itself.
    return this.part().startsWith('second')
      ? {
          heading: card.sub_info_column_val,
          column: card.sub_info_column,
          text: card.sub_info_text,
          isVisible: card.sub_info_visible,
        }
      : { heading: card.info_column_val, column: card.info_column, text: card.info_text, isVisible: card.info_visible };
  });
  /**
   * Matches "sales" and "second-sales". The other parts get an empty heading, which the template
   * leaves out.
   */
  protected readonly heading = computed(() =>
    this.part().endsWith('sales') ? this.valueOf(this.fields().heading) : '',
  );
  protected readonly column = computed(() => this.fields().column ?? '');
  protected readonly text = computed(() => this.fields().text ?? '');
  /**
   * Without a column name `valueOf` gives an empty text, so a switch that is on does not bring up
   * a lone "%" sign.
   */
  protected readonly isVisible = computed(() => isOn(this.fields().isVisible) && this.valueOf(this.column()) !== '');
  protected readonly value = computed(() => numberIn(this.card(), this.column()));
  protected readonly type = computed(() => this.card().chartType ?? 'doughnut');
  protected readonly isRing = computed(() => this.type() === 'doughnut');
  protected readonly series = computed(() => {
    // Metadata may set the length of the ring. Otherwise it shows the percentage.
    const hasOwnLength = this.card().options?.circumference !== undefined;
    // With a circumference of its own, the ring gets the value as its single slice, which fills
    // whatever length the options set. A chart that is no ring gets the plain value too.
    return this.isRing() && !hasOwnLength ? shareRing(this.value()) : [{ data: [this.value()] }];
  });
  protected readonly options = computed(() => {
    const ring = { cutout: '78%', plugins: { tooltip: { enabled: false } } };
    // The card's options come last and win. The merge is shallow: a card that sets `plugins`
    // replaces the whole object, and with it the disabled tooltip.
    return this.isRing() ? { ...ring, ...this.card().options } : this.card().options;
  });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** The colour of the card's theme. */
  protected readonly colours = computed(() => {
    // Another card may have another theme.
    this.card();
    // A computed style is no signal, so a changed theme alone does not run this again; only a new
    // card does. Without an accent the list is empty and no colour is passed on.
    const accent = getComputedStyle(this.element).getPropertyValue('--accent').trim();
    return accent ? [accent] : [];
  });

  protected valueOf = (column?: string): string => (column ? textIn(this.card(), column) : '');
}
