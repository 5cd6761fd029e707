import { Injectable } from '@angular/core';
import {
  followUpServlet,
  type EmailFormat,
  type FollowUpAction,
  type FollowUpAnswer,
  type SmsFormat,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';

/** Asks the suite for follow-up actions, and has it save new ones. */
@Injectable({ providedIn: 'root' })
export class FollowUpRequestService {
  /** Sends a request with encoded parameters, and returns the text of its answer. */
  getActions(parameters: string): Promise<string> {
    return page.askSuite({ servlet: `${followUpServlet}?${parameters}`, quiet: true });
  }

  getEncodedParamString(parameters: ReadonlyMap<string, string>): string {
    return [...parameters].map((pair) => pair.map(encodeURIComponent).join('=')).join('&');
  }

  getHostURL(): string {
    return page.getQVHostURL();
  }

  async search(objName: string): Promise<FollowUpAction[]> {
    const text = await this.getActions(this.queryOf('SEARCH_FOLLOW_UP_ACTIONS', objName));
    let rows: unknown;
    try {
      rows = (JSON.parse(text) as FollowUpAnswer | null)?.ROOT?.FOLLOW_UP_ACTION;
    } catch {
      // Text that is no JSON is refused below.
    }
    if (!Array.isArray(rows)) throw new Error('The answer of the server cannot be read. Please try again.');
    return rows as FollowUpAction[];
  }

  /** Names of objects, each as the server writes it. */
  async findObjects(objName: string): Promise<string[]> {
    const text = (await this.getActions(this.queryOf('OBJNAME_LIST', objName))).trim();
    if (!/^\[[^]*\]$/.test(text)) throw new Error('The objects cannot be read. Please try again.');
    return text.slice(1, -1).split(',').filter(Boolean);
  }

  addActions(details: FollowUpAction, reference: string): Promise<void> {
    return this.save('ADD_FOLLOW_UP_ACTION', details, new Map([['OBJ_NAME', details.OBJ_NAME]]), reference);
  }
  addEmailFormat(details: EmailFormat, reference: string): Promise<void> {
    return this.save('EMAIL_FORMAT', details, new Map([['FORMAT_CODE', details.FORMAT_CODE]]), reference);
  }
  addSmsFormat(details: SmsFormat, reference: string): Promise<void> {
    return this.save('SMS_FORMAT', details, new Map([['FORMAT_CODE', details.FORMAT_CODE]]), reference);
  }

  private queryOf(action: string, objName: string): string {
    return this.getEncodedParamString(new Map(Object.entries({ ACTION: action, OBJ_NAME: objName })));
  }

  /** Rejects unless the server says that it has saved. The same reference counts once. */
  private async save(
    action: string,
    details: object,
    extraParameters: ReadonlyMap<string, string>,
    reference: string,
  ): Promise<void> {
    const commonParameters = { ACTION: action, JSON_DATA: JSON.stringify(details) };
    const parameters = this.getEncodedParamString(new Map([...Object.entries(commonParameters), ...extraParameters]));
    const answer = await page.askSuite({ servlet: `${followUpServlet}?${parameters}`, reference, quiet: true });
    if (answer.trim() === 'Success') return;
    // An answer in words is the server's reason. Markup, JSON and codes are not for the user.
    const isReason = /^[A-Z][^<>{}]{0,300}$/.test(answer.trim());
    throw new Error(isReason ? answer.trim() : 'The server has not saved this. Please try again.');
  }
}
