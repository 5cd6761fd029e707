import { inject, Injectable, signal } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { parseXml, writeLog } from '../../../../base/index.ts';
import {
  readErrors,
  readFinishAnswer,
  readWarnings,
  SuiteFailure,
  wizardServlet,
  type ServerError,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import { AlertDialogService } from '../../../kit/alert-dialog.ts';

/** Elements of an error, each with its name in the log. */
const errorParts = [
  ['message', 'errorMsg'],
  ['trace', 'errorTrace'],
  ['description', 'errorDescr'],
] as const;

/** Returns message, trace and description of an error in XML. They may stand anywhere in the document. */
export function getErrorData(xml: string): [string, string, string] {
  const root = parseXml(xml);
  return errorParts.map(([name, nameInLog]) => {
    const text = root.getElementsByTagName(name)[0]?.firstChild?.nodeValue ?? '';
    if (!text) writeLog(`error while getting ${nameInLog}>>`);
    return text;
  }) as [string, string, string];
}

/** Returns message, trace and description of an error in JSON. Each of them ends in a line break. */
export function getErrorOfJsonData(json: string): [string, string, string] {
  const { Errors } = JSON.parse(json) as { Errors?: { error?: Record<string, unknown> } };
  return errorParts.map(([name, nameInLog]) => {
    const text = Errors?.error?.[name];
    if (text === undefined || text === null) writeLog(`error while getting ${nameInLog}>>`);
    return text === undefined || text === null ? '' : `${String(text)}\n`;
  }) as [string, string, string];
}

/** The error when the suite refuses a request of the editor. */
export class Refusal extends Error {
  constructor(
    readonly errors: readonly ServerError[],
    /** True if the user has read the warnings and decided not to continue. */
    readonly isDeclined = false,
  ) {
    super(errors.map(({ message, description }) => [message, description].filter(Boolean).join(' ')).join('\n'));
  }
}

/** The error of a request for which the user no longer waits. */
export class StoppedWaiting extends Error {
  override message = 'The server has not answered yet. Please try again in a moment.';
}

/** Returns the errors that an answer reports. Empty if the request has failed in another way. */
const errorsOf = (error: unknown): ServerError[] =>
  error instanceof SuiteFailure && error.reason === 'errors' ? readErrors(error.answer?.text ?? '') : [];

/**
 * Returns the answer to a finish that has only warnings beside the saved order. Another request would save a second
 * one.
 */
function findSavedOrder(error: unknown): string | undefined {
  const text = (error instanceof SuiteFailure && error.answer?.text) || '';
  try {
    return readWarnings(text).length && readFinishAnswer(text).tranId ? text : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Actions that the suite takes by GET: they send a whole order again, and ask which fields change others or have a
 * look-up. It takes all others by POST.
 */
const askedActions = ['CREATE_WIZARD_BEAN', 'OBJ_ITEMCHANGE_DET', 'OBJ_POPHELPINFO_ALL'];

/** Sends the requests of the order editor, and holds the errors of each row. */
@Injectable()
export class EditorRequestService {
  private readonly confirmBox = inject(AlertDialogService);
  /** True while the order is checked and saved. Then its requests block the page, and the user may cancel them. */
  isSaving = false;
  /** Ends the requests of steps other than the save. */
  private waiting = new AbortController();
  /** Errors by form and row: "2_3". */
  readonly allValidationResponse = signal<ReadonlyMap<string, readonly ServerError[]>>(new Map());

  /** Runs a request that `stopWaiting` ends. */
  async untilStopped<Answer>(send: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
    const { signal } = this.waiting;
    try {
      return await send(signal);
    } catch (error) {
      throw signal.aborted ? new StoppedWaiting() : error;
    }
  }
  /** Ends all requests that have no answer yet, except those of a save, which the user cancels by themselves. */
  stopWaiting(): void {
    this.waiting.abort();
    this.waiting = new AbortController();
  }

  /** Sends a request. If it is refused only by warnings and the user agrees, it is sent again with "FORCESAVE". */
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
    try {
      const method = askedActions.includes(parameters.ACTION!) ? 'GET' : 'POST';
      const request = { servlet: wizardServlet, method, parameters, quiet: true } as const;
      const send = (signal: AbortSignal) => page.askSuite({ ...request, isRepeatable: true, signal });
      // `whileSaving` blocks the page, because a text that is typed during the save would not be in the saved order.
      return await (this.isSaving ? whileSaving(send) : this.untilStopped(send));
    } catch (error) {
      const errors = errorsOf(error);
      const savedOrder = parameters.ACTION === 'finish' && findSavedOrder(error);
      if (savedOrder) return savedOrder;
      throw errors.length ? new Refusal(errors) : error;
    }
  }

  /** Asks the user whether to save in spite of the warnings. */
  private isForceSave(warning: Refusal): Promise<boolean> {
    return this.askUser('Warning', warning.message);
  }
  /** Asks the user a yes-or-no question. False if it was closed without an answer. */
  async askUser(title: string, question: string): Promise<boolean> {
    const answers = this.confirmBox.confirm(title, question).pipe(filter((answer) => answer !== ''));
    return (await firstValueFrom(answers, { defaultValue: 'NO' })) === 'YES';
  }

  addResponseToValidationMap(rowKey: string, errors: readonly ServerError[]): void {
    this.allValidationResponse.update((all) => new Map(all).set(rowKey, errors));
  }
  /** Removes the error of a changed field. The field is checked again when the user leaves its row. */
  removeError(rowKey: string, name: string): void {
    const errors = this.allValidationResponse().get(rowKey) ?? [];
    const others = errors.filter(({ column }) => column !== name);
    if (!others.length) this.removeResponseFromValidationMap(rowKey);
    else if (others.length < errors.length) this.addResponseToValidationMap(rowKey, others);
  }
  /** Removes the errors of a row. Its fields are no longer marked. */
  removeResponseFromValidationMap(rowKey: string): void {
    if (!this.allValidationResponse().has(rowKey)) return;
    this.allValidationResponse.update((all) => new Map([...all].filter(([key]) => key !== rowKey)));
  }
}
