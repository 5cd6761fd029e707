import { Injectable } from '@angular/core';
import {
  doctorPaths,
  readDoctorDetails,
  type DoctorDetails,
  type Locality,
  type StateEntry,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson, unreadable } from '../../core/server.ts';
import { alertMessage, askForList, sendChange } from './doctor-service.ts';

/** Loads and saves the signed-in doctor's contact details and visiting hours. */
@Injectable({ providedIn: 'root' })
export class DoctorFormService {
  private readonly addressOf = (path: string): string => (page.getQVHostURL() + path).trim();

  async getDoctorDetails(): Promise<DoctorDetails> {
    const answer = await askForJson<DoctorDetails | null>({ servlet: this.addressOf(doctorPaths.details) });
    if (!answer?.contact) throw unreadable();
    return readDoctorDetails(answer);
  }
  getlocalityList(): Promise<Locality[]> {
    return askForList(this.addressOf(doctorPaths.localities));
  }
  getStateList(): Promise<StateEntry[]> {
    return askForList(this.addressOf(doctorPaths.states));
  }

  /** Saves the given part of the details; the other part stays. Returns the server's message for the user. */
  async saveDoctorDetails(json: Partial<DoctorDetails>): Promise<string> {
    // Saving the same details twice changes nothing.
    return alertMessage(await sendChange({ servlet: this.addressOf(doctorPaths.submit), json }, 'repeat'));
  }
}
