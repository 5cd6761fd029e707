import { getValueByTagName, parseXml } from '../../base/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import { createNewWizardObjDetails, objectNews } from '../../objects/index.ts';
import { closeOffline, followSavedRecord } from '../../offline/index.ts';
import { leaveAssociation, tellAssociation } from './association.ts';
import type { Finished } from './faces.ts';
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

export type * from './faces.ts';

/**
 * One open transaction, without a screen. Its parts each do one job; pages draw from them, and listen to the events.
 *
 * Steps of the user, such as `mainForms.next()` or `rows.save()`, resolve to false if they fail. The user has then been
 * told why, and the entered texts are still there.
 */
export class OpenTransaction extends TransactionState {
  /** Whether the transaction waits until its user has signed in again. */
  isLaidAside = false;
  private isOpen = false;

  private readonly lock: StepLock = new StepLock(
    () => this.fields.settle(),
    // Scanned rows are entered by steps of their own, once the transaction is open.
    (step) => (['open', 'enterScanned'].includes(step) ? undefined : this.scans.settle()),
  );
  readonly faults = new Faults(this);
  readonly server = new ServerSide(this, this.faults);
  readonly taxes = new Taxes(this, this.lock, this.server);
  readonly fields = new Fields(this, this.server, this.taxes, this.faults);
  private readonly store = new RowStore(this, this.server, this.taxes, this.fields);
  readonly scans: ScannedRows = new ScannedRows(this, this.lock, this.server, this.store);
  readonly selection = new Selection(this, this.lock, this.server, this.fields, this.store);
  readonly subForms = new SubForms(this, this.lock, this.server, this.taxes, this.store, this.selection);
  readonly rows = new Rows(this, this.lock, this.server, this.taxes, this.store, this.subForms);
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

  /** The server was asked to end it, and has not told whether it did. */
  get isOutcomeUnknown(): boolean {
    return this.finishStep.isOutcomeUnknown;
  }

  /**
   * Message for the user after a failed finish. If he finishes again, a transaction is saved once; a process may run
   * twice if the server has forgotten the first run.
   */
  get outcome(): string {
    if (!this.isOutcomeUnknown) return 'Not sent';
    return this.kind === 'process' ? 'It may have been carried out: please look first' : 'It may have been saved';
  }

  /** Gets the object's metadata, and the first form where none is at hand yet. */
  async open(): Promise<boolean> {
    const isOpen = await this.lock.do('open', () => this.load());
    if (isOpen) this.scans.goOn();
    return isOpen;
  }

  private async load(): Promise<void> {
    const { data, details, key, kind, mainForms, mode, objName, server, start, way } = this;
    const owner = { objName, objType: start.entry.objType, editor: kind, keyValue: key, editFlag: mode };
    // The user has been told.
    if (!(await createNewWizardObjDetails(owner))) throw new SuiteFailure('errors');
    if (this.isOpen) {
      await server.catchUp();
      return way.arrive();
    }
    const formNo = this.getStartForm();
    const parameters = { EDIT_FLAG: mode, PKVLAUE: key && `${key}:` };
    await mainForms.show(formNo, await server.ask({ action: 'FIRST_CALL', formNo, parameters }));
    const lock = mode === 'E' && details.getLockMessage(data.getRows(1)[0]?.values ?? {});
    if (lock) throw new Error(lock);
    this.isOpen = true;
    if (mode === 'E' && !server.isAlone) void server.populateAttachmentData(formNo);
  }

  /** The number of the first form. A wizard that was opened from outside may begin with another one. */
  private getStartForm(): number {
    const { startForm = '', alternativeStartForm = '' } = this.details.object ?? {};
    const { wizardParameters = '' } = this.start;
    if (this.kind === 'trans' || !wizardParameters) return Number(startForm) || 1;
    const isNamed = /<startForm\b/.test(wizardParameters);
    const named = isNamed ? getValueByTagName(parseXml(wizardParameters), 'startForm') : '';
    return Number(named) || Number(alternativeStartForm) || Number(startForm) || 1;
  }

  /** Ends the transaction. Null when it was not saved: it can be finished again. */
  finish(): Promise<Finished | null> {
    return this.lock.run('finish', async () => {
      const finished = await this.finishStep.run();
      this.key = finished.tranId;
      this.isChanged = false;
      objectNews.emit('saved', { objName: this.objName, key: this.key, rows: finished.rows });
      tellAssociation(this.start, this.key);
      if (this.key) void followSavedRecord(this.objName, this.key, finished.rows[0]?.values ?? {});
      return finished;
    });
  }

  /** Ends the work on the transaction when its editor closes. */
  end(): void {
    this.events.emit('end', this.editorId);
    leaveAssociation(this.start);
    this.fields.moveOn();
    if (this.offline && !this.isLaidAside) closeOffline(this.offline);
  }
}
