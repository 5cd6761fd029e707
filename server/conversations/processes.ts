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
import { step, takeForm, type Step } from './editors.ts';

/** Carries out a process after the time that it takes. Gives what a finish answers. */
async function run({ editor, work }: Step): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve, editor.object.lasts ?? 0));
  const { tranId, errors, rows } = saveRows(work.company, work.user, editor.object, work.rows);
  return errors.length ? errorAnswer(...errors) : writeTransaction({ editFlag: editor.mode, tranId, rows });
}

/** Answers the state of the process that the start id names. */
function tellState({ call, editor: { started } }: Step): Reply {
  const isKnown = started?.id === call.get('START_ID');
  return {
    type: 'text/plain',
    body: isKnown ? (started.end ?? writeProcessState('running')) : writeProcessState('none'),
  };
}

export const conversations: Conversation[] = [
  {
    path: processServlet,
    action: 'start_process',
    answer: step((now) => {
      const { call, editor, work } = now;
      const { started } = editor;
      const id = call.get('START_ID');
      if (started?.id === id) return tellState(now);
      takeForm(now);
      const warning = editor.object.warn?.(work);
      if (warning && call.get('CONFIRMED') !== 'Y') return writeProcessWarning(warning);
      const process: NonNullable<typeof started> = (editor.started = { id });
      void run(now).then((answer) => {
        process.end = writeProcessEnd(call.get('EDITOR_ID'), answer);
        call.suite.push(work.user.code, 'SUMMARY', process.end);
      });
      return writeProcessState('running');
    }),
  },
  { path: processServlet, action: 'process_result', answer: step(tellState) },
];
