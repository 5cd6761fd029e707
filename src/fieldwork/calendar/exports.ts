import { formatDate, messageOf, writeLog } from '../../base/index.ts';
import { DeviceFileUtil, hasNativeShell, openDeviceCalendar } from '../../bridges/index.ts';
import type { Appointment } from '../../contract/index.ts';
import { askFile, askSuite } from '../../net/index.ts';

/** The server's paths contain this folder, followed by the file's name. */
const folder = 'HeaderDataFiles/';
export const fileNameOf = (path: string): string => path.slice(path.lastIndexOf(folder) + folder.length);

/** Asks the server to write the files of a calendar again. */
export async function syncHeaderDataFiles(files: readonly string[]): Promise<void> {
  for (const path of files)
    await askSuite({
      servlet: 'SynchronizeCalendarDataServlet',
      method: 'POST',
      parameters: { filePath: fileNameOf(path) },
      isRepeatable: true,
    });
}

/** Saves the server's spreadsheets of a calendar for the user. */
export async function downloadExcelFiles(files: readonly string[], objName: string, name: string): Promise<void> {
  for (const [index, path] of files.entries()) {
    const fileName = fileNameOf(path);
    const parameters = { fileName, objName, downloadName: name };
    const file = await askFile({ servlet: 'CalendarDownloadServlet', parameters });
    const ending = fileName.slice(fileName.lastIndexOf('.'));
    await DeviceFileUtil.saveForUser(file, `${name}${index ? `_${index + 1}` : ''}${ending}`, 'MS_EXCEL');
  }
}

/** The calendar of the device that gets the entries. */
const deviceCalendar = 'Velto';
const entryDescription = 'Planned in Velto';

/**
 * Writes entries as a calendar file. Calendar programs find an entry by its id, so a later export replaces an earlier
 * one.
 */
function writeCalendarFile(entries: readonly Appointment[]): string {
  const escape = (text: string) => text.replace(/[\\;,]/g, '\\$&').replaceAll('\n', '\\n');
  const utc = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');
  const time = (name: string, date: Date, allDay: boolean) =>
    allDay ? `${name};VALUE=DATE:${formatDate(date, 'yyyyMMdd')}` : `${name}:${utc(date)}`;
  const events = entries.flatMap(({ id, title, location, start, end, allDay }) => [
    'BEGIN:VEVENT',
    `UID:${escape(id)}`,
    `DTSTAMP:${utc(new Date())}`,
    time('DTSTART', start, allDay),
    time('DTEND', end, allDay),
    `SUMMARY:${escape(title)}`,
    `LOCATION:${escape(location)}`,
    `DESCRIPTION:${entryDescription}`,
    'END:VEVENT',
  ]);
  return ['BEGIN:VCALENDAR', 'VERSION:2.0', `PRODID:${deviceCalendar}`, ...events, 'END:VCALENDAR', ''].join('\r\n');
}

/** Writes entries into the device's own calendar. Returns the titles of those that it refuses. */
export async function createCurrentEvent(entries: readonly Appointment[], name: string): Promise<string[]> {
  if (!hasNativeShell()) {
    const file = new Blob([writeCalendarFile(entries)], { type: 'text/calendar' });
    await DeviceFileUtil.saveForUser(file, `${name}.ics`, '');
    return [];
  }
  const refused: string[] = [];
  const add = await openDeviceCalendar(deviceCalendar);
  for (const { title, location, start, end } of entries)
    try {
      await add({ title, location, notes: entryDescription, start, end });
    } catch (error) {
      writeLog(`Exception in createCurrentEvent method:: ${messageOf(error)}`);
      refused.push(title);
    }
  return refused;
}
