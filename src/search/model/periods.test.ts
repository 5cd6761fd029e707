/*
 * Checks the kinds of periods against a fixed calendar, so the results don't depend on the day of
 * the run. Both tables compare a period as one string of its text and its two days, which
 * `describePeriod` builds. The first covers the current period and its neighbours, the second
 * typed texts and the messages for invalid ones.
 */
import { expect, test } from 'vitest';
import { formatDate } from '../../base/index.ts';
import { currentPeriod, readPeriod, stepPeriod, type Calendar, type Period, type PeriodKind } from './periods.ts';

/** A Wednesday. The accounting year begins in April. */
const calendar: Calendar = {
  today: new Date(2026, 4, 20),
  datePattern: 'dd-MMM-yyyy',
  accountingYear: { from: new Date(2026, 3, 1), to: new Date(2027, 2, 31) },
};
const describePeriod = ({ text, from, to }: Period) =>
  `${text}: ${[from, to].map((day) => formatDate(day, 'dd/MM/yyyy')).join(' - ')}`;

// 18 May is 138 days after 31 December, and floor(138 / 7) + 1 gives week 20. P names the month
// after its span, so 202605 means March and April. L has no `step`, so its two columns are equal.
test.each<[PeriodKind, string, string]>([
  ['D', '20-May-2026: 20/05/2026 - 20/05/2026', '19-May-2026: 19/05/2026 - 19/05/2026'],
  ['W', '20: 18/05/2026 - 24/05/2026', '19: 11/05/2026 - 17/05/2026'],
  ['M', '202605: 01/05/2026 - 31/05/2026', '202604: 01/04/2026 - 30/04/2026'],
  ['Q', '2026-2: 01/04/2026 - 30/06/2026', '2026-1: 01/01/2026 - 31/03/2026'],
  ['Y', '2026: 01/01/2026 - 31/12/2026', '2025: 01/01/2025 - 31/12/2025'],
  ['A', '2026-2027: 01/04/2026 - 31/03/2027', '2025-2026: 01/04/2025 - 31/03/2026'],
  ['P', '202605: 01/03/2026 - 30/04/2026', '202603: 01/01/2026 - 28/02/2026'],
  ['L', '2016-2026: 01/05/2016 - 20/05/2026', '2016-2026: 01/05/2016 - 20/05/2026'],
])('the period %s and the one before', (kind, now, before) => {
  const period = currentPeriod(kind, calendar);
  expect([describePeriod(period), describePeriod(stepPeriod(period, -1, calendar))]).toEqual([now, before]);
  // One step back and one forward must lead to the same period again.
  expect(describePeriod(stepPeriod(stepPeriod(period, -1, calendar), 1, calendar))).toBe(now);
});

// `202501` for P reaches back into 2024. `2024` fails by its length, `2024ab` only by its pattern.
// L accepts any separator and writes "-".
test.each<[PeriodKind, string, string]>([
  ['D', '05-Jun-2026', '05-Jun-2026: 05/06/2026 - 05/06/2026'],
  ['D', '5/6/2026', 'Please Check The Date & Re-Enter !'],
  ['M', '202402', '202402: 01/02/2024 - 29/02/2024'],
  ['M', '190002', '190002: 01/02/1900 - 28/02/1900'],
  ['M', '202413', 'Please Check! Year Should Be Greater Than/Equal To 1900 & Month Between 1-12 !'],
  ['M', '2024', 'Please Enter Year In 4 Digit Format & Month In 2 Digit Format.'],
  ['M', '2024ab', 'Please Enter Year & Date In Digits( Character(s)/String Not Allowed )'],
  ['Q', '2025-4', '2025-4: 01/10/2025 - 31/12/2025'],
  ['Y', '1899', 'Please Check! Year Should Be Greater Than/Equal To 1900'],
  ['A', '2024-2025', '2024-2025: 01/04/2024 - 31/03/2025'],
  ['P', '202501', '202501: 01/11/2024 - 31/12/2024'],
  ['P', '202503', '202503: 01/01/2025 - 28/02/2025'],
  ['L', '2020x2024', '2020-2024: 01/05/2020 - 20/05/2024'],
])('typed for %s: "%s"', (kind, typed, expected) => {
  const read = () => {
    try {
      return describePeriod(readPeriod(kind, typed, calendar));
    } catch (error) {
      return (error as Error).message;
    }
  };
  expect(read()).toBe(expected);
});
