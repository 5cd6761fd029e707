import { isSameDay, subDays } from 'date-fns';
import { formatDate } from '../../base/index.ts';

/** Text for the age of figures: today's time, "Yesterday", or the day. */
export function getRefreshTimeText(time: number, now = Date.now()): string {
  if (isSameDay(time, now)) return `Today, ${formatDate(new Date(time), 'hh:mm a')}`;
  return isSameDay(time, subDays(now, 1)) ? 'Yesterday' : formatDate(new Date(time), 'dd/MM/yy');
}
