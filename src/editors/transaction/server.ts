import { checkNull, debugLog, messageOf, VeltoGlobal, whileBusy } from '../../base/index.ts';
import {
  TransactionReader,
  writeTransaction,
  type FieldId,
  type TransactionAnswer,
  type TransactionRow,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { askSuite, isOffline, isServerInReach, showServerErrors, SuiteFailure } from '../../net/index.ts';
import { wizardServlet } from '../../objects/index.ts';
import { DeviceSide } from './device.ts';
import type { Faults } from './faults.ts';
import { newEditorId, writeRows, writeRequest, type TransactionRequest } from './request.ts';
import type { TransactionState } from './state.ts';

/**
 * Milliseconds that a step waits for the server before the device answers instead. After a wait in vain the next ones
 * are shorter, so that a dead line does not hold up the user each time.
 */
const [patience, littlePatience] = [20_000, 3000];
/** The same for a form that the device cannot open by itself. The user can stop waiting earlier. */
const longPatience = 60_000;
/** Milliseconds that a finish may take. */
const finishPatience = 1_200_000;

/**
 * The suite's part in an open transaction: it works out what follows from each step. Where it can't be reached, the
 * device answers for an object that may be worked on offline, and the server catches up later.
 */
export class ServerSide {
  /** Null for a transaction that needs the server. */
  readonly device: DeviceSide | null;
  /** The server has missed a step, or the session has ended in which it knew the transaction. */
  isBehind: boolean;
  /**
   * The id by which the server knows the transaction. It changes when the device has gone on without an answer: the
   * earlier request may still reach the server, and must not change newer entries.
   */
  editorId: string;
  private patience = patience;
  private readonly reader = new TransactionReader();

  constructor(
    private readonly state: TransactionState,
    private readonly faults: Faults,
  ) {
    const { editorId, offline } = state;
    this.editorId = editorId;
    this.device = offline && !VeltoGlobal.getInstance().keepOnline ? new DeviceSide(state, offline) : null;
    this.isBehind = offline?.isInOfflineEdit ?? false;
  }

  /** Whether steps are worked out without the server. */
  get isAlone(): boolean {
    return this.isBehind || (this.device !== null && isOffline());
  }

  async ask(step: TransactionRequest): Promise<TransactionAnswer> {
    const { device } = this;
    if (!device) return this.read(await this.askForText(step));
    await this.catchUp(step.isQuiet);
    const answer = this.isBehind ? null : await this.tryAsk(step, device);
    if (answer) return answer;
    if (await device.checkOfflineIdExist(step)) {
      const question = 'Unable to establish connection with the server. Would you like to try again ?';
      this.patience = patience;
      if (await VeltoAlertBox.getInstance().showConfirm(question, 'Warning')) return this.ask(step);
      throw new SuiteFailure('network');
    }
    this.isBehind = true;
    return device.answer(step).catch((error) => {
      // The device has no answer either, so the next step waits its full time for the server.
      this.patience = patience;
      throw error;
    });
  }

  /**
   * The server's answer as it stands, for a step that has no transaction as its answer, or that only the server can do.
   */
  async askForText(step: TransactionRequest): Promise<string> {
    await this.reach(step.isQuiet);
    return this.send(step);
  }

  /** Brings the server up to date with the transaction, and rejects if that fails. */
  async reach(isQuiet = false): Promise<void> {
    await this.catchUp(isQuiet);
    if (this.isBehind) throw new Error('The server cannot go on with this yet. Please try again.');
  }

  private read(text: string): TransactionAnswer {
    this.faults.workedOut();
    return this.reader.read(text);
  }

  private async send(step: TransactionRequest, quiet = step.isQuiet, signal?: AbortSignal): Promise<string> {
    const { state, faults, device, editorId } = this;
    const finishes = step.action === 'finish';
    const text = await askSuite({
      servlet: wizardServlet,
      method: 'POST',
      parameters: writeRequest(state, editorId, step),
      takeError: step.isQuiet ? undefined : faults.takeError,
      // The server knows by the editor's id what it has taken in already.
      isRepeatable: true,
      // A finish may set off long work.
      patience: finishes ? finishPatience : undefined,
      isOfflineEnabled: state.offline !== null && !device,
      needsPosition: true,
      finishes,
      quiet,
      signal,
    });
    if (!checkNull(text) || text.trim() === 'false') throw new Error('The server has refused this step.');
    return text;
  }

  /** Asks while the user waits, but not for ever. */
  private async askShortly(ask: (signal: AbortSignal) => Promise<string>, isQuiet = false): Promise<string> {
    const signal = AbortSignal.timeout(this.patience);
    try {
      return await (isQuiet ? ask(signal) : whileBusy(() => ask(signal)));
    } finally {
      this.patience = signal.aborted && this.device ? littlePatience : patience;
    }
  }

  /**
   * Asks the server; null if it gives no answer. The user need not hear of that, because the device answers instead.
   */
  private async tryAsk(step: TransactionRequest, device: DeviceSide): Promise<TransactionAnswer | null> {
    // Even a weak network is worth the wait if the device cannot open the form by itself.
    const isNeeded = !(await device.knowsBeginning(step));
    if (isNeeded ? isOffline() : !(await isServerInReach())) return null;
    if (isNeeded) this.patience = Math.max(this.patience, longPatience);
    const ask = (signal: AbortSignal) => this.send(step, true, signal);
    const text = await this.askShortly(ask, step.isQuiet).catch((error) => {
      const reason = error instanceof SuiteFailure ? error.reason : null;
      if (reason === 'network' || reason === 'answer') return null;
      if (reason !== 'errors' || step.isQuiet) throw error;
      showServerErrors((error as SuiteFailure).answer?.text ?? '', this.faults.takeError);
      throw new SuiteFailure('errors');
    });
    if (text === null) return null;
    let answer: TransactionAnswer;
    try {
      answer = this.read(text);
    } catch (error) {
      debugLog(`Half an answer to ${step.action}: ${messageOf(error)}`);
      return null;
    }
    await device.cache(step, text, answer);
    return answer;
  }

  /**
   * Sends the rows at hand to a server that has missed steps. A transaction that waits on the device stays there until
   * it is finished.
   */
  async catchUp(isQuiet = false): Promise<void> {
    const { data, details, objName, offline } = this.state;
    if (!this.isBehind || offline?.isInOfflineEdit || !(await isServerInReach())) return;
    if (this.device) this.editorId = newEditorId();
    const parameters = {
      OBJ_NAME: objName,
      FORM_NO: 1,
      EDITOR_ID: this.editorId,
      ACTION: 'CREATE_WIZARD_BEAN',
      ALL_FORM_XML: writeRows(data.getSavedRows()),
      NO_OF_FORMS: details.forms.length,
    };
    try {
      const question = { servlet: wizardServlet, method: 'POST', parameters, quiet: true } as const;
      const text = await this.askShortly((signal) => askSuite({ ...question, signal }), isQuiet);
      this.isBehind = text.trim() !== 'Success';
    } catch (error) {
      if (error instanceof SuiteFailure && error.reason === 'session') throw error;
      debugLog(`Exception inside VeltoWizardEditor createWizardStatefulObject ${messageOf(error)}`);
    }
  }

  /** Asks the server for the rows that follow from a changed field. `sent` are the rows of its form. */
  async askItemChange(field: FieldId, sent: TransactionRow[], signal: AbortSignal): Promise<TransactionRow[]> {
    const { device, editorId } = this;
    const { data, kind, objName } = this.state;
    const { formNo, domId, name } = field;
    const isProcess = kind === 'process';
    const xml = writeTransaction({ rows: sent });
    const ofWizard = { ACTION: 'ITEM_CHANGE', EDITOR_ID: editorId, DETAIL_XML: xml, DOM_ID: domId };
    const ofProcess = { ACTION: 'post_item_change', EDITORID: editorId, DETAIL_DOM: xml, isGWTProcess: 'Y' };
    const text = await askSuite({
      servlet: isProcess ? 'WebQXTProcessServlet' : wizardServlet,
      method: 'POST',
      parameters: {
        OBJ_NAME: objName,
        FORM_NO: formNo,
        FIELD_NAME: name,
        ...(isProcess ? { ...ofProcess, TRANS_DOM: data.getProcessXml(objName) } : ofWizard),
      },
      takeError: this.faults.takeError,
      quiet: true,
      signal,
    }).catch((error) => {
      // The user has moved on, and the server may still be at it.
      if (signal.aborted && device) this.isBehind = true;
      throw error;
    });
    return !checkNull(text) || text.trim() === 'false' ? [] : this.read(text).rows;
  }

  /** Has the server get a record's attachments ready, so that they stay with it. Nobody waits for that. */
  async populateAttachmentData(formNo: number): Promise<void> {
    const { editorId } = this;
    const { data, objName } = this.state;
    const parameters = {
      OBJ_NAME: objName,
      EDIT_FLAG: 'E',
      ACTION: 'POPULATE_ATTACHMENT_DATA',
      FORM_NO: formNo,
      XML_DATA: data.getFormXml(formNo),
      EDITOR_ID: editorId,
      CORE_MDL_ID: editorId,
    };
    await askSuite({ servlet: 'VeltoEditorHandlerServlet', method: 'POST', parameters, quiet: true }).catch((error) =>
      debugLog(`populateAttachment_Data: ${messageOf(error)}`),
    );
  }
}
