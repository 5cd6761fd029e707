/** Converts a time to the 24-hour clock: "9:30 pm" and "21:30" become "21:30". Returns '' for an invalid time. */
export function to24Hours(text: string): string {
  const [, hour = '', minute = '', period = ''] =
    /^\s*(\d\d?):(\d\d)(?::\d\d)?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(text) ?? [];
  if (!hour || Number(hour) > 23 || Number(minute) > 59) return '';
  const isAfternoon = period.toLowerCase() === 'p';
  // Both halves of the day begin with 12 o'clock.
  const hourOfHalf = period && Number(hour) === 12 ? 0 : Number(hour);
  const hours = isAfternoon && hourOfHalf < 12 ? hourOfHalf + 12 : hourOfHalf;
  return `${String(hours).padStart(2, '0')}:${minute}`;
}

/** `id` is the number of the day in visiting hours. */
export const weekDays = [
  { id: 1, viewValue: 'Sunday' },
  { id: 2, viewValue: 'Monday' },
  { id: 3, viewValue: 'Tuesday' },
  { id: 4, viewValue: 'Wednesday' },
  { id: 5, viewValue: 'Thursday' },
  { id: 6, viewValue: 'Friday' },
  { id: 7, viewValue: 'Saturday' },
];
