import { Injectable } from '@angular/core';
import {
  expectNoRefusal,
  expectWord,
  followUpServlet,
  sendChangeOnce,
  type AfterLoss,
  type EmailFormat,
  type FollowUpAction,
  type FollowUpAnswer,
  type SmsFormat,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { unreadable } from '../../core/server.ts';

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
    let answer: FollowUpAnswer | null = null;
    try {
      answer = JSON.parse(text) as FollowUpAnswer | null;
    } catch {
      // Text that is no JSON is refused below.
    }
    if (answer?.ROOT === undefined) throw unreadable();
    // An object without actions lacks the list, and a single action may stand without one.
    return [(answer.ROOT || {}).FOLLOW_UP_ACTION || []].flat();
  }

  /** Names of objects, each as the server writes it. */
  async findObjects(objName: string): Promise<string[]> {
    const text = (await this.getActions(this.queryOf('OBJNAME_LIST', objName))).trim();
    if (!/^\[[^]*\]$/.test(text)) throw new Error('The objects cannot be read. Please try again.');
    return text.slice(1, -1).split(',').filter(Boolean);
  }

  // Each change resolves to the suite's sentence for the user, which may be empty.

  async addActions(details: FollowUpAction, reference: string): Promise<string> {
    const parameter: [string, string] = ['OBJ_NAME', details.OBJ_NAME];
    const isSaved = ({ LINE_NO, DESCR, EVENT }: FollowUpAction) =>
      Number(LINE_NO) === Number(details.LINE_NO) && DESCR === details.DESCR && EVENT === details.EVENT;
    const look = async () => (await this.search(details.OBJ_NAME)).some(isSaved);
    const text = await this.save('ADD_FOLLOW_UP_ACTION', details, parameter, reference, look);
    if (text) expectWord(text, 'Success');
    return '';
  }
  async addEmailFormat(details: EmailFormat, reference: string): Promise<string> {
    return expectNoRefusal(await this.save('EMAIL_FORMAT', details, ['FORMAT_CODE', details.FORMAT_CODE], reference));
  }
  async addSmsFormat(details: SmsFormat, reference: string): Promise<string> {
    return expectNoRefusal(await this.save('SMS_FORMAT', details, ['FORMAT_CODE', details.FORMAT_CODE], reference));
  }

  private queryOf(action: string, objName: string): string {
    return this.getEncodedParamString(new Map(Object.entries({ ACTION: action, OBJ_NAME: objName })));
  }

  /** Sends a change, and returns the answer. The same reference counts once. */
  private save(
    action: string,
    details: object,
    parameter: [string, string],
    reference: string,
    afterLoss: AfterLoss = 'unknown',
  ): Promise<string> {
    const parameters = new Map([['ACTION', action], ['JSON_DATA', JSON.stringify(details)], parameter]);
    const servlet = `${followUpServlet}?${this.getEncodedParamString(parameters)}`;
    const send = () => page.askSuite({ servlet, reference, isChange: true, quiet: true });
    return sendChangeOnce(servlet + reference, send, afterLoss);
  }
}
