import { subDays } from 'date-fns';
import { formatDate } from '../../base/index.ts';

/** Text for the age of figures: today's time, "Yesterday", or the day. */
export function getRefreshTimeText(time: number, now = Date.now()): string {
  const isDay = (day: Date | number) => new Date(day).toDateString() === new Date(time).toDateString();
  if (isDay(now)) return `Today, ${formatDate(new Date(time), 'hh:mm a')}`;
  return isDay(subDays(now, 1)) ? 'Yesterday' : formatDate(new Date(time), 'dd/MM/yy');
}
