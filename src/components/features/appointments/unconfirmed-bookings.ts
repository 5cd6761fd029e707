import { getRandomNumber, messageOf, parseDate, perSession, writeLog } from '../../../base/index.ts';
import { SuiteFailure, type DoctorAppointment } from '../../../contract/index.ts';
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

/**
 * Whether the appointment's day has passed. A date in another form than today's counts as a day to come, because the
 * server may still have that appointment.
 */
function isOver({ appointment }: UnconfirmedBooking): boolean {
  try {
    return parseDate(appointment.APPOINT_DATE, applDateFormat()).getTime() < new Date().setHours(0, 0, 0, 0);
  } catch {
    return false;
  }
}

/** The bookings of this session, if the device has no room for them; otherwise null. */
const session = perSession(() => ({ unstored: null as UnconfirmedBooking[] | null }));

/**
 * Returns unconfirmed bookings, the latest first, one for each doctor. They stay on the device when the user leaves the
 * screen, because no screen lists the appointments that the server has. They are read anew each time, because another
 * tab may have added some.
 */
export async function findUnconfirmedBookings(): Promise<UnconfirmedBooking[]> {
  const stored = session().unstored ?? (await page.findWork<UnconfirmedBooking[]>(workName).catch(() => null));
  return (stored ?? []).filter((booking) => !isOver(booking));
}

/** Stores the booking with a doctor in place of an earlier one. Without a booking, it removes the earlier one. */
async function store(doctorCode: string, booking?: UnconfirmedBooking): Promise<void> {
  const others = (await findUnconfirmedBookings()).filter(({ appointment }) => appointment.SC_CODE !== doctorCode);
  const bookings = booking ? [booking, ...others] : others;
  const own = session();
  try {
    await (bookings.length ? page.keepWork(workName, bookings) : page.dropWork(workName));
    own.unstored = null;
  } catch (error) {
    own.unstored = bookings;
    writeLog(`The booking's reference is not kept on the device: ${messageOf(error)}`);
  }
}

/**
 * Stores a booking while it is sent, under a reference for its save. The same doctor keeps the reference, also for
 * other hours. Another doctor gets a new one, because his appointment must not replace the first.
 */
export async function whileUnconfirmed<Answer>(
  appointment: DoctorAppointment,
  patientRefNo: string,
  send: (reference: string) => Promise<Answer>,
): Promise<Answer> {
  const doctorCode = appointment.SC_CODE;
  const earlier = (await findUnconfirmedBookings()).find((one) => one.appointment.SC_CODE === doctorCode);
  const reference = earlier?.reference ?? String(getRandomNumber());
  await store(doctorCode, { appointment, patientRefNo, reference });
  try {
    const answer = await send(reference);
    await store(doctorCode);
    return answer;
  } catch (error) {
    // The server has refused this booking, but it may still have taken the one before.
    if (error instanceof SuiteFailure && error.reason === 'errors') await store(doctorCode, earlier);
    throw error;
  }
}
