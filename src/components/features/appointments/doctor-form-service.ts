import { Injectable } from '@angular/core';
import {
  doctorPaths,
  type AppointmentAnswer,
  type DoctorDetails,
  type Locality,
  type StateEntry,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson, unreadable, whileSaving } from '../../core/server.ts';
import { alertMessage, askForList } from './doctor-service.ts';

/** Carries what a doctor enters about himself to the suite. */
@Injectable({ providedIn: 'root' })
export class DoctorFormService {
  private readonly addressOf = (path: string): string => (page.getQVHostURL() + path).trim();

  async getDoctorDetails(): Promise<DoctorDetails> {
    const answer = await askForJson<DoctorDetails | null>({ servlet: this.addressOf(doctorPaths.details) });
    if (!answer?.contact) throw unreadable();
    return answer;
  }
  getlocalityList(): Promise<Locality[]> {
    return askForList(this.addressOf(doctorPaths.localities));
  }
  getStateList(): Promise<StateEntry[]> {
    return askForList(this.addressOf(doctorPaths.states));
  }

  /** Saves a part of the details; the others stay. Answers with the server's words. */
  async saveDoctorDetails(json: Partial<DoctorDetails>): Promise<string> {
    // The same details may be saved twice.
    const question = { servlet: this.addressOf(doctorPaths.submit), json, isRepeatable: true };
    const answer = await whileSaving((signal) => askForJson<AppointmentAnswer | null>({ ...question, signal }));
    if (answer?.result !== 'success')
      throw new Error(alertMessage(answer) || 'The server has not saved this. Please try again.');
    return alertMessage(answer);
  }
}
