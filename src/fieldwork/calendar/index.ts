/*
 * Opens the calendar screen of a menu entry, but waits for its style sheet first, so that no
 * screen is created without it.
 */
import type { AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { sheets } from '../../styles/index.ts';
import type { CalendarStart } from '../screens.ts';
import { MVeltoCalendar } from './calendar.ts';

export async function openCalendar(entry: MenuEntry, start?: CalendarStart): Promise<AppScreen> {
  await sheets.CalendarSheet.ensureInjected();
  return new MVeltoCalendar(entry, start);
}
