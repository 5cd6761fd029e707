import {
  errorWords,
  readFinishAnswer,
  readAnsweredTransaction,
  readWarnings,
  type ServerError,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import type { TransactionRequest } from './request.ts';

/** Steps that the server carries out in spite of its warnings, if the user agrees. */
const passableActions = ['next', 'VALIDATE', 'finish'];

/** The server has only warned, and has not done the step. */
class StepWarning extends SuiteFailure {
  constructor(text: string) {
    super('errors', { words: wordsOf(readWarnings(text)) || true, answer: { status: 200, text } });
  }
}

/** Returns the words of warnings for the user, a line or more for each. */
export const wordsOf = (warnings: readonly ServerError[]) => warnings.map(errorWords).filter(Boolean).join('\n');

/** Whether an answer shows that its step was done: it has the wanted rows, or the key of the saved transaction. */
function isDone({ action, formNo }: TransactionRequest, text: string): boolean {
  try {
    if (action === 'finish') return readFinishAnswer(text).tranId !== '';
    return readAnsweredTransaction(text).rows.some((row) => row.formNo === formNo);
  } catch {
    return false;
  }
}

/** Throws if an answer has only warnings, and does not show that its step was done. */
export function throwIfOnlyWarned(request: TransactionRequest, text: string): void {
  if (readWarnings(text).length && !isDone(request, text)) throw new StepWarning(text);
}

/** Whether a failure is a warning that the user has not seen yet. */
export const isStepWarning = (error: unknown): boolean => error instanceof StepWarning;

/** Shows warnings about something that is done. */
export const showWarnings = (warnings: readonly ServerError[]): void =>
  void VeltoAlertBox.getInstance().showAlert(wordsOf(warnings), 'Warning');

/** Asks the user whether to go on in spite of warnings. */
export const confirmWarnings = (warnings: readonly ServerError[]): Promise<boolean> =>
  VeltoAlertBox.getInstance().showConfirm(`${wordsOf(warnings)}\nDo you want to go on?`.trim(), 'Warning');

/**
 * Sends a request. If the server has only warned, the user decides whether it is sent once more, so that the server
 * passes its warnings. Warnings about other steps are only shown.
 */
export async function passWarnings<T>(
  request: TransactionRequest,
  send: (request: TransactionRequest) => Promise<T>,
): Promise<T> {
  try {
    return await send(request);
  } catch (error) {
    if (!(error instanceof StepWarning) || request.isQuiet) throw error;
    const warnings = readWarnings(error.answer!.text);
    const isPassed = request.parameters?.FORCESAVE !== undefined;
    if (isPassed || !passableActions.includes(request.action)) showWarnings(warnings);
    else if (await confirmWarnings(warnings)) {
      const parameters = { ...request.parameters, FORCESAVE: 'true' };
      return passWarnings({ ...request, parameters }, send);
    }
    throw new SuiteFailure('errors');
  }
}
