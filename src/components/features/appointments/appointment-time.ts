/*
 * Works out the days on which a doctor receives patients and lets the user pick a day and then
 * visiting hours. `visitDaysOf` matches the weekly hours with the coming dates, and the component
 * shows the result in strips of four dates. Day and strip are kept here, but the chosen
 * appointment belongs to the parent and comes back as an input. Choosing hours emits the visit and
 * then a second signal, while choosing another day asks the parent to drop the appointment.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output, untracked } from '@angular/core';
import { mdiChevronLeft, mdiChevronRight } from '@mdi/js';
import { formatDate } from '../../../base/index.ts';
import type { ChosenVisit, Doctor, DoctorAppointment, VisitHours } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { applDateFormat } from '../../core/page.ts';
import { to24Hours, weekDays } from './times.ts';

/** Number of days ahead for which an appointment can be made. */
const daysAhead = 42;
/** Number of dates that stand side by side. */
const datesShown = 4;

/**
 * The component compares these objects by identity, so a chosen day has to come from the current
 * list.
 */
interface VisitDay {
  date: string;
  /** "Mon 4 Jan" */
  name: string;
  /**
   * Never empty in the result of `visitDaysOf`, since days without hours are filtered out.
   */
  hours: VisitHours[];
}

/** The next days on which a doctor receives patients. Hours that are over today are left out. */
export function visitDaysOf({ VISITS }: Pick<Doctor, 'VISITS'>, now = new Date()): VisitDay[] {
  // Compared as text with the end of the visiting hours, which works because both are 24-hour
  // times, hours first.
  const time = formatDate(now, 'HH:mm');
  return Array.from({ length: daysAhead }, (_, index) => {
    // A day number past the end of the month rolls over into the next one. Noon keeps the date
    // right when the clocks change.
    const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + index, 12);
    // `DAY` counts from 1 for Sunday, while `getDay` counts from 0. Only today, index 0, is
    // checked against the clock: at 14:30, hours that end at 14:30 are already left out.
    const hours = VISITS.filter(
      ({ DAY, TO_TIME }) => Number(DAY) === day.getDay() + 1 && (index > 0 || to24Hours(TO_TIME) > time),
    );
    const name = `${weekDays[day.getDay()]!.viewValue.slice(0, 3)} ${formatDate(day, 'd MMM')}`;
    // The date is text in the application's format. It identifies the day in the template and is
    // compared with `APPOINT_DATE`, so both must be written in the same format.
    return { date: formatDate(day, applDateFormat()), name, hours };
  }).filter(({ hours }) => hours.length);
}

/** Lets the patient choose a day and visiting hours of a doctor. */
@Component({
  selector: 'appointment-time',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-visit-dates {
      display: flex;
      align-items: center;
      gap: var(--space-1);
    }
    .qv-visit-days {
      display: grid;
      flex: 1;
      grid-template-columns: repeat(auto-fit, minmax(2.5rem, 1fr));
      gap: var(--space-1);
    }
    .qv-visit-hours {
      display: grid;
      gap: var(--space-2);
      padding-top: var(--space-3);
    }
    .qv-visit-choice {
      min-height: 48px;
      padding: var(--space-1) 2px;
      border: 1px solid var(--line);
      border-radius: 8px;
      color: var(--ink);
      background: var(--paper);
    }
    .qv-visit-hours > .qv-visit-choice {
      padding: var(--space-2) var(--space-3);
      text-align: start;
    }
    .qv-visit-choice[aria-pressed='true'] {
      border-color: var(--mat-sys-primary);
      color: var(--ink);
      background: var(--mat-sys-primary-container);
    }
  `,
  template: `
    @if (days().length) {
      <div class="qv-visit-dates" role="group" aria-label="Day">
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Earlier days"
          [disabled]="firstDateIndex() === 0"
          (click)="move(-1)"
        >
          <qv-icon [path]="icons.earlier" />
        </button>
        <div class="qv-visit-days">
          @for (day of days(); track day.date) {
            @if ($index >= firstDateIndex() && $index <= lastDateIndex()) {
              <button
                type="button"
                class="qv-visit-choice"
                [attr.aria-pressed]="day === chosenDay()"
                (click)="chooseDay(day)"
              >
                {{ day.name }}
              </button>
            }
          }
        </div>
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Later days"
          [disabled]="lastDateIndex() >= days().length - 1"
          (click)="move(1)"
        >
          <qv-icon [path]="icons.later" />
        </button>
      </div>
      <div class="qv-visit-hours" role="group" aria-label="Hours">
        @for (hours of chosenDay()?.hours; track hours.VISIT_REF_NO) {
          <button
            type="button"
            class="qv-visit-choice"
            [attr.aria-pressed]="hours.VISIT_REF_NO === appointment()?.VISIT_REF_NO"
            (click)="chooseHours(hours)"
          >
            <b>{{ to24Hours(hours.FROM_TIME) }} to {{ to24Hours(hours.TO_TIME) }}</b
            >, {{ hours.PLACE }}
          </button>
        }
      </div>
    } @else {
      <p>This doctor has no visiting hours in the next weeks.</p>
    }
  `,
})
export class AppointmentTimeComponent {
  readonly selectedDocJson = input.required<Doctor>();
  /** The appointment at the chosen hours; null until the user has chosen some. */
  readonly appointment = input.required<DoctorAppointment | null>();
  /** Emits the chosen day and hours, a `ChosenVisit` as JSON. */
  readonly getDoctorVistHrJson = output<string>();
  /** Follows `getDoctorVistHrJson`. */
  readonly dateTimeSelected = output<void>();
  /** Emitted when another day is chosen, because the chosen hours belonged to the day before. */
  readonly patientInfoHide = output<void>();

  /**
   * Worked out again when the doctor changes, not as time passes, so the day objects stay the same
   * while the user chooses.
   */
  protected readonly days = computed(() => visitDaysOf(this.selectedDocJson()));
  protected readonly chosenDay = linkedSignal<VisitDay[], VisitDay | undefined>({
    source: this.days,
    // Starts on the day of an existing appointment, for example an unconfirmed one that is shown
    // again, and otherwise on the first day. It is undefined if there are no days.
    computation: (days) => {
      // Untracked, because otherwise the parent's clearing of the appointment would throw the user
      // back to the first day.
      const chosenDate = untracked(this.appointment)?.APPOINT_DATE;
      return days.find(({ date }) => date === chosenDate) ?? days[0];
    },
  });
  protected readonly firstDateIndex = linkedSignal({
    source: this.days,
    // Brings the chosen day into view without leaving gaps at the end: of 10 days with index 8
    // chosen, the strip starts at min(8, 6) = 6. Fewer than four days give a negative limit, which
    // becomes 0. The untracked read keeps the strip still when a day is pressed.
    computation: (days) => Math.max(0, Math.min(days.indexOf(untracked(this.chosenDay)!), days.length - datesShown)),
  });
  /**
   * Can lie beyond the last day when there are fewer than four, so the template compares it with
   * `>=`.
   */
  protected readonly lastDateIndex = computed(() => this.firstDateIndex() + datesShown - 1);
  protected readonly icons = { earlier: mdiChevronLeft, later: mdiChevronRight };
  protected readonly to24Hours = to24Hours;

  protected move(direction: 1 | -1): void {
    const last = Math.max(0, this.days().length - datesShown);
    // Moves by a whole strip but stops at the edges: with 10 days, a step from 4 goes to 6, not 8.
    this.firstDateIndex.update((index) => Math.min(last, Math.max(0, index + direction * datesShown)));
  }

  protected chooseDay(day: VisitDay): void {
    // Pressing the same day again must not discard the hours already chosen.
    if (day === this.chosenDay()) return;
    this.chosenDay.set(day);
    this.patientInfoHide.emit();
  }

  protected chooseHours(hours: VisitHours): void {
    const { SC_CODE, SC_NAME, SPL_CODE, SPECIALITY, EMAIL_ID } = this.selectedDocJson();
    const { FROM_TIME, TO_TIME, LOCALITY_CODE, VISIT_REF_NO } = hours;
    // `chosenDay` is set here, because the buttons for the hours are drawn from it.
    const visit: ChosenVisit = {
      ...{ SC_CODE, SC_NAME, SPL_CODE, SPECIALITY, EMAIL_ID, DATE: this.chosenDay()!.date },
      STRG_VISIT_INFO: { FROM_TIME, TO_TIME, LOCALITY_CODE, VISIT_REF_NO },
    };
    // This order matters: the parent first stores the appointment, and then scrolls to the part of
    // the form that depends on it.
    this.getDoctorVistHrJson.emit(JSON.stringify(visit));
    this.dateTimeSelected.emit();
  }
}
