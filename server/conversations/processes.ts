/*
 * Starts long-running processes from an open editor and reports their state. A start is answered
 * at once, while `run` continues in the background, stores its end in the editor's `started` and
 * pushes it to the user. A client that misses the push can ask for the result with its start id.
 */
import {
  errorAnswer,
  processServlet,
  writeProcessEnd,
  writeProcessState,
  writeProcessWarning,
  writeTransaction,
} from '../../src/contract/index.ts';
import { saveRows } from '../company/index.ts';
import type { Conversation, Reply } from '../suite.ts';
import { answerStep, applyForm, type Step } from './editors.ts';

/** Runs a process for its duration, and saves its transaction. Returns the same answer as a finished editor. */
async function run({ editor, transaction }: Step): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve, editor.object.duration ?? 0));
  const { tranId, errors, rows } = saveRows(transaction.company, transaction.user, editor.object, transaction.rows);
  return errors.length ? errorAnswer(...errors) : writeTransaction({ editFlag: editor.mode, tranId, rows });
}

/** State of the process with the request's start id: running, its end, or none for an unknown id. */
function writeState({ call, editor: { started } }: Step): Reply {
  // An editor remembers only its last start, so an older id gets the state `none`.
  const isLastStarted = started?.id === call.get('START_ID');
  return {
    type: 'text/plain',
    body: isLastStarted ? (started.end ?? writeProcessState('running')) : writeProcessState('none'),
  };
}

export const conversations: Conversation[] = [
  {
    path: processServlet,
    action: 'start_process',
    answer: answerStep((step) => {
      const { call, editor, transaction } = step;
      const { started } = editor;
      const id = call.get('START_ID');
      // A repeated start with the same id only reports the state, so the transaction is not saved
      // twice.
      if (started?.id === id) return writeState(step);
      applyForm(step);
      const warning = editor.object.startWarning?.(transaction);
      // Nothing is recorded before the warning is confirmed, so the client can send the same start
      // id again with `CONFIRMED` set to `Y`.
      if (warning && call.get('CONFIRMED') !== 'Y') return writeProcessWarning(warning);
      // The callback below keeps this very object, so a late end cannot land on a newer start of
      // the same editor.
      const process: NonNullable<typeof started> = (editor.started = { id });
      void run(step).then((answer) => {
        process.end = writeProcessEnd(call.get('EDITOR_ID'), answer);
        call.suite.push(transaction.user.code, 'SUMMARY', process.end);
      });
      return writeProcessState('running');
    }),
  },
  { path: processServlet, action: 'process_result', answer: answerStep(writeState) },
];
