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

const isOver = ({ appointment }: UnconfirmedBooking): boolean =>
  !(parseDate(appointment.APPOINT_DATE, applDateFormat()).getTime() >= new Date().setHours(0, 0, 0, 0));

/** The bookings of this session. They are here, too, because the device may have no room for them. */
const session = perSession(() => ({ bookings: undefined as UnconfirmedBooking[] | undefined }));

/**
 * Returns unconfirmed bookings, the latest first, one for each doctor. They stay on the device when the user leaves the
 * screen, because no screen lists the appointments that the server has.
 */
export async function findUnconfirmedBookings(): Promise<UnconfirmedBooking[]> {
  const own = session();
  own.bookings ??= (await page.findWork<UnconfirmedBooking[]>(workName).catch(() => null)) ?? [];
  return own.bookings.filter((booking) => !isOver(booking));
}

async function store(bookings: UnconfirmedBooking[]): Promise<void> {
  session().bookings = bookings;
  await (bookings.length ? page.keepWork(workName, bookings) : page.dropWork(workName)).catch((error: unknown) =>
    writeLog(`The booking's reference is not kept on the device: ${messageOf(error)}`),
  );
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
  const bookings = await findUnconfirmedBookings();
  const earlier = bookings.find((one) => one.appointment.SC_CODE === appointment.SC_CODE);
  const others = bookings.filter((one) => one !== earlier);
  const reference = earlier?.reference ?? String(getRandomNumber());
  await store([{ appointment, patientRefNo, reference }, ...others]);
  try {
    const answer = await send(reference);
    await store(others);
    return answer;
  } catch (error) {
    // The server has refused this booking, but it may still have taken the one before.
    if (error instanceof SuiteFailure && error.reason === 'errors')
      await store(earlier ? [earlier, ...others] : others);
    throw error;
  }
}
