import { Injectable } from '@angular/core';
import { DateAdapter, MAT_DATE_FORMATS, NativeDateAdapter } from '@angular/material/core';

/** Reads and shows dates day first, with "/" between the parts. */
@Injectable()
export class AppDateAdapter extends NativeDateAdapter {
  /**
   * Reads a year of two digits as one of this century. A day that does not exist, 31/02 for instance, is invalid. The
   * platform's reader gets only texts with the name of a month. It reads 05-03-2021 as a day in May, and 2021-03-05 in
   * UTC, which is the day before in the Americas.
   */
  override parse(value: unknown): Date | null {
    if (typeof value !== 'string' || !value) return super.parse(value);
    if (/\p{L}/u.test(value) && !value.includes('/')) {
      // To "5 March" the platform's reader would add the year 2001.
      return /\d\D+\d/.test(value) ? super.parse(value) : this.invalid();
    }
    const parts = value.split(/[-./]/).map((part) => (part.trim() ? Number(part) : NaN));
    const [day = NaN, month = NaN, year = NaN] = /^\s*\d{4}/.test(value) ? parts.reverse() : parts;
    const fullYear = year < 100 ? 2000 + year : year;
    const date = new Date(fullYear, month - 1, day);
    const isThatDay = date.getFullYear() === fullYear && date.getMonth() === month - 1 && date.getDate() === day;
    return isThatDay ? date : this.invalid();
  }

  /** Weeks begin on Monday, as in the planner. */
  override getFirstDayOfWeek(): number {
    return 1;
  }

  /** "input" 05/03/2021, "inputMonth" 03/2021, another name "Fri Mar 05 2021". Other formats are the platform's. */
  override format(date: Date, displayFormat: object | string): string {
    if (typeof displayFormat === 'object') return super.format(date, displayFormat);
    const [day, month] = [this._to2digit(date.getDate()), this._to2digit(date.getMonth() + 1)];
    if (displayFormat === 'input') return `${day}/${month}/${this._yearText(date)}`;
    return displayFormat === 'inputMonth' ? `${month}/${date.getFullYear()}` : date.toDateString();
  }

  _to2digit(number: number): string {
    return `00${number}`.slice(-2);
  }
  private _yearText(date: Date): string {
    return String(date.getFullYear()).padStart(2, '0');
  }
}

const monthYear = { month: 'short', year: 'numeric' } as const;
/** Date format for screen readers. The day reads as it shows: "5", and not "05". */
const wholeDate = { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' } as const;

/** Providers for every component with a date picker. */
export const dayFirstDates = [
  { provide: DateAdapter, useClass: AppDateAdapter },
  {
    provide: MAT_DATE_FORMATS,
    useValue: {
      parse: { dateInput: 'input' },
      display: {
        dateInput: 'input',
        monthYearLabel: 'inputMonth',
        dateA11yLabel: wholeDate,
        monthYearA11yLabel: monthYear,
      },
    },
  },
];
