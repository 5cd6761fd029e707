import { checkNull, debugLog, messageOf, plainAlert, VeltoGlobal, whileBusy } from '../../base/index.ts';
import {
  errorWords,
  expectContent,
  expectNoRefusal,
  forgottenEditor,
  isEditorForgotten,
  readWarnings,
  TransactionReader,
  wizardServlet,
  writeFieldId,
  writeTransaction,
  type FieldId,
  type ServerError,
  type TransactionAnswer,
  type TransactionRow,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { askSuite, isOffline, isServerInReach, showServerErrors, SuiteFailure } from '../../net/index.ts';
import { DeviceSide } from './device.ts';
import type { Faults } from './faults.ts';
import { completeParentKeys } from './parent-keys.ts';
import { newEditorId, writeRows, writeRequest, type TransactionRequest } from './request.ts';
import type { TransactionState } from './state.ts';
import { isStepWarning, passWarnings, showWarnings, throwIfOnlyWarned } from './warnings.ts';

/**
 * Milliseconds that a request waits for the server before the device answers instead. After one has timed out, the next
 * one waits only the shorter time, so that a dead line does not delay each step of the user.
 */
const [patience, shortPatience] = [20_000, 3000];
/** Milliseconds that a request waits for the server if the device cannot open the form by itself. */
const longPatience = 60_000;
/** Milliseconds that a finish may take. */
const finishPatience = 1_200_000;

/** Answer to a step, with the warnings of the server. The user has read them, unless the request was quiet. */
interface StepAnswer extends TransactionAnswer {
  warnings?: readonly ServerError[];
  /** The server has only confirmed the step: the rows are those at hand. */
  isConfirmation?: boolean;
}

/** Reads the word or sentence by which the server confirms a step. The user reads a sentence. */
function readWord(text: string, isQuiet = false): TransactionAnswer {
  const words = expectNoRefusal(text);
  if (words && !isQuiet) plainAlert(words);
  return { editFlag: '', tranId: '', rows: [] };
}

/** Steps that some servers only confirm, by a word or a document without rows of the form. */
const confirmedSteps = ['VALIDATE', 'DESELECT'];

/**
 * Sends the requests of an open transaction to the server, which answers with the changed rows. If the server can't be
 * reached and the object may be saved on the device, the device answers instead, and the server catches up later.
 */
export class ServerSide {
  /** Answers in the server's place; null for a transaction that needs the server. */
  readonly device: DeviceSide | null;
  private lacksRows = false;
  /**
   * Whether the server has lacked rows at any time. Even after it has caught up, forms that the user does not open
   * again lack values that it has worked out since.
   */
  hasBeenBehind = false;
  /**
   * The id by which the server knows the transaction. It changes when the device or the user has gone on without an
   * answer: the server may still carry out the earlier request, which must not change newer entries.
   */
  editorId: string;
  /** Whether the server may still carry out a request whose answer the user no longer waits for. */
  private hasAbandonedRequest = false;
  private patience = patience;
  /** The last failure that the user has not been told, because the device has answered. */
  private failure: SuiteFailure | undefined;
  private readonly reader = new TransactionReader();

  constructor(
    private readonly transaction: TransactionState,
    private readonly faults: Faults,
  ) {
    const { editorId, offline, start } = transaction;
    // Under the same id, the server recognises a transaction that it has saved before the app ended.
    this.editorId = start.finishId ?? editorId;
    this.device = offline && !VeltoGlobal.getInstance().keepOnline ? new DeviceSide(transaction, offline) : null;
    this.isBehind = start.waiting !== undefined;
    this.hasAbandonedRequest = this.isBehind && start.finishId === undefined;
  }

  /** Whether the server lacks rows of the transaction: it has missed a request, or the session has ended. */
  get isBehind(): boolean {
    return this.lacksRows;
  }
  set isBehind(isBehind: boolean) {
    this.lacksRows = isBehind;
    this.hasBeenBehind ||= isBehind;
  }

  /** Whether the user's steps are handled without the server at the moment. */
  get isBypassed(): boolean {
    return this.isBehind || (this.device !== null && isOffline());
  }

  async ask(request: TransactionRequest): Promise<StepAnswer> {
    const { detail = [], fields = [] } = request;
    const keepAsUnsent = this.transaction.data.markSent([...detail, ...fields]);
    try {
      return await passWarnings(request, (sentRequest) => this.answer(sentRequest));
    } catch (error) {
      keepAsUnsent();
      throw error;
    }
  }

  private async answer(request: TransactionRequest): Promise<StepAnswer> {
    const { device } = this;
    if (!device) return this.read(await this.askOnce(request), request);
    await this.catchUp(request.isQuiet);
    const answer = this.isBehind ? null : await this.tryAsk(request, device);
    if (answer) return answer;
    const lacksFirstValues = !this.transaction.isInDatabase && !(await device.canOpenForm(request));
    if (lacksFirstValues && (await this.retriesFirstValues())) return this.answer(request);
    // For each date, the device keeps one new transaction. Only the server can go on with a second one.
    if (await device.checkOfflineIdExist(request)) {
      const question = 'Unable to establish connection with the server. Would you like to try again ?';
      this.patience = patience;
      if (await VeltoAlertBox.getInstance().showConfirm(question, 'Warning')) return this.answer(request);
      throw new SuiteFailure('network');
    }
    this.isBehind = true;
    return device.answer(request).catch((error) => {
      // The device has no answer either, so the next request waits the full time for the server.
      this.patience = patience;
      throw error;
    });
  }

  /**
   * Returns the server's answer as text, for a request whose answer is no transaction, or that the device can't answer.
   */
  async askForText(request: TransactionRequest): Promise<string> {
    return passWarnings(request, (sentRequest) => this.askOnce(sentRequest));
  }
  private async askOnce(request: TransactionRequest): Promise<string> {
    await this.ensureUpToDate(request.isQuiet);
    return this.send(request);
  }

  /** Sends the rows at hand to a server that lacks some, and rejects if that fails. */
  async ensureUpToDate(isQuiet = false): Promise<void> {
    await this.catchUp(isQuiet);
    if (this.isBehind) throw new Error('The server cannot go on with this yet. Please try again.');
  }

  private read(text: string, request: TransactionRequest): Required<StepAnswer> {
    const { action, formNo, above, isQuiet } = request;
    this.faults.clearNoticed();
    const mayConfirm = confirmedSteps.includes(action);
    const answer = mayConfirm && !text.trimStart().startsWith('<') ? readWord(text, isQuiet) : this.reader.read(text);
    this.numberRows(answer.rows, request);
    const isConfirmation = mayConfirm && !answer.rows.some((row) => row.formNo === formNo);
    if (isConfirmation) answer.rows = [...this.getRowsAfter(request), ...answer.rows];
    completeParentKeys(this.transaction, answer.rows, formNo, above);
    const warnings = readWarnings(text);
    if (warnings.length && !isQuiet) showWarnings(warnings);
    return { ...answer, warnings, isConfirmation };
  }

  /** Gives a number to rows without one: some servers leave it out where it is clear which row is meant. */
  private numberRows(rows: TransactionRow[], { action, formNo, detail = [] }: TransactionRequest): void {
    for (const row of rows) {
      if (row.domId) continue;
      const ofForm = rows.filter((other) => other.formNo === row.formNo);
      const [sent, ...otherSent] = detail.filter((other) => other.formNo === row.formNo);
      if (action === 'BLANK_DOM_FOR_ADD' && row.formNo === formNo)
        row.domId = this.transaction.data.getNextDomId(formNo);
      else row.domId = ofForm.length === 1 && sent && !otherSent.length ? sent.domId : ofForm.indexOf(row) + 1;
    }
  }

  /** Rows of the form as they are after a step that changes or removes some of them. */
  private getRowsAfter({ action, formNo, detail = [] }: TransactionRequest): TransactionRow[] {
    const rows = this.transaction.data.getRows(formNo);
    const others = rows.filter(({ domId }) => !detail.some((row) => row.domId === domId));
    if (action === 'DESELECT') return others;
    const sentRows = new Map(detail.map((row) => [row.domId, row]));
    const isNew = ({ domId }: TransactionRow) => !rows.some((row) => row.domId === domId);
    return [...rows.map((row) => sentRows.get(row.domId) ?? row), ...detail.filter(isNew)];
  }

  /** Sends a request. If the server no longer knows the editor, it gets the transaction anew first. */
  private async send(request: TransactionRequest, isQuiet?: boolean, signal?: AbortSignal): Promise<string> {
    try {
      return await this.sendOnce(request, isQuiet, signal);
    } catch (error) {
      // The user decides about a finish, because an earlier one may have saved the transaction.
      if (!isEditorForgotten(error) || request.action === 'finish') throw error;
      await this.handOver();
      return this.sendOnce(request, isQuiet, signal);
    }
  }

  /** Notes that the server may still carry out a request whose answer is lost. It gets all rows at hand anew. */
  abandonRequest(): void {
    this.isBehind = this.hasAbandonedRequest = true;
  }

  /** Gives the transaction to a server that no longer knows the editor. Rejects if that fails. */
  async handOver(): Promise<void> {
    const { isReadOnly, key } = this.transaction;
    if (isReadOnly) {
      const parameters = { EDIT_FLAG: 'V', PKVLAUE: `${key}:` };
      return void (await this.sendOnce({ action: 'FIRST_CALL', formNo: 1, parameters, isQuiet: true }));
    }
    this.isBehind = true;
    await this.ensureUpToDate(true);
  }

  private async sendOnce(
    request: TransactionRequest,
    isQuiet = request.isQuiet,
    signal?: AbortSignal,
  ): Promise<string> {
    const { transaction, faults, device, editorId } = this;
    const isFinish = request.action === 'finish';
    const text = await askSuite({
      servlet: wizardServlet,
      method: 'POST',
      parameters: writeRequest(transaction, editorId, request),
      handleError: request.isQuiet ? undefined : (error) => error.id === forgottenEditor || faults.handleError(error),
      // The server knows by the editor's id what it has taken in already.
      isRepeatable: true,
      // The server may do a lot when a transaction is finished.
      patience: isFinish ? finishPatience : undefined,
      isOfflineEnabled: transaction.offline !== null && !device,
      needsPosition: true,
      endsTransaction: isFinish,
      acceptsWarnings: true,
      quiet: isQuiet,
      signal,
    });
    expectContent(checkNull(text));
    throwIfOnlyWarned(request, text);
    return text;
  }

  /**
   * Tells the user that only the server knows the values with which a new form begins. Returns whether he wants to ask
   * it again. Rejects unless he goes on without them, which he may do if there is no network.
   */
  private async retriesFirstValues(): Promise<boolean> {
    const box = VeltoAlertBox.getInstance();
    const { failure } = this;
    const isLost = isOffline() || failure?.reason === 'network';
    const problem = `${failure?.message ?? ''}\nThe values with which this form begins are missing.`.trim();
    if (!isOffline() && (await box.showConfirm(problem, 'Warning', 'Try again'))) return true;
    const question =
      'This form opens here for the first time, and there is no network. The values with which it begins will be missing. Do you want to go on without them?';
    if (!isLost || !(await box.showConfirm(question, 'Warning', 'Go on'))) throw new SuiteFailure('network');
    return false;
  }

  /** Asks the server with a time limit. The busy indicator shows unless the request is quiet. */
  private async askWithTimeLimit(ask: (signal: AbortSignal) => Promise<string>, isQuiet = false): Promise<string> {
    const signal = AbortSignal.timeout(this.patience);
    try {
      return await (isQuiet ? ask(signal) : whileBusy(() => ask(signal)));
    } finally {
      this.patience = signal.aborted && this.device ? shortPatience : patience;
    }
  }

  /**
   * Asks the server. Returns null if it gives no answer. The user gets no message then, because the device answers.
   */
  private async tryAsk(request: TransactionRequest, device: DeviceSide): Promise<TransactionAnswer | null> {
    // Even a weak network is worth the wait if the device cannot open the form by itself.
    const needsServer = !(await device.canOpenForm(request));
    if (needsServer ? isOffline() : !(await isServerInReach())) return null;
    if (needsServer) this.patience = Math.max(this.patience, longPatience);
    const ask = (signal: AbortSignal) => this.send(request, true, signal);
    const text = await this.askWithTimeLimit(ask, request.isQuiet).catch((error) => {
      const reason = error instanceof SuiteFailure ? error.reason : null;
      this.failure = error instanceof SuiteFailure ? error : undefined;
      if (reason === 'network' || reason === 'answer') return null;
      if (reason !== 'errors' || request.isQuiet || isStepWarning(error)) throw error;
      showServerErrors((error as SuiteFailure).answer?.text ?? '', this.faults.handleError);
      throw new SuiteFailure('errors');
    });
    if (text === null) return null;
    let answer: StepAnswer;
    try {
      answer = this.read(text, request);
    } catch (error) {
      if (error instanceof SuiteFailure && error.reason === 'errors') throw error;
      debugLog(`Half an answer to ${request.action}: ${messageOf(error)}`);
      this.failure = new SuiteFailure('answer');
      return null;
    }
    if (!answer.isConfirmation) await device.cache(request, text, answer);
    return answer;
  }

  /**
   * Sends the rows at hand to a server that lacks some, if it can be reached. A waiting transaction that was opened
   * again is not sent before it is finished.
   */
  async catchUp(isQuiet = false): Promise<void> {
    const { data, details, mode, objName, offline } = this.transaction;
    if (!this.isBehind || offline?.isInOfflineEdit || !(await isServerInReach())) return;
    if (this.device || this.hasAbandonedRequest) this.editorId = newEditorId();
    const parameters = {
      OBJ_NAME: objName,
      FORM_NO: 1,
      EDITOR_ID: this.editorId,
      ACTION: 'CREATE_WIZARD_BEAN',
      ALL_FORM_XML: writeRows(data.getSavedRows()),
      NO_OF_FORMS: details.forms.length,
    };
    try {
      const request = { servlet: wizardServlet, parameters, quiet: true };
      const text = await this.askWithTimeLimit((signal) => askSuite({ ...request, signal }), isQuiet);
      expectNoRefusal(text);
      this.isBehind = this.hasAbandonedRequest = false;
      if (mode === 'E') void this.populateAttachmentData(1);
    } catch (error) {
      if (error instanceof SuiteFailure && error.reason === 'session') throw error;
      debugLog(`Exception inside VeltoWizardEditor createWizardStatefulObject ${messageOf(error)}`);
    }
  }

  /** Asks the server for the rows that change because of a changed field. `rows` are the rows of its form. */
  async askItemChange(
    field: FieldId,
    rows: TransactionRow[],
    signal: AbortSignal,
    isHandedOver = false,
  ): Promise<TransactionRow[]> {
    const { device, editorId } = this;
    const { data, kind, objName } = this.transaction;
    const { formNo, domId, name } = field;
    const isProcess = kind === 'process';
    const xml = writeTransaction({ rows });
    const wizardParameters = {
      ACTION: 'ITEM_CHANGE',
      EDITOR_ID: editorId,
      FIELD_NAME: name,
      DETAIL_XML: xml,
      DOM_ID: domId,
    };
    const processParameters = { ACTION: 'post_item_change', EDITORID: editorId, DETAIL_DOM: xml, isGWTProcess: 'Y' };
    const text = await askSuite({
      servlet: isProcess ? 'WebQXTProcessServlet' : wizardServlet,
      method: 'POST',
      parameters: {
        OBJ_NAME: objName,
        FORM_NO: formNo,
        ...(isProcess ? { ...processParameters, TRANS_DOM: data.getProcessXml(objName, field) } : wizardParameters),
      },
      handleError: (error) => error.id === forgottenEditor || this.faults.showError(error, field),
      acceptsWarnings: true,
      quiet: true,
      signal,
    }).catch(async (error) => {
      // After "Move On", the server may still carry out the request.
      if (signal.aborted && (device || !isProcess)) this.abandonRequest();
      if (signal.aborted || isHandedOver || !isEditorForgotten(error)) throw error;
      await this.handOver();
      return null;
    });
    if (text === null) return this.askItemChange(field, rows, signal, true);
    // "false" says that nothing else changes.
    if (!checkNull(text) || text.trim() === 'false') return [];
    const detail = rows.filter((row) => row.domId === domId);
    const answer = this.read(text, { action: 'ITEM_CHANGE', formNo, detail, isQuiet: true });
    this.showAtFields(answer.warnings, field);
    // Without rows, nothing was worked out.
    if (answer.warnings.length && !answer.rows.length)
      throw new SuiteFailure('errors', { answer: { status: 200, text } });
    return answer.rows;
  }

  /** Shows the warnings of an item change at the fields that they name, or else at the changed field. */
  private showAtFields(warnings: readonly ServerError[], field: FieldId): void {
    const others = warnings.filter((warning) => !this.faults.showError(warning, field));
    const words = others.map(errorWords).filter(Boolean).join('\n');
    if (words) this.faults.set(writeFieldId(field), words);
  }

  /** Has the server load a record's attachments into its transaction, so that they are saved with it. */
  async populateAttachmentData(formNo: number): Promise<void> {
    const { editorId } = this;
    const { data, objName } = this.transaction;
    const parameters = {
      OBJ_NAME: objName,
      EDIT_FLAG: 'E',
      ACTION: 'POPULATE_ATTACHMENT_DATA',
      FORM_NO: formNo,
      XML_DATA: data.getFormXml(formNo),
      EDITOR_ID: editorId,
      CORE_MDL_ID: editorId,
    };
    await askSuite({ servlet: 'VeltoEditorHandlerServlet', parameters, quiet: true }).catch((error) =>
      debugLog(`populateAttachment_Data: ${messageOf(error)}`),
    );
  }
}
