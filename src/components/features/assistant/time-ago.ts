import { Pipe, type PipeTransform } from '@angular/core';
import { formatDate } from '../../../base/index.ts';
import { applDateFormat } from '../../core/page.ts';

const [minute, hour, day] = [60, 3600, 86_400];

/**
 * Texts for an age, each with the number of seconds from which it is used. The longest age comes first. Weeks that have
 * begun count: eight days are "2 week(s) ago".
 */
const ageTexts: [from: number, write: (seconds: number) => string][] = [
  [7 * day, (seconds) => `${Math.ceil(Math.floor(seconds / day) / 7)} week(s) ago`],
  [2 * day, (seconds) => `${Math.floor(seconds / day)} days ago`],
  [day, () => 'Yesterday'],
  [2 * hour, (seconds) => `${Math.floor(seconds / hour)} hours ago`],
  [hour, () => '1 hour ago'],
  [2 * minute, (seconds) => `${Math.floor(seconds / minute)} minutes ago`],
  [minute, () => '1 minute ago'],
  [0, () => 'Just now'],
];

/**
 * Returns the age of a time, "5 minutes ago", or from 30 days on its date. Empty for a future or invalid time. The
 * second argument is the present time; the text is updated when it changes.
 */
@Pipe({ name: 'timeAgo' })
export class TimeAgoPipe implements PipeTransform {
  transform(value: number | string | Date, now = Date.now()): string {
    const date = new Date(value);
    const seconds = (now - date.getTime()) / 1000;
    if (seconds >= 30 * day) return formatDate(date, applDateFormat());
    return ageTexts.find(([from]) => seconds >= from)?.[1](seconds) ?? '';
  }
}
