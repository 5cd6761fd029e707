import { Injectable } from '@angular/core';
import {
  appointmentsPath,
  type AppointmentAnswer,
  type Booking,
  type Doctor,
  type FamilyForm,
  type Locality,
  type Patient,
  type Speciality,
} from '../../../contract/index.ts';
import { askForJson, unreadable, whileSaving } from '../../core/server.ts';

/** Asks the server for a list. Rejects if the answer is something else. */
export async function askForList<Row>(servlet: string, parameters?: Record<string, string>): Promise<Row[]> {
  const answer = await askForJson<Row[] | null>({ servlet, parameters });
  if (!Array.isArray(answer)) throw unreadable();
  return answer;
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

  private async save(path: string, json: object, reference: string): Promise<AppointmentAnswer> {
    const servlet = `${appointmentsPath}/${path}`;
    const answer = await whileSaving((signal) =>
      askForJson<AppointmentAnswer | null>({ servlet, json, reference, signal }),
    );
    if (answer?.result !== 'success')
      throw new Error(alertMessage(answer) || 'The server has not accepted this. Please try again.');
    return answer;
  }
}

/** The server's message about a save, as text. */
export const alertMessage = (answer: AppointmentAnswer | null): string => answer?.description?.trim() ?? '';
