/*
 * Gives Material's calendar header a template of its own and keeps the behaviour: labels, enabled
 * checks and click handlers are inherited from MatCalendarHeader. That base class injects the
 * calendar around it, so the component works only inside one; the date field arranges this by
 * handing the class to its datepicker. The period button is a live region, so a press of an arrow
 * gets the new period announced.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { MatCalendarHeader } from '@angular/material/datepicker';
import { mdiChevronLeft, mdiChevronRight } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';

/**
 * The header of every calendar. The name of its middle button is the text that it shows, so that voice control finds
 * it.
 */
@Component({
  selector: 'qv-calendar-header',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      align-items: center;
      padding: var(--space-2);
    }
    .qv-period {
      flex: 1;
      min-height: 44px;
      border: 0;
      border-radius: 8px;
      color: var(--ink);
      background: none;
      font-weight: 600;
    }
  `,
  template: `
    <button
      type="button"
      class="qv-icon-button"
      [attr.aria-label]="prevButtonLabel"
      [disabled]="!previousEnabled()"
      (click)="previousClicked()"
    >
      <qv-icon [path]="icons.previous" />
    </button>
    <button type="button" class="qv-period" aria-live="polite" (click)="currentPeriodClicked()">
      {{ periodButtonText }}
    </button>
    <button
      type="button"
      class="qv-icon-button"
      [attr.aria-label]="nextButtonLabel"
      [disabled]="!nextEnabled()"
      (click)="nextClicked()"
    >
      <qv-icon [path]="icons.next" />
    </button>
  `,
})
export class CalendarHeaderComponent extends MatCalendarHeader<Date> {
  /**
   * A template reaches members of its class but not the imports of the module, hence this field.
   */
  protected readonly icons = { previous: mdiChevronLeft, next: mdiChevronRight };
}
