import {
  DelayedWrite,
  getValueByTagName,
  markWorkClosed,
  markWorkOpen,
  parseXml,
  VeltoGlobal,
} from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { ensureDateFormats, isServerInReach, SuiteFailure } from '../../net/index.ts';
import { createNewWizardObjDetails, noteChange, objectNews } from '../../objects/index.ts';
import {
  closeOffline,
  dropUnfinished,
  followSavedRecord,
  keepUnfinished,
  MVeltoOffline,
  offlineNews,
  release,
} from '../../offline/index.ts';
import { missingAnswersQuestion, type MissingAnswers } from '../../transactions/index.ts';
import { documentNameOf, forgetComponent, reportSavedTransaction } from './association.ts';
import { DeviceSide } from './device.ts';
import type { EditorStart, Finished } from './types.ts';
import { Faults } from './faults.ts';
import { Fields } from './fields.ts';
import { FinishStep } from './finish.ts';
import { MainForms } from './main-forms.ts';
import { RowStore } from './row-store.ts';
import { Rows } from './rows.ts';
import { ScannedRows } from './scanned-rows.ts';
import { Selection } from './selection.ts';
import { ServerSide } from './server.ts';
import { TransactionState } from './state.ts';
import { StepLock } from './step-lock.ts';
import { SubForms } from './sub-forms.ts';
import { Taxes } from './taxes.ts';

export type * from './types.ts';

/**
 * One open transaction, without a screen. Its parts each do one job; pages draw from them, and listen to the events.
 *
 * Steps of the user, such as `mainForms.next()` or `rows.save()`, resolve to false if they fail. The user has then seen
 * the reason, and the entered texts are still there.
 *
 * `offline` is the transaction as the device saves it; null if the device may not save it. `start.waiting` is the copy
 * on the device that it was opened from. `server.device` answers steps while the server can't be reached.
 */
export class OpenTransaction extends TransactionState {
  /** Whether the transaction waits until its user has signed in again. */
  isLaidAside = false;
  private isOpen = false;
  private hasEnded = false;

  private readonly lock: StepLock = new StepLock(
    (step) => this.fields.prepareStep(step),
    // All other steps wait until the scanned rows are entered.
    (step) => (['open', 'enterScanned'].includes(step) ? undefined : this.scans.waitUntilIdle()),
  );
  readonly faults = new Faults(this);
  readonly server = new ServerSide(this, this.faults);
  readonly taxes = new Taxes(this, this.lock, this.server);
  readonly fields = new Fields(this, this.server, this.taxes, this.faults);
  private readonly store = new RowStore(this, this.server, this.taxes, this.fields);
  readonly scans: ScannedRows = new ScannedRows(this, this.lock, this.server, this.store);
  readonly selection = new Selection(this, this.lock, this.server, this.fields, this.store);
  readonly subForms = new SubForms(this, this.lock, this.server, this.taxes, this.store, this.selection);
  readonly rows = new Rows(this, this.lock, this.server, this.taxes, this.fields, this.store, this.subForms);
  readonly mainForms = new MainForms(
    this,
    this.lock,
    this.server,
    this.fields,
    this.store,
    this.selection,
    this.subForms,
  );
  private readonly finishStep = new FinishStep(this, this.server, this.faults, this.selection, this.subForms);

  private readonly write = new DelayedWrite(() => this.keep());
  /** Whether the device has saved the finished transaction, so that no unfinished copy is needed. */
  private isSaved = false;
  private isFinishing = false;

  constructor(start: EditorStart) {
    super(start);
    this.fields.itemChanges.restore(start.missingAnswers ?? []);
    // An unfinished transaction opens again with its changes. The device has them already.
    if (this.isChanged) markWorkOpen(this.editorId);
    this.events.on('changed', (isChanged) => {
      if (isChanged) return this.write.request();
      this.write.cancel();
      dropUnfinished(this.editorId);
    });
    // The copy on the device has what the screen shows, also after a discarded change or an answer of the server.
    for (const name of ['page', 'fields', 'selection'] as const)
      this.events.on(name, () => this.isChanged && this.write.request());
  }

  override get missingAnswers(): MissingAnswers {
    return this.fields.itemChanges.missing;
  }

  /** Keeps the entered rows on the device, in case that the app ends before the transaction is finished. */
  async keep(): Promise<void> {
    const { editorId, isChanged, isLaidAside, isSaved, key, objName, offline, start } = this;
    this.write.cancel();
    // A late answer may still change a transaction that was laid aside, or given up. By then another user may have
    // signed in.
    if (!isChanged || isLaidAside || isSaved || this.hasEnded) return;
    if (VeltoGlobal.getInstance().isHostedMode()) return;
    const copy = new MVeltoOffline(objName, editorId, offline ?? undefined);
    (this.server.device ?? new DeviceSide(this, copy)).writeForms(copy);
    const { entry, wizardParameters } = start;
    const { objType, title } = entry;
    const finishId = this.isFinishing || this.isOutcomeUnknown ? this.server.editorId : undefined;
    const documentName = documentNameOf(start);
    await keepUnfinished(copy, {
      objType,
      title,
      key,
      needsServer: !offline,
      finishId,
      wizardParameters,
      documentName,
      missingAnswers: this.missingAnswers,
    });
  }

  /** Whether the server was asked to save the transaction, and has not answered. */
  get isOutcomeUnknown(): boolean {
    return this.finishStep.isOutcomeUnknown;
  }

  /**
   * Message for the user after a failed finish. Finishing again saves a transaction only once, but a process may run
   * twice if the server has forgotten the first run.
   */
  get outcome(): string {
    if (!this.isOutcomeUnknown) return 'Not sent';
    return this.kind === 'process' ? 'It may have been carried out: please look first' : 'It may have been saved';
  }

  /** Loads the object's metadata and the first form. A transaction that was open before goes on where it was. */
  async open(): Promise<boolean> {
    const isOpen = await this.lock.do('open', () => this.load());
    if (isOpen) this.scans.enterQueue();
    return isOpen;
  }

  private async load(): Promise<void> {
    const { data, key, kind, mainForms, mode, objName, server, start, pages } = this;
    const object = { objName, objType: start.entry.objType, editor: kind, keyValue: key, editFlag: mode };
    // Without the date formats, days would be sent in a form that the server reads wrong.
    await ensureDateFormats();
    // The reason was already shown.
    const details = await createNewWizardObjDetails(object);
    if (!details) throw new SuiteFailure('errors');
    this.ownDetails = details;
    if (this.isOpen) {
      await server.catchUp();
      return pages.redraw();
    }
    const formNo = this.getStartForm();
    const parameters = { EDIT_FLAG: mode, PKVLAUE: key && `${key}:` }; // the suite's own spelling
    const request = { action: 'FIRST_CALL', formNo, parameters };
    // The device opens a transaction that is continued: the server's answer would replace what was entered before.
    const device = start.waiting && (server.device ?? new DeviceSide(this, start.waiting));
    await mainForms.show(formNo, await (device ? device.answer(request) : server.ask(request)));
    // A confirmed record is locked. A continued one is not checked, because the user himself may have confirmed it.
    const lockMessage = mode === 'E' && !device && details.getLockMessage(data.getRows(1)[0]?.values ?? {});
    if (lockMessage) throw new Error(lockMessage);
    this.isOpen = true;
    if (device) return server.catchUp();
    if (mode === 'E' && !server.isBypassed) void server.populateAttachmentData(formNo);
  }

  /** The number of the first form. A wizard that was opened from outside may begin with another one. */
  private getStartForm(): number {
    const { startForm = '', alternativeStartForm = '' } = this.details.object ?? {};
    const { wizardParameters = '' } = this.start;
    if (this.kind === 'trans' || !wizardParameters) return Number(startForm) || 1;
    const namesForm = /<startForm\b/.test(wizardParameters);
    const formInParameters = namesForm ? getValueByTagName(parseXml(wizardParameters), 'startForm') : '';
    return Number(formInParameters) || Number(alternativeStartForm) || Number(startForm) || 1;
  }

  /** Saves the transaction. Returns null if that has failed: it can be finished again. */
  finish(): Promise<Finished | null> {
    return this.lock.run('finish', async () => {
      const finished = await this.runFinish();
      this.key = finished.tranId;
      this.isChanged = false;
      objectNews.emit('saved', { objName: this.objName, key: this.key, rows: finished.rows });
      reportSavedTransaction(this.start, this.key);
      if (this.key) void followSavedRecord(this.objName, this.key, finished.rows[0]?.values ?? {});
      return finished;
    });
  }

  /**
   * Rejects if the server has not worked out everything, and the user does not want to save the transaction so. Without
   * a network he is not asked, because the server works it out when the transaction comes.
   */
  private async confirmMissingAnswers(): Promise<void> {
    const { fields, server } = this;
    if (!fields.lacksAnswers || (server.device && !(await isServerInReach()))) return;
    if (!(await VeltoAlertBox.getInstance().showConfirm(missingAnswersQuestion, 'Warning')))
      throw new SuiteFailure('errors');
  }

  private async runFinish(): Promise<Finished> {
    await this.confirmMissingAnswers();
    // A transaction that waits on the device is no longer unfinished. If the app ends after the server has taken it,
    // the user must not find it again.
    const stopListening = offlineNews.on('changed', ({ offlineId }) => {
      if (offlineId !== this.offline?.offlineId) return;
      this.isSaved = true;
      dropUnfinished(this.editorId);
    });
    try {
      // If the app ends before the server has answered, the user must know that it may have saved the transaction.
      this.isFinishing = !this.server.device || this.kind === 'process';
      if (this.isFinishing) void this.keep();
      await noteChange(this.objName);
      return await this.finishStep.run();
    } catch (error) {
      this.isSaved = this.isFinishing = false;
      void this.keep();
      throw error;
    } finally {
      stopListening();
    }
  }

  /** Releases a waiting transaction, and keeps its changes on the device: another editor can go on with them. */
  leaveToDevice(): void {
    markWorkClosed(this.editorId);
    release(this.offline!.offlineId);
  }

  /** Releases the transaction when its editor closes. If it waits on the device, it can be sent from now on. */
  end(): void {
    this.events.emit('end', this.editorId);
    forgetComponent(this.start);
    this.fields.moveOn();
    this.write.cancel();
    if (this.isLaidAside) return;
    this.hasEnded = true;
    dropUnfinished(this.editorId);
    const offline = this.offline ?? this.start.waiting;
    if (offline) closeOffline(offline);
  }
}
