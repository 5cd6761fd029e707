import { awaitServices, NativeFailure } from './bridge.ts';

/** An entry for the device's own calendar. */
export interface DeviceEvent {
  title: string;
  location: string;
  notes: string;
  start: Date;
  end: Date;
}

type Call<Parameters extends unknown[], Answer = unknown> = (
  ...args: [...Parameters, done: (answer: Answer) => void, failed: (reason: unknown) => void]
) => void;
type EventParameters = [title: string, location: string, notes: string, start: Date, end: Date];

/** The published calendar plugin. */
interface CalendarPlugin {
  requestReadWritePermission: Call<[]>;
  createCalendar: Call<[name: string]>;
  findEvent: Call<EventParameters, unknown[] | null>;
  createEventInNamedCalendar: Call<[...EventParameters, calendar: string]>;
}

const call = <T>(run: (done: (answer: T) => void, failed: (reason: unknown) => void) => void): Promise<T> =>
  new Promise((resolve, reject) => run(resolve, (reason) => reject(new NativeFailure('Calendar', 'create', reason))));

/**
 * Opens a calendar of the device, which is made if it is missing. Asks the user for the permission. The returned
 * function adds an entry, unless the device has it already.
 */
export async function openDeviceCalendar(name: string): Promise<(event: DeviceEvent) => Promise<void>> {
  await awaitServices();
  const { calendar } = (window as { plugins?: { calendar?: CalendarPlugin } }).plugins ?? {};
  if (!calendar) throw new Error('This phone takes no entries for its calendar.');
  await call((done, failed) => calendar.requestReadWritePermission(done, failed));
  await call((done, failed) => calendar.createCalendar(name, done, failed));
  return async ({ title, location, notes, start, end }) => {
    const entry: EventParameters = [title, location, notes, start, end];
    const found = await call<unknown[] | null>((done, failed) => calendar.findEvent(...entry, done, failed));
    if (!found?.length) await call((done, failed) => calendar.createEventInNamedCalendar(...entry, name, done, failed));
  };
}
