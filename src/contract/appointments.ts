import type { PlaceTimeEntity } from './my-places.ts';
import { completeRecord } from './records.ts';

/**
 * Appointments with doctors. Settled: the suite answers below `appointmentsPath`.
 *
 * | path | answers |
 * | --- | --- |
 * | `specialities` | `Speciality[]` |
 * | `localities` | `Locality[]` |
 * | `doctors?locality=…&speciality=…` | `Doctor[]`; an empty value means all |
 * | `patient` | `Patient[]`, the signed-in user as the first |
 * | `family` (POST, a `FamilyForm` as JSON) | `AppointmentAnswer` with the new member's number |
 * | `book` (POST, a `Booking` as JSON) | `AppointmentAnswer` |
 *
 * The doctor's own form uses `doctorPaths`.
 */
export const appointmentsPath = 'rest/appointments';

export const doctorPaths = {
  submit: '/tarvex/rest/doctorformsubmit',
  localities: '/tarvex/rest/getLocalityList',
  states: '/tarvex/rest/getStateList',
  details: '/tarvex/rest/getDoctorDetails',
};

export interface Speciality {
  SPL_CODE: string;
  DESCR: string;
}
export interface Locality {
  LOCALITY_CODE: string;
  DESCR: string;
}

/** Hours at which a doctor receives patients. */
export interface VisitHours {
  VISIT_REF_NO: string;
  /** 1 is Sunday. */
  DAY: number;
  /** "9:30 AM" or "09:30" */
  FROM_TIME: string;
  TO_TIME: string;
  LOCALITY_CODE: string;
  /** Name of the place. */
  PLACE: string;
}

export interface Doctor {
  SC_CODE: string;
  SC_NAME: string;
  SPL_CODE: string;
  SPECIALITY: string;
  EMAIL_ID: string;
  /** Path of the doctor's picture. */
  IMAGE?: string;
  VISITS: VisitHours[];
}

/** A doctor's day and hours, as the user has chosen them. They become a `DoctorAppointment`. */
export interface ChosenVisit {
  SC_CODE: string;
  SC_NAME: string;
  /** In the application's date format. */
  DATE: string;
  SPL_CODE: string;
  SPECIALITY: string;
  EMAIL_ID: string;
  STRG_VISIT_INFO: Pick<VisitHours, 'FROM_TIME' | 'TO_TIME' | 'LOCALITY_CODE' | 'VISIT_REF_NO'>;
}

/** A chosen visit under the names that the suite expects, still without the patient. */
export interface DoctorAppointment {
  SC_CODE: string;
  SC_NAME: string;
  APPOINT_DATE: string;
  SPL_CODE: string;
  SPECIALITY: string;
  DOC_EMAIL_ID: string;
  FROM_TIME: string;
  TO_TIME: string;
  LOCALITY_CODE: string;
  VISIT_REF_NO: string;
}
/** An appointment with its patient, as it is sent. */
export interface Booking extends DoctorAppointment {
  PATIENT_CODE: string;
  PATIENT_NAME: string;
  EMAIL_ID: string;
  /** "0" for the patient himself, otherwise the number of a member of his family. */
  PATIENT_REF_NO: string;
}

export interface FamilyMember {
  PATIENT_REF_NO: string;
  /** "Son", or with a name "Son: Ben". */
  REL_NAME: string;
}
export interface Patient {
  PATIENT_CODE: string;
  PATIENT_NAME: string;
  EMAIL_ID: string;
  PATIENT_FAMILY: FamilyMember[];
}
/** Form for a new member of the family. */
export interface FamilyForm {
  NAME: string;
  RELATION: string;
  GENDER: string;
  BIRTH_DATE: string;
  /** Its documents belong to this id, under `familyDocuments`. */
  REF_ID: string;
}
export const familyDocuments = { objName: 'patient_family', refSeries: 'PAT-F' };

/** The answer to a change. In place of such a record, the suite may also answer a sentence for the user, or nothing. */
export interface AppointmentAnswer {
  /** A missing result means "success". */
  result?: 'success' | 'failure';
  /** Message for the user. */
  description?: string;
  PATIENT_REF_NO?: string;
}

/** A state of the country, with its towns. */
export interface State {
  state: { label: string };
  city: string[];
}
/** `doctorPaths.states` answers a list of these: one names the place that a new form begins with, others the states. */
export interface StateEntry {
  default_state?: string;
  default_city?: string;
  default_state_code?: string;
  state?: State[];
}

/** When and where a doctor receives patients, for `doctorPaths.submit`. */
export interface DoctorVisits {
  visitDays: number[];
  state: string;
  city: string;
  localityCode: string;
  /** Part of the town, "," and town. */
  visitPlace: string;
  visitPlaceAddress: string;
  fromTime: string;
  toTime: string;
  /** The same place and hours as "My Places" has them, with the position. */
  pte: PlaceTimeEntity;
}
/**
 * Details of the signed-in doctor: the answer of `doctorPaths.details`. `doctorPaths.submit` also takes one of the two
 * parts alone.
 */
export interface DoctorDetails {
  contact: DoctorContact;
  visits?: DoctorVisits;
}
/** Completes what the server has sent. */
export const readDoctorDetails = ({ contact, visits }: DoctorDetails): DoctorDetails => ({
  contact: completeRecord({ SC_NAME: '', EMAIL_ID: '', MOBILE_NO: '' }, contact),
  ...(visits && {
    visits: { ...visits, ...completeRecord({ ...blankVisits, visitDays: [0] }, visits) },
  }),
});
const blankVisits = {
  state: '',
  city: '',
  localityCode: '',
  visitPlace: '',
  visitPlaceAddress: '',
  fromTime: '',
  toTime: '',
};

/** How patients reach a doctor. */
export interface DoctorContact {
  SC_NAME: string;
  EMAIL_ID: string;
  MOBILE_NO: string;
}
