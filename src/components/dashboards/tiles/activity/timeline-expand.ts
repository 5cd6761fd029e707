/*
 * Folds content away with the browser's own details element, which keeps the open state and
 * answers clicks and keys, so the class holds no state for it. Content marked qvSummary lands in
 * the summary line; the rest lands below and shows while the entry is open.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { mdiChevronDown } from '@mdi/js';
import { IconComponent } from '../../../core/icon.ts';

/** An entry that unfolds: `<qv-timeline-expand><span qvSummary>10:30</span>Details</qv-timeline-expand>` */
@Component({
  selector: 'qv-timeline-expand',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    summary {
      display: flex;
      gap: var(--space-2);
      align-items: center;
      min-height: 52px;
      list-style: none;
      cursor: pointer;
    }
    summary::-webkit-details-marker {
      display: none;
    }
    .qv-timeline-line {
      flex: 1;
      min-width: 0;
    }
    qv-icon {
      color: var(--ink-soft);
      transition: rotate var(--motion);
    }
    details[open] > summary > qv-icon {
      rotate: 180deg;
    }
    .fullLineShow > summary {
      border-bottom: 1px solid var(--line);
    }
  `,
  template: `
    <details [class.fullLineShow]="fullLineShow()">
      <summary>
        <span class="qv-timeline-line"><ng-content select="[qvSummary]" /></span>
        <qv-icon [path]="arrow" />
      </summary>
      <ng-content />
    </details>
  `,
})
export class TimelineExpandComponent {
  /** Draws a line under the summary, as wide as the entry. */
  readonly fullLineShow = input(false);
  /**
   * Held as a member because a template can't reach an import. The styles turn this same icon by
   * 180 degrees when open.
   */
  protected readonly arrow = mdiChevronDown;
}
