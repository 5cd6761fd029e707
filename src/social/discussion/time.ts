import { formatDate } from '../../base/index.ts';

/** Writes when something was posted: the time for today, "Yesterday" and the time, or date and time. */
export function timeText(at: number): string {
  const [then, day] = [new Date(at), new Date()];
  const time = formatDate(then, 'hh:mm a');
  if (then.toDateString() === day.toDateString()) return time;
  day.setDate(day.getDate() - 1);
  return then.toDateString() === day.toDateString() ? `Yesterday ${time}` : formatDate(then, 'dd/MM/yy hh:mm a');
}
