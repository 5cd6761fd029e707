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
import { askForJson } from '../../core/server.ts';

/** A list of the suite. Anything else that comes with status 200 is a failure. */
async function askForList<Row>(path: string, parameters?: Record<string, string>): Promise<Row[]> {
  const answer = await askForJson<Row[] | null>({ servlet: `${appointmentsPath}/${path}`, parameters });
  if (!Array.isArray(answer)) throw new Error('The answer of the server cannot be read. Please try again.');
  return answer;
}

/** Asks the suite for doctors and for the patient, and books appointments. The same reference counts once. */
@Injectable({ providedIn: 'root' })
export class DoctorService {
  getSpecialityList = (): Promise<Speciality[]> => askForList('specialities');
  getlocalityList = (): Promise<Locality[]> => askForList('localities');
  /** An empty code stands for all. */
  getDoctorList = (locality: string, speciality: string): Promise<Doctor[]> =>
    askForList('doctors', { locality, speciality });
  getPatientInfo = (): Promise<Patient[]> => askForList('patient');

  addFamilyMember = (member: FamilyForm, reference: string): Promise<AppointmentAnswer> =>
    this.save('family', member, reference);
  book = (booking: Booking, reference: string): Promise<AppointmentAnswer> => this.save('book', booking, reference);

  private async save(path: string, json: object, reference: string): Promise<AppointmentAnswer> {
    const answer = await askForJson<AppointmentAnswer | null>({
      servlet: `${appointmentsPath}/${path}`,
      json,
      reference,
    });
    if (answer?.result !== 'success')
      throw new Error(alertMessage(answer) || 'The server has not taken this. Please try again.');
    return answer;
  }
}

/** What the server says about a save, as text. */
export const alertMessage = (answer: AppointmentAnswer | null): string => answer?.description?.trim() ?? '';
