import { Injectable } from '@angular/core';
import {
  invitationsPath,
  type AfterLoss,
  type Invitation,
  type InvitationForm,
  type InvitationList,
  type InvitationStatus,
  type PageQuestion,
} from '../../../contract/index.ts';
import { askForChange, askForJson, unreadable, whileSaving } from '../../core/server.ts';

/** Asks the suite for invitations, and changes them. The server carries out requests with the same reference once. */
@Injectable({ providedIn: 'root' })
export class UserInvitationService {
  async getInvitations(): Promise<InvitationList> {
    const answer = await askForJson<InvitationList | null>({ servlet: `${invitationsPath}/list` });
    if (!Array.isArray(answer?.invitations)) throw unreadable();
    return answer;
  }

  // Each change resolves to the server's sentence for the user, which may be empty.

  addInvitation(json: InvitationForm, reference: string): Promise<string> {
    const isArrived = ({ emailId, firstName, lastName }: Invitation) =>
      emailId === json.emailId && firstName === json.firstName && lastName === json.lastName;
    const question = { servlet: `${invitationsPath}/add`, json, reference };
    return this.save(question, async () => (await this.getInvitations()).invitations.some(isArrived));
  }

  updateInviteStatus(code: string, status: InvitationStatus, reference: string): Promise<string> {
    const parameters = { code, status };
    return this.save({ servlet: `${invitationsPath}/status`, method: 'POST', parameters, reference }, 'repeat');
  }

  private async save(question: PageQuestion, afterLoss: AfterLoss): Promise<string> {
    return (await whileSaving((signal) => askForChange({ ...question, signal }, afterLoss))).sentence;
  }
}
