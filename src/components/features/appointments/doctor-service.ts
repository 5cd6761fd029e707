import { Injectable } from '@angular/core';
import {
  appointmentsPath,
  type AfterLoss,
  type AppointmentAnswer,
  type Booking,
  type Doctor,
  type FamilyForm,
  type Locality,
  type PageQuestion,
  type Patient,
  type Speciality,
} from '../../../contract/index.ts';
import { askForChange, askForJson, unreadable, whileSaving } from '../../core/server.ts';

/** Asks the server for a list. Rejects if the answer is something else. */
export async function askForList<Row>(servlet: string, parameters?: Record<string, string>): Promise<Row[]> {
  const answer = await askForJson<Row[] | null>({ servlet, parameters });
  if (!answer || typeof answer !== 'object') throw unreadable();
  // The suite may write a single record without a list.
  return [answer].flat() as Row[];
}

/** Sends a change while the page waits. Rejects with the server's reason if it refuses. */
export async function sendChange(question: PageQuestion, afterLoss: AfterLoss): Promise<AppointmentAnswer> {
  const send = (signal: AbortSignal) => askForChange<AppointmentAnswer>({ ...question, signal }, afterLoss);
  const { answer, sentence } = await whileSaving(send);
  return { description: sentence, ...answer };
}

/** Asks the suite for doctors and for the patient, and books appointments. Saves with the same reference count once. */
@Injectable({ providedIn: 'root' })
export class DoctorService {
  getSpecialityList = (): Promise<Speciality[]> => askForList(`${appointmentsPath}/specialities`);
  getlocalityList = (): Promise<Locality[]> => askForList(`${appointmentsPath}/localities`);
  /** Doctors by the codes of their locality and speciality. An empty code stands for all. */
  getDoctorList = (locality: string, speciality: string): Promise<Doctor[]> =>
    askForList(`${appointmentsPath}/doctors`, { locality, speciality });
  getPatientInfo = (): Promise<Patient[]> => askForList(`${appointmentsPath}/patient`);

  addFamilyMember = (member: FamilyForm, reference: string): Promise<AppointmentAnswer> =>
    this.save('family', member, reference);
  book = (booking: Booking, reference: string): Promise<AppointmentAnswer> => this.save('book', booking, reference);

  private save(path: string, json: object, reference: string): Promise<AppointmentAnswer> {
    return sendChange({ servlet: `${appointmentsPath}/${path}`, json, reference }, 'unknown');
  }
}

/** The server's message about a save, as text. */
export const alertMessage = ({ description }: AppointmentAnswer): string => description?.trim() ?? '';
