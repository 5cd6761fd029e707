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
  /** Codes of the invitations that the server had when it was last asked. */
  private knownCodes = new Set<string>();

  async getInvitations(): Promise<InvitationList> {
    const answer = await askForJson<InvitationList | null>({ servlet: `${invitationsPath}/list` });
    if (!Array.isArray(answer?.invitations)) throw unreadable();
    this.knownCodes = new Set(answer.invitations.map(({ code }) => code));
    return answer;
  }

  // Each change resolves to the server's sentence for the user, which may be empty.

  addInvitation(json: InvitationForm, reference: string): Promise<string> {
    // An earlier invitation of the same person is not the new one.
    const earlierCodes = this.knownCodes;
    const isArrived = ({ code, emailId, firstName, lastName }: Invitation) =>
      !earlierCodes.has(code) && emailId === json.emailId && firstName === json.firstName && lastName === json.lastName;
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
