import {
  isBareSuccess,
  isEditorForgotten,
  readFinishAnswer,
  readWarnings,
  writeTransaction,
  type FinishAnswer,
  type ServerError,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { isOffline, isUnsentFinish, SuiteFailure } from '../../net/index.ts';
import { isRemoved } from '../../objects/index.ts';
import { listWaiting, mayHaveArrived, saveAndSend, type MVeltoOffline } from '../../offline/index.ts';
import { secondSaveQuestion } from '../../transactions/index.ts';
import { DeviceSide } from './device.ts';
import type { Finished } from './types.ts';
import type { Faults } from './faults.ts';
import { ProcessRun } from './process.ts';
import type { Selection } from './selection.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { SubForms } from './sub-forms.ts';
import { confirmWarnings, showWarnings } from './warnings.ts';

const isWarning = ({ type }: ServerError) => type.toUpperCase() === 'W';

/** The last step of a transaction, which saves it. */
export class FinishStep {
  private readonly process: ProcessRun;
  private isAnswerLost: boolean;

  constructor(
    private readonly transaction: TransactionState,
    private readonly server: ServerSide,
    private readonly faults: Faults,
    private readonly selection: Selection,
    private readonly subForms: SubForms,
  ) {
    this.process = new ProcessRun(transaction, server, faults);
    this.isAnswerLost = transaction.start.finishId !== undefined;
  }

  /** Whether the server was asked to save the transaction or to run the process, and has not answered. */
  get isOutcomeUnknown(): boolean {
    return this.isAnswerLost || this.process.isOutcomeUnknown;
  }

  /** Saves the transaction. Rejects if that fails: the transaction stays as it was, and can be finished again. */
  async run(): Promise<Finished> {
    const { selection, server, transaction, subForms } = this;
    const { kind, pages } = transaction;
    await subForms.confirmOrphans(pages.current);
    await subForms.removeOrphans(pages.current);
    await selection.dropUnchosen(pages.current.formNo);
    // Only the server can run a process.
    const offline = kind === 'process' ? null : transaction.offline;
    if (offline && server.device) return this.finishOnDevice(offline);
    // Until the server is asked to finish, a failure means that nothing was saved.
    if (isOffline() && !offline) throw new SuiteFailure('network', { words: true }); // with the usual message
    await server.ensureUpToDate();
    if (kind === 'process') return { ...(await this.process.finish()), isWaiting: false };
    const answer = await this.finishOnServer();
    if (answer) return { ...answer, tranId: answer.tranId || transaction.key, isWaiting: false };
    // The device must not send what an earlier try may have saved.
    if (this.isAnswerLost || !offline) throw new SuiteFailure('poor', { words: true });
    return this.finishOnDevice(offline);
  }

  /** Saves the transaction on the device first. It is sent from there at once if the server can be reached. */
  private async finishOnDevice(offline: MVeltoOffline): Promise<Finished> {
    const { server, transaction } = this;
    const { data, details, mode } = transaction;
    (server.device ?? new DeviceSide(transaction, offline)).writeForms();
    const key = await this.saveAndSend(offline);
    const rows = data.getSavedRows().filter((row) => !isRemoved(row));
    const answer = { editFlag: mode, tranId: key ?? '', rows };
    const [keyColumn] = details.getKeyColumns(1);
    for (const { formNo, values } of rows) if (formNo === 1 && keyColumn) values[keyColumn] ||= answer.tranId;
    const waiting = (await listWaiting()).find(({ offlineId }) => offlineId === offline.offlineId);
    return {
      ...answer,
      dataXml: writeTransaction(answer),
      isWaiting: key === null,
      isUnclear: key === null && waiting?.failure === mayHaveArrived,
      isPartial: key !== null && server.hasBeenBehind,
      hasWaitingFiles: key !== null && waiting !== undefined,
    };
  }

  /**
   * Saves the transaction on the device, and sends it. If the server refuses it only because of warnings, the user
   * decides whether it is sent again in spite of them. Returns the record's key; null while it waits on the device.
   */
  private async saveAndSend(offline: MVeltoOffline, isForced = false): Promise<string | null> {
    const { faults, transaction } = this;
    const reported: ServerError[] = [];
    const handleError = (error: ServerError) => {
      reported.push(error);
      return isWarning(error) || faults.handleError(error);
    };
    try {
      const key = await saveAndSend(offline, transaction.start.entry.title, handleError, isForced);
      if (reported.length) showWarnings(reported);
      return key;
    } catch (error) {
      const isOnlyWarned = reported.length > 0 && reported.every(isWarning);
      if (!isOnlyWarned || !(await confirmWarnings(reported))) throw error;
      return this.saveAndSend(offline, true);
    }
  }

  /** The transaction as it was sent, for a server that confirms the save without the saved data. */
  private describeSaved(): FinishAnswer {
    const { data, mode } = this.transaction;
    const answer = { editFlag: mode, tranId: '', rows: data.getSavedRows().filter((row) => !isRemoved(row)) };
    return { ...answer, dataXml: writeTransaction(answer) };
  }

  /** Returns the saved transaction; null if nothing was sent, because the network is too weak. */
  private async finishOnServer(): Promise<FinishAnswer | null> {
    const { data, details, pages } = this.transaction;
    const { formNo } = pages.current;
    const parameters = {
      FORM_TYPE: details.getForm(formNo)?.formType ?? '',
      isAttachMandatory: String(Number(details.object?.minAttachments) > 0),
    };
    const request = { action: 'finish', formNo, parameters, fields: data.getOwnRows(formNo) };
    try {
      const text = await this.server.askForText(request).catch(async (error) => {
        if (!isEditorForgotten(error)) throw error;
        // The server does not remember an earlier finish either, so that this one would save a second transaction.
        if (this.isAnswerLost && !(await VeltoAlertBox.getInstance().showConfirm(secondSaveQuestion, 'Warning')))
          throw new SuiteFailure('errors');
        await this.server.handOver();
        return this.server.askForText(request);
      });
      if (isUnsentFinish(text)) return null;
      const answer = isBareSuccess(text) ? this.describeSaved() : readFinishAnswer(text);
      // An answer without content does not say that anything was saved.
      if (!answer.tranId && !answer.rows.length) throw new SuiteFailure('answer', { words: true });
      const warnings = readWarnings(text);
      if (warnings.length) showWarnings(warnings);
      return answer;
    } catch (error) {
      // The server may have saved the transaction, although its answer was lost.
      if (!(error instanceof SuiteFailure) || ['network', 'answer'].includes(error.reason)) this.isAnswerLost = true;
      throw error;
    }
  }
}
