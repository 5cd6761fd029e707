import { getRandomNumber, messageOf, parseDate, writeLog } from '../../../base/index.ts';
import type { DoctorAppointment } from '../../../contract/index.ts';
import { applDateFormat, page } from '../../core/page.ts';

/** A booking that was sent, but that the server has not confirmed. The appointment may exist all the same. */
export interface UnconfirmedBooking {
  appointment: DoctorAppointment;
  /** Number of the person for whom the appointment is. */
  patientRefNo: string;
  /** Reference of the save. A booking that is sent again under it replaces the first one. */
  reference: string;
}

const workName = 'doctor-bookings';

const isOver = ({ appointment }: UnconfirmedBooking): boolean =>
  !(parseDate(appointment.APPOINT_DATE, applDateFormat()).getTime() >= new Date().setHours(0, 0, 0, 0));

/**
 * Returns unconfirmed bookings, the latest first, one for each doctor. They stay on the device when the user leaves the
 * screen, because no screen lists the appointments that the server has.
 */
export async function findUnconfirmedBookings(): Promise<UnconfirmedBooking[]> {
  const bookings = await page.findWork<UnconfirmedBooking[]>(workName).catch(() => null);
  return (bookings ?? []).filter((booking) => !isOver(booking));
}

async function store(bookings: UnconfirmedBooking[]): Promise<void> {
  await (bookings.length ? page.keepWork(workName, bookings) : page.dropWork(workName)).catch((error: unknown) =>
    writeLog(`The booking's reference is not kept on the device: ${messageOf(error)}`),
  );
}

/**
 * Stores a booking before it is sent, and returns its reference. The same doctor keeps the reference, also for other
 * hours. Another doctor gets a new one, because his appointment must not replace the first.
 */
export async function storeBooking(appointment: DoctorAppointment, patientRefNo: string): Promise<string> {
  const bookings = await findUnconfirmedBookings();
  const earlier = bookings.find((one) => one.appointment.SC_CODE === appointment.SC_CODE);
  const reference = earlier?.reference ?? String(getRandomNumber());
  await store([{ appointment, patientRefNo, reference }, ...bookings.filter((one) => one !== earlier)]);
  return reference;
}

/** Removes a booking after the server has confirmed it. */
export async function removeBooking(reference: string): Promise<void> {
  const bookings = await findUnconfirmedBookings();
  await store(bookings.filter((one) => one.reference !== reference));
}
