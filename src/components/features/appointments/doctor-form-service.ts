import { Injectable } from '@angular/core';
import { whileBusy } from '../../../base/index.ts';
import {
  doctorPaths,
  type AppointmentAnswer,
  type DoctorDetails,
  type Locality,
  type StateEntry,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson } from '../../core/server.ts';
import { alertMessage } from './doctor-service.ts';

/** Carries what a doctor enters about himself to the suite. */
@Injectable({ providedIn: 'root' })
export class DoctorFormService {
  private readonly addressOf = (path: string): string => (page.getQVHostURL() + path).trim();

  getDoctorDetails(): Promise<DoctorDetails> {
    return askForJson({ servlet: this.addressOf(doctorPaths.details) });
  }
  getlocalityList(): Promise<Locality[]> {
    return askForJson({ servlet: this.addressOf(doctorPaths.localities) });
  }
  getStateList(): Promise<StateEntry[]> {
    return askForJson({ servlet: this.addressOf(doctorPaths.states) });
  }

  /** Saves a part of the details; the others stay. Answers with the server's words. */
  async saveDoctorDetails(json: Partial<DoctorDetails>): Promise<string> {
    // The same details may be saved twice.
    const question = { servlet: this.addressOf(doctorPaths.submit), json, isRepeatable: true };
    const answer = await whileBusy(() => askForJson<AppointmentAnswer | null>(question), 'Saving');
    if (answer?.result !== 'success')
      throw new Error(alertMessage(answer) || 'The server has not saved this. Please try again.');
    return alertMessage(answer);
  }
}
