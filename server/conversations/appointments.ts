/*
 * Answers the requests of patients who look for a doctor and book an appointment, and of users who
 * register themselves as doctors. Both sides work on one `Practice` for each company, which is
 * held in memory and filled with sample doctors on first use. Details that a user submits become
 * an entry in the same list of doctors that patients search and that `book` checks a booking
 * against. The list of conversations at the end ties each path to its answer.
 */
import {
  appointmentsPath,
  doctorPaths,
  type AppointmentAnswer,
  type Booking,
  type Doctor,
  type DoctorDetails,
  type FamilyForm,
  type FamilyMember,
  type StateEntry,
  type VisitHours,
} from '../../src/contract/index.ts';
import type { Company, User } from '../company/index.ts';
import { answerOnce } from '../once.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

const specialities = { GP: 'General medicine', PED: 'Children', EYE: 'Eyes', SKIN: 'Skin' };
/**
 * Patients filter by these codes, and each visiting hour carries one. Sample hours that name no
 * locality get L1.
 */
const localities = { L1: 'Port Ellery', L2: 'Norwick', L3: 'Highbridge', L4: 'Eastmoor' };

/**
 * `saveDetails` replaces the list of doctors as a whole, while the maps are changed in place. Read
 * the list from the practice for each request, since a kept reference would miss doctors who
 * registered later.
 */
interface Practice {
  doctors: Doctor[];
  /** Bookings by the user and the reference that they were saved with. */
  bookings: Map<string, Booking>;
  /** Family members by the patient's user code. */
  families: Map<string, FamilyMember[]>;
  /** Details that users have entered about themselves as doctors, by user code. */
  details: Map<string, DoctorDetails>;
}
/**
 * The key is the company object itself, so another company object starts again with the sample
 * data, and an entry can be freed together with its company.
 */
const practices = new WeakMap<Company, Practice>();

/** Sample doctors. Their visiting hours are written as "days|from|to|locality"; the days are digits, 1 for Sunday. */
function createDoctors(): Doctor[] {
  // A doctor without any `visits` gets an empty `VISITS`. He is found as long as no locality is
  // asked for, but there is nothing to book with him.
  const doctor = (code: string, name: string, speciality: keyof typeof specialities, ...visits: string[]): Doctor => ({
    SC_CODE: code,
    SC_NAME: `Dr ${name}`,
    SPL_CODE: speciality,
    SPECIALITY: specialities[speciality],
    EMAIL_ID: `${name.toLowerCase().replace(' ', '.')}@example.com`,
    IMAGE: `/tarvex/CustomMenuImageServlet?fldValue=${encodeURIComponent(name)}&objName=doctor`,
    VISITS: visits.flatMap((visit, index) => {
      const [days = '', FROM_TIME = '', TO_TIME = '', locality = 'L1'] = visit.split('|');
      const place = localities[locality as keyof typeof localities];
      // One entry for each digit. The number of the block comes before the day in the reference,
      // which keeps two blocks on the same day apart: D101 has D101-13 in the morning and D101-23
      // in the afternoon of day 3.
      return [...days].map((day): VisitHours => ({
        VISIT_REF_NO: `${code}-${index + 1}${day}`,
        DAY: Number(day),
        FROM_TIME,
        TO_TIME,
        LOCALITY_CODE: locality,
        PLACE: `${place} Health Centre`,
      }));
    }),
  });
  return [
    doctor('D101', 'Ines Moreau', 'GP', '23456|9:00 AM|12:30 PM|L1', '35|4:00 PM|7:30 PM|L2'),
    doctor('D102', 'Kofi Mensah', 'PED', '246|8:30 AM|1:00 PM|L2'),
    doctor('D103', 'Greta Lund', 'EYE', '37|10:00 AM|3:00 PM|L3'),
    doctor('D104', 'Arun Pillai', 'GP', '1234567|6:00 PM|9:30 PM|L4'),
    doctor('D105', 'Rosa Vidal', 'SKIN'),
  ];
}

/**
 * Creates the practice on the first call and returns the stored object itself, so what callers
 * change in it is there for later requests.
 */
function practiceOf(company: Company): Practice {
  let practice = practices.get(company);
  if (!practice)
    practices.set(
      company,
      (practice = { doctors: createDoctors(), bookings: new Map(), families: new Map(), details: new Map() }),
    );
  return practice;
}

/** Booked appointments. */
export const bookingsOf = (company: Company): Booking[] => [...practiceOf(company).bookings.values()];

/**
 * Returns the stored array, not a copy: `addMember` relies on this when it pushes to it. A user's
 * first call creates the list with one member, who takes number 1.
 */
const familyOf = (company: Company, { code }: User): FamilyMember[] => {
  const { families } = practiceOf(company);
  if (!families.has(code)) families.set(code, [{ PATIENT_REF_NO: '1', REL_NAME: 'Daughter: Lina' }]);
  return families.get(code)!;
};

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
const writeAnswer = (answer: AppointmentAnswer): Reply => json(answer);
/**
 * Only for replies made by `writeAnswer`, because the cast takes for granted that the body is a
 * JSON string.
 */
const readAnswer = (reply: Reply) => JSON.parse((reply as { body: string }).body) as AppointmentAnswer;

/**
 * Bookings are stored under the user's code and the reference sent as `randomStr`, so equal
 * references of two users do not collide. A refused booking leaves one that was saved earlier
 * under the same reference as it was.
 */
function book(call: SessionCall): Reply {
  const booking = JSON.parse(call.body) as Booking;
  const { doctors, bookings } = practiceOf(call.suite.company);
  // An unknown doctor counts as one without visiting hours, so the booking is refused below.
  const visits = doctors.find(({ SC_CODE }) => SC_CODE === booking.SC_CODE)?.VISITS ?? [];
  if (!visits.some(({ VISIT_REF_NO }) => VISIT_REF_NO === booking.VISIT_REF_NO))
    return writeAnswer({
      result: 'failure',
      description: 'The doctor has changed these visiting hours. Please choose again.',
    });
  // A booking that is sent again, perhaps with changes, replaces the first one.
  bookings.set(`${call.session.user.code} ${call.get('randomStr')}`, booking);
  const description = `Your appointment with ${booking.SC_NAME} on ${booking.APPOINT_DATE} is booked.`;
  return writeAnswer({ result: 'success', description });
}

function addMember(call: SessionCall): Reply {
  const { NAME, RELATION } = JSON.parse(call.body) as FamilyForm;
  const family = familyOf(call.suite.company, call.session.user);
  return answerOnce(call, (before) => {
    // A repeated request takes the number from its earlier answer, so it updates that member
    // instead of adding a second one. Otherwise the next number follows from the length, which
    // works because members are never removed here: the first added member gets 2.
    const PATIENT_REF_NO = (before && readAnswer(before).PATIENT_REF_NO) || String(family.length + 1);
    const member = { PATIENT_REF_NO, REL_NAME: `${RELATION}: ${NAME}` };
    const savedMember = family.find((one) => one.PATIENT_REF_NO === PATIENT_REF_NO);
    if (savedMember) Object.assign(savedMember, member);
    else family.push(member);
    return writeAnswer({ result: 'success', PATIENT_REF_NO });
  });
}

/**
 * Until a user has saved details, his contact data comes from his user record and there are no
 * visiting hours.
 */
const detailsOf = (company: Company, { code, name, email, mobile }: User): DoctorDetails =>
  practiceOf(company).details.get(code) ?? { contact: { SC_NAME: name, EMAIL_ID: email, MOBILE_NO: mobile } };

/** Saves a user's details as a doctor. Patients find him once he has entered visiting hours. */
function saveDetails({ suite: { company }, session: { user }, body }: SessionCall): Reply {
  // The merge is by whole parts: a body with only `contact` keeps the saved `visits`, but a part
  // that is sent replaces the old one completely.
  const details = { ...detailsOf(company, user), ...(JSON.parse(body) as Partial<DoctorDetails>) };
  const practice = practiceOf(company);
  practice.details.set(user.code, details);
  const { contact, visits } = details;
  // Stays undefined for a user who has never entered visits, which keeps him off the list below.
  // There is one block of hours, so user code and day are enough for the reference.
  const hours = visits?.visitDays.map((DAY): VisitHours => ({
    VISIT_REF_NO: `${user.code}-${DAY}`,
    DAY,
    FROM_TIME: visits.fromTime,
    TO_TIME: visits.toTime,
    LOCALITY_CODE: visits.localityCode,
    PLACE: visits.visitPlace.replace(',', ', '),
  }));
  const doctor: Doctor = {
    SC_CODE: user.code,
    SC_NAME: contact.SC_NAME,
    EMAIL_ID: contact.EMAIL_ID,
    SPL_CODE: 'GP',
    SPECIALITY: specialities.GP,
    VISITS: hours ?? [],
  };
  // The old entry is taken out before the new one is added, so saving again does not list the
  // doctor twice. He moves to the end of the list.
  practice.doctors = [...practice.doctors.filter(({ SC_CODE }) => SC_CODE !== user.code), ...(hours ? [doctor] : [])];
  return writeAnswer({ result: 'success', description: 'Your details are saved.' });
}

/**
 * The defaults and the list of states are separate entries of one array, told apart by their
 * fields.
 */
const states: StateEntry[] = [
  { default_state: 'Coast', default_city: 'Port Ellery', default_state_code: 'CO' },
  {
    state: [
      { state: { label: 'Coast' }, city: ['Port Ellery', 'Salt Quay'] },
      { state: { label: 'Uplands' }, city: ['Norwick', 'Highbridge', 'Eastmoor'] },
    ],
  },
];
const localityRows = Object.entries(localities).map(([LOCALITY_CODE, DESCR]) => ({ LOCALITY_CODE, DESCR }));

const patientConversation = (path: string, answer: Conversation['answer']): Conversation => ({
  path: `${appointmentsPath}/${path}`,
  answer,
});
/**
 * Conversation paths are registered without the leading part that is cut off here.
 */
const doctorConversation = (path: string, answer: Conversation['answer']): Conversation => ({
  path: path.replace('/tarvex/', ''),
  answer,
});

export const conversations: Conversation[] = [
  patientConversation('specialities', () =>
    json(Object.entries(specialities).map(([SPL_CODE, DESCR]) => ({ SPL_CODE, DESCR }))),
  ),
  patientConversation('localities', () => json(localityRows)),
  patientConversation('doctors', ({ suite: { company }, get }) => {
    const [locality, speciality] = [get('locality'), get('speciality')];
    // An empty filter lets every doctor pass, and two filters must both match. One matching
    // visiting hour is enough for a locality, and the doctor is then sent with all his hours:
    // among the samples, L2 finds D101 together with his hours in L1.
    const found = practiceOf(company).doctors.filter(
      ({ SPL_CODE, VISITS }) =>
        (!speciality || SPL_CODE === speciality) &&
        (!locality || VISITS.some(({ LOCALITY_CODE }) => LOCALITY_CODE === locality)),
    );
    return json(found);
  }),
  patientConversation('patient', ({ suite: { company }, session: { user } }) =>
    json([
      {
        PATIENT_CODE: `P-${user.code}`,
        PATIENT_NAME: user.name,
        EMAIL_ID: user.email,
        PATIENT_FAMILY: familyOf(company, user),
      },
    ]),
  ),
  patientConversation('family', addMember),
  patientConversation('book', book),
  doctorConversation(doctorPaths.localities, () => json(localityRows)),
  doctorConversation(doctorPaths.states, () => json(states)),
  doctorConversation(doctorPaths.details, ({ suite: { company }, session: { user } }) =>
    json(detailsOf(company, user)),
  ),
  doctorConversation(doctorPaths.submit, saveDetails),
];
