import { debugLog, getRandomNumber, messageOf, VeltoGlobal } from '../../base/index.ts';
import {
  processServlet,
  readFinishAnswer,
  readProcessState,
  reportsErrors,
  type FinishAnswer,
  type ProcessState,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { askSuite, listenToPush, showServerErrors, SuiteFailure } from '../../net/index.ts';
import type { EditorSession } from './session.ts';
import { writeStep } from './step.ts';

/** Where no push message can reach the page, the server is asked after so long, and then ever more seldom. */
const [firstWait, longestWait] = [2000, 30_000];

/** How the process of an editor stands, as far as the server tells. */
async function askState(session: EditorSession, id: string): Promise<ProcessState> {
  const { objName, server } = session;
  const parameters = { ACTION: 'process_result', OBJ_NAME: objName, EDITOR_ID: server.editorId, START_ID: id };
  return readProcessState(await askSuite({ servlet: processServlet, parameters, quiet: true }));
}

/** Starts the process; the user may have to agree to what the server warns of. */
async function start(session: EditorSession, id: string, isConfirmed = false): Promise<ProcessState> {
  const { data, fields, way } = session;
  const { formNo } = way.place;
  const parameters = { START_ID: id, ...(isConfirmed && { CONFIRMED: 'Y' }) };
  const step = writeStep(session, { action: 'start_process', formNo, fields: data.getOwnRows(formNo), parameters });
  const question = { servlet: processServlet, method: 'POST', parameters: step, takeError: fields.takeError } as const;
  const state = await askSuite({ ...question, isRepeatable: true, needsPosition: true })
    .then(readProcessState)
    .catch(async (error) => {
      if (error instanceof SuiteFailure && ['errors', 'session', 'gps'].includes(error.reason)) throw error;
      // The answer is lost, but the process may have begun.
      const known = await askState(session, id).catch(() => null);
      session.isOutcomeUnknown = !known;
      if (!known || known.state === 'none') throw error;
      return known;
    });
  if (state.state !== 'warning') return state;
  if (!(await VeltoAlertBox.getInstance().showConfirm(state.question, 'Warning'))) throw new SuiteFailure('errors');
  return start(session, id, true);
}

/**
 * Waits for the end of a running process. The server pushes it; whenever the line was broken, and every now and then,
 * it is asked whether that was missed.
 */
function waitForEnd(session: EditorSession, id: string): Promise<string> {
  const { objName, server } = session;
  return new Promise((resolve, reject) => {
    const stops: (() => void)[] = [];
    const end = (state: ProcessState) => {
      if (state.state !== 'ended' || state.editorId !== server.editorId) return;
      stops.forEach((stop) => stop());
      resolve(state.dataXml);
    };
    // It was restarted, for instance. To wait on would be in vain.
    const forget = () => {
      stops.forEach((stop) => stop());
      session.isOutcomeUnknown = true;
      const words =
        'The server does not know any more how this has ended. Please look first whether it was carried out.';
      reject(new SuiteFailure('answer', { words }));
    };
    const ask = () =>
      void askState(session, id).then(
        (state) => (state.state === 'none' ? forget() : end(state)),
        (error) => {
          if (error instanceof SuiteFailure && error.reason === 'errors') forget();
          else debugLog(`${objName} may still run: ${messageOf(error)}`);
        },
      );
    stops.push(listenToPush('SUMMARY', (text) => end(readProcessState(String(text))), ask));
    let timer = 0;
    const askLater = (wait: number) => {
      timer = window.setTimeout(() => {
        ask();
        askLater(Math.min(2 * wait, longestWait));
      }, wait);
    };
    askLater(firstWait);
    stops.push(() => clearTimeout(timer));
    // Nobody waits any more: the process itself goes on.
    const leave = () => {
      stops.forEach((stop) => stop());
      session.isOutcomeUnknown = true;
      reject(new SuiteFailure('session'));
    };
    stops.push(VeltoGlobal.getInstance().events.on('signedIn', leave));
    stops.push(session.events.on('end', leave));
  });
}

/** Runs a process to its end. Rejects when it was not started, or has failed: it can be started again. */
export async function finishProcess(session: EditorSession): Promise<FinishAnswer> {
  // A start that may have reached the server is named again: it counts once.
  const id = (session.startId ||= String(getRandomNumber()));
  session.isOutcomeUnknown = false;
  const started = await start(session, id);
  session.startId = '';
  let dataXml: string;
  if (started.state === 'ended') dataXml = started.dataXml;
  else {
    session.events.emit('running', true);
    dataXml = await waitForEnd(session, id).finally(() => session.events.emit('running', false));
  }
  if (reportsErrors(dataXml)) {
    showServerErrors(dataXml, session.fields.takeError);
    throw new SuiteFailure('errors');
  }
  return readFinishAnswer(dataXml);
}
