/**
 * "9:30 pm" and "21:30" are both "21:30". The empty text for anything that no clock shows.
 */
export function to24Hours(text: string): string {
  const [, hour = '', minute = '', half = ''] =
    /^\s*(\d\d?):(\d\d)(?::\d\d)?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(text) ?? [];
  if (!hour || Number(hour) > 23 || Number(minute) > 59) return '';
  const isAfternoon = half.toLowerCase() === 'p';
  const hours =
    Number(hour) === 12 && half ? (isAfternoon ? 12 : 0) : Number(hour) + (isAfternoon && Number(hour) < 12 ? 12 : 0);
  return `${String(hours).padStart(2, '0')}:${minute}`;
}

export const weekDays = [
  { id: 1, viewValue: 'Sunday' },
  { id: 2, viewValue: 'Monday' },
  { id: 3, viewValue: 'Tuesday' },
  { id: 4, viewValue: 'Wednesday' },
  { id: 5, viewValue: 'Thursday' },
  { id: 6, viewValue: 'Friday' },
  { id: 7, viewValue: 'Saturday' },
];
