import { Injectable } from '@angular/core';
import {
  invitationsPath,
  type InvitationAnswer,
  type InvitationForm,
  type InvitationList,
  type InvitationStatus,
  type PageQuestion,
} from '../../../contract/index.ts';
import { askForJson, unreadable, whileSaving } from '../../core/server.ts';

/** Asks the suite for invitations, and changes them. The server carries out requests with the same reference once. */
@Injectable({ providedIn: 'root' })
export class UserInvitationService {
  async getInvitations(): Promise<InvitationList> {
    const answer = await askForJson<InvitationList | null>({ servlet: `${invitationsPath}/list` });
    if (!Array.isArray(answer?.invitations)) throw unreadable();
    return answer;
  }

  addInvitation(json: InvitationForm, reference: string): Promise<void> {
    return this.save({ servlet: `${invitationsPath}/add`, json, reference });
  }

  updateInviteStatus(code: string, status: InvitationStatus, reference: string): Promise<void> {
    const parameters = { code, status };
    return this.save({ servlet: `${invitationsPath}/status`, method: 'POST', parameters, reference });
  }

  private async save(question: PageQuestion): Promise<void> {
    const answer = await whileSaving((signal) => askForJson<InvitationAnswer | null>({ ...question, signal }));
    if (answer?.result !== 'success')
      throw new Error(answer?.message || 'The server has not accepted this. Please try again.');
  }
}
