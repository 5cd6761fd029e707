import { formatDate } from '../../base/index.ts';

/** Today's time alone, "Yesterday" with its time, else day and time. */
export function tellTime(at: number): string {
  const [then, day] = [new Date(at), new Date()];
  const time = formatDate(then, 'hh:mm a');
  if (then.toDateString() === day.toDateString()) return time;
  day.setDate(day.getDate() - 1);
  return then.toDateString() === day.toDateString() ? `Yesterday ${time}` : formatDate(then, 'dd/MM/yy hh:mm a');
}
