import { inject, Injectable, signal } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { parseXml, writeLog } from '../../../../base/index.ts';
import { readErrors, SuiteFailure, type ServerError } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import { AlertDialogService } from '../../../kit/alert-dialog.ts';

const parts = [
  ['message', 'errorMsg'],
  ['trace', 'errorTrace'],
  ['description', 'errorDescr'],
] as const;

/** Message, trace and description of an error, wherever they stand in the document. */
export function getErrorData(xml: string): [string, string, string] {
  const root = parseXml(xml);
  return parts.map(([name, told]) => {
    const text = root.getElementsByTagName(name)[0]?.firstChild?.nodeValue ?? '';
    if (!text) writeLog(`error while getting ${told}>>`);
    return text;
  }) as [string, string, string];
}

/** Message, trace and description of an error in JSON. Each of them ends in a line break. */
export function getErrorOfJsonData(json: string): [string, string, string] {
  const { Errors } = JSON.parse(json) as { Errors?: { error?: Record<string, unknown> } };
  return parts.map(([name, told]) => {
    const text = Errors?.error?.[name];
    if (text === undefined || text === null) writeLog(`error while getting ${told}>>`);
    return text === undefined || text === null ? '' : `${String(text)}\n`;
  }) as [string, string, string];
}

/** The suite has refused a request of the editor. */
export class Refusal extends Error {
  constructor(
    readonly errors: readonly ServerError[],
    /** True when the user has read the errors and decided not to go on. */
    readonly isKnown = false,
  ) {
    super(errors.map(({ message, description }) => [message, description].filter(Boolean).join(' ')).join('\n'));
  }
}

const blankError: ServerError = { id: '', type: 'X', message: '', description: '' };

/** Errors that an answer reports; none when the request has failed in another way. */
function errorsOf(error: unknown): ServerError[] {
  const text = error instanceof SuiteFailure && error.reason === 'errors' ? (error.answer?.text ?? '') : '';
  if (!text) return [];
  try {
    return readErrors(text);
  } catch {
    const [message, , description] = getErrorData(text);
    return [{ ...blankError, message: message || (error as Error).message, description }];
  }
}

/** Sends the requests of the order editor, and keeps the errors that the suite has found in each row. */
@Injectable()
export class EditorRequestService {
  private readonly confirmBox = inject(AlertDialogService);
  /** Errors by form and row: "2_3". */
  readonly allValidationResponse = signal<ReadonlyMap<string, readonly ServerError[]>>(new Map());

  /** Sends a request. When only warnings have stopped it, it is sent once more if the user agrees. */
  async sendRequest(parameters: Record<string, string>): Promise<string> {
    try {
      return await this.ask(parameters);
    } catch (error) {
      if (!(error instanceof Refusal) || error.errors.some(({ type }) => type !== 'W')) throw error;
      if (!(await this.isForceSave(error))) throw new Refusal(error.errors, true);
      return this.ask({ ...parameters, FORCESAVE: 'true' });
    }
  }

  private async ask(parameters: Record<string, string>): Promise<string> {
    let text: string;
    try {
      const question = { servlet: 'RIAWizardHandlerServlet', method: 'POST', parameters, quiet: true } as const;
      const send = (signal?: AbortSignal) => page.askSuite({ ...question, isRepeatable: true, signal });
      // The page waits during the save, because a text that is typed meanwhile would not be in the saved order.
      text = await (parameters.ACTION === 'finish' ? whileSaving(send) : send());
    } catch (error) {
      const errors = errorsOf(error);
      throw errors.length ? new Refusal(errors) : error;
    }
    if (/^\s*\{\s*"Errors"/.test(text)) {
      const [message, , description] = getErrorOfJsonData(text);
      throw new Refusal([{ ...blankError, message: message.trim(), description: description.trim() }]);
    }
    return text;
  }

  private async isForceSave(warning: Refusal): Promise<boolean> {
    const answers = this.confirmBox.confirm('Warning', warning.message).pipe(filter((answer) => answer !== ''));
    return (await firstValueFrom(answers, { defaultValue: 'NO' })) === 'YES';
  }

  addResponseToValidationMap(rowKey: string, errors: readonly ServerError[]): void {
    this.allValidationResponse.update((all) => new Map(all).set(rowKey, errors));
  }
  /** Drops the errors of a row, and with them the marks of its fields. */
  removeResponseFromValidationMap(rowKey: string): void {
    if (!this.allValidationResponse().has(rowKey)) return;
    this.allValidationResponse.update((all) => new Map([...all].filter(([key]) => key !== rowKey)));
  }
}
