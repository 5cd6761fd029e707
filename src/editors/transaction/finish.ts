import { readFinishAnswer, writeTransaction, type FinishAnswer } from '../../contract/index.ts';
import { isOffline, SuiteFailure } from '../../net/index.ts';
import { isRemoved } from '../../objects/index.ts';
import { saveAndSend, type MVeltoOffline } from '../../offline/index.ts';
import { DeviceSide } from './device.ts';
import type { Finished } from './faces.ts';
import type { Faults } from './faults.ts';
import { ProcessRun } from './process.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { SubForms } from './sub-forms.ts';

/** The last step of a transaction, which saves it. */
export class FinishStep {
  private readonly process: ProcessRun;
  private isAnswerLost = false;

  constructor(
    private readonly state: TransactionState,
    private readonly server: ServerSide,
    private readonly faults: Faults,
    private readonly selection: Selection,
    private readonly subForms: SubForms,
  ) {
    this.process = new ProcessRun(state, server, faults);
  }

  /** The server was asked to end the transaction, and has not told whether it did. */
  get isOutcomeUnknown(): boolean {
    return this.isAnswerLost || this.process.isOutcomeUnknown;
  }

  /** Saves the transaction. Rejects if that fails: everything is as before, and it can be finished again. */
  async run(): Promise<Finished> {
    const { selection, server, state, subForms } = this;
    const { kind, way } = state;
    await subForms.removeOrphans(way.place);
    await selection.dropUnchosen(way.place.formNo);
    // Only the server can run a process.
    const offline = kind === 'process' ? null : state.offline;
    if (offline && server.device) return this.finishOnDevice(offline);
    // Until the server is asked to finish, a failure means that nothing was saved.
    if (isOffline() && !offline) throw new SuiteFailure('network', { words: true });
    await server.reach();
    if (kind === 'process') return { ...(await this.process.finish()), isWaiting: false };
    const answer = await this.finishOnServer();
    if (answer.tranId || !offline) return { ...answer, isWaiting: false };
    // The network is too weak to send. The device must not send what an earlier try may have saved.
    if (this.isAnswerLost) throw new SuiteFailure('poor', { words: true });
    return this.finishOnDevice(offline);
  }

  /** Saves the transaction on the device first. It is sent from there at once if the server can be reached. */
  private async finishOnDevice(offline: MVeltoOffline): Promise<Finished> {
    const { faults, server, state } = this;
    const { data, details, mode, start } = state;
    (server.device ?? new DeviceSide(state, offline)).writeForms();
    const key = await saveAndSend(offline, start.entry.title, faults.takeError);
    const rows = data.getSavedRows().filter((row) => !isRemoved(row));
    const answer = { editFlag: mode, tranId: key ?? '', rows };
    const [keyColumn] = details.getKeyColumns(1);
    for (const { formNo, values } of rows) if (formNo === 1 && keyColumn) values[keyColumn] ||= answer.tranId;
    return {
      ...answer,
      dataXml: writeTransaction(answer),
      isWaiting: key === null,
      isPartial: key !== null && server.isBehind,
    };
  }

  private async finishOnServer(): Promise<FinishAnswer> {
    const { data, way } = this.state;
    const { formNo } = way.place;
    const request = { action: 'finish', formNo, fields: data.getOwnRows(formNo) };
    try {
      return readFinishAnswer(await this.server.askForText(request));
    } catch (error) {
      // The server may have saved the transaction, although its answer was lost.
      if (!(error instanceof SuiteFailure) || ['network', 'answer'].includes(error.reason)) this.isAnswerLost = true;
      throw error;
    }
  }
}
