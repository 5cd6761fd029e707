import { debugLog, getRandomNumber, messageOf, VeltoGlobal } from '../../base/index.ts';
import {
  errorWords,
  forgottenEditor,
  isEditorForgotten,
  processServlet,
  readErrors,
  readFinishAnswer,
  readProcessState,
  readWarnings,
  reportsErrors,
  type FinishAnswer,
  type ProcessState,
  type ServerError,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { askSuite, listenToPush, showServerErrors, SuiteFailure } from '../../net/index.ts';
import type { Faults } from './faults.ts';
import { writeRequest } from './request.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import { confirmWarnings, showWarnings } from './warnings.ts';

/**
 * First and longest pause, in milliseconds, between requests for the state of the process. They matter if no push
 * message can reach the page.
 */
const [firstWait, longestWait] = [2000, 30_000];

/** The run of a process on the server. */
export class ProcessRun {
  /** Whether the server was asked to start the process, and the start or the result was not confirmed. */
  isOutcomeUnknown = false;
  /** Id of the request that starts the process, until the server has confirmed the start. */
  private startId = '';

  constructor(
    private readonly transaction: TransactionState,
    private readonly server: ServerSide,
    private readonly faults: Faults,
  ) {}

  /** Runs the process to its end. Rejects when it was not started, or has failed: it can be started again. */
  async finish(): Promise<FinishAnswer> {
    // A repeated start has the same id, so that the server runs the process only once.
    const id = (this.startId ||= String(getRandomNumber()));
    this.isOutcomeUnknown = false;
    const started = await this.start(id);
    this.startId = '';
    const dataXml = started.state === 'ended' ? started.dataXml : '';
    const warnings = readWarnings(dataXml);
    // After a mere warning that the user passes, the result is still to come.
    const isOnlyWarned = warnings.length > 0 && !readFinishAnswer(dataXml).rows.length;
    if (isOnlyWarned && !(await confirmWarnings(warnings))) throw new SuiteFailure('errors');
    if (dataXml && !isOnlyWarned) return this.readResult(dataXml);
    const { events } = this.transaction;
    events.emit('running', true);
    return this.readResult(await this.waitForEnd(id).finally(() => events.emit('running', false)));
  }

  /** Reads the result of the process. Rejects if it has failed, or if the user does not pass the server's warnings. */
  private async readResult(dataXml: string): Promise<FinishAnswer> {
    const warnings = readWarnings(dataXml);
    const answer = reportsErrors(dataXml) && !warnings.length ? null : readFinishAnswer(dataXml);
    if (!answer || (warnings.length && !answer.rows.length)) {
      showServerErrors(dataXml, this.faults.handleError);
      throw new SuiteFailure('errors');
    }
    if (warnings.length && answer.tranId) showWarnings(warnings);
    else if (warnings.length && !(await confirmWarnings(warnings))) throw new SuiteFailure('errors');
    return answer;
  }

  /** Asks the server for the state of the process. */
  private async askState(id: string): Promise<ProcessState> {
    const { server, transaction } = this;
    const editor = { OBJ_NAME: transaction.objName, EDITOR_ID: server.editorId };
    const parameters = { ACTION: 'process_result', ...editor, START_ID: id };
    const request = { servlet: processServlet, parameters, quiet: true, acceptsWarnings: true } as const;
    const text = await askSuite(request).catch((error) => {
      // The errors in which a process has ended stand behind the editor's id. All others refuse the question.
      const refusal = error instanceof SuiteFailure ? (error.answer?.text ?? '') : '';
      if (refusal.trim().startsWith(`${server.editorId}~`)) return refusal;
      throw error;
    });
    const state = readProcessState(text);
    // An answer may hold only the data, because it belongs to the question.
    return state.state === 'ended' ? { ...state, editorId: state.editorId || server.editorId } : state;
  }

  /** Starts the process. If the server answers with a warning, the user must confirm it first. */
  private async start(id: string, isConfirmed = false, isHandedOver = false): Promise<ProcessState> {
    const { faults, server, transaction } = this;
    const { formNo } = transaction.pages.current;
    const startParameters = { START_ID: id, ...(isConfirmed && { CONFIRMED: 'Y' }) };
    const fields = transaction.data.getOwnRows(formNo);
    const request = { action: 'start_process', formNo, fields, parameters: startParameters };
    const parameters = writeRequest(transaction, server.editorId, request);
    const suiteRequest = {
      servlet: processServlet,
      method: 'POST',
      parameters,
      handleError: (error: ServerError) => error.id === forgottenEditor || faults.handleError(error),
    } as const;
    const state = await askSuite({ ...suiteRequest, isRepeatable: true, needsPosition: true, acceptsWarnings: true })
      .then(readProcessState)
      .catch(async (error) => {
        if (isEditorForgotten(error) && !isHandedOver) {
          await server.handOver();
          return this.start(id, isConfirmed, true);
        }
        if (error instanceof SuiteFailure && ['errors', 'session', 'gps'].includes(error.reason)) throw error;
        // The answer is lost, but the process may have begun.
        const laterState = await this.askState(id).catch(() => null);
        this.isOutcomeUnknown = !laterState;
        if (!laterState || laterState.state === 'none') throw error;
        return laterState;
      });
    if (state.state !== 'warning') return state;
    if (!(await VeltoAlertBox.getInstance().showConfirm(state.question, 'Warning'))) throw new SuiteFailure('errors');
    return this.start(id, true);
  }

  /**
   * Waits for the end of the running process. The server reports it by a push message. In case that was missed, the
   * server is also asked now and then, and each time the socket opens again.
   */
  private waitForEnd(id: string): Promise<string> {
    const { server } = this;
    const { events, objName } = this.transaction;
    return new Promise((resolve, reject) => {
      const stops: (() => void)[] = [];
      const end = (state: ProcessState) => {
        if (state.state !== 'ended' || state.editorId !== server.editorId) return;
        stops.forEach((stop) => stop());
        resolve(state.dataXml);
      };
      // The server has forgotten the process, for instance after a restart, and will never report its end.
      const giveUp = () => {
        stops.forEach((stop) => stop());
        this.isOutcomeUnknown = true;
        const words =
          'The server does not know any more how this has ended. Please look first whether it was carried out.';
        reject(new SuiteFailure('answer', { words }));
      };
      const ask = () =>
        void this.askState(id).then(
          (state) => (state.state === 'none' ? giveUp() : end(state)),
          (error) => {
            const isRefused = error instanceof SuiteFailure && error.reason === 'errors';
            const refusal = isRefused ? (error.answer?.text ?? '') : '';
            // The process has failed, and the errors tell why.
            if (!isEditorForgotten(error) && readErrors(refusal).some(errorWords)) {
              stops.forEach((stop) => stop());
              showServerErrors(refusal, this.faults.handleError);
              reject(new SuiteFailure('errors', { answer: error.answer }));
            } else if (isRefused) giveUp();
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
      // Stops waiting when the editor closes or the user signs in or out. The process itself goes on.
      const leave = () => {
        stops.forEach((stop) => stop());
        this.isOutcomeUnknown = true;
        reject(new SuiteFailure('session'));
      };
      stops.push(VeltoGlobal.getInstance().events.on('sessionChanged', leave));
      stops.push(events.on('end', leave));
    });
  }
}
