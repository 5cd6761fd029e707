import { Events, getValueByTagName, parseXml } from '../../base/index.ts';
import type { TransactionRow } from '../../contract/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import {
  createNewWizardObjDetails,
  FormDataMap,
  ObjDetails,
  objectNews,
  type EditorKind,
} from '../../objects/index.ts';
import { closeOffline, followSavedRecord, MVeltoOffline } from '../../offline/index.ts';
import { isWorkedOffline } from './device.ts';
import type { EditorMode, EditorStart, Finished } from './faces.ts';
import { Fields } from './fields.ts';
import { finish } from './finish.ts';
import { Rows } from './rows.ts';
import { Selection } from './selection.ts';
import { ServerSide } from './server.ts';
import { newEditorId } from './step.ts';
import { Steps } from './steps.ts';
import { SubForms } from './sub-forms.ts';
import { Taxes } from './taxes.ts';
import { Way } from './way.ts';

export type * from './faces.ts';

export interface SessionNews {
  /** Another page is at hand, or the rows of its form were replaced: it is drawn anew. */
  page: EditorSession;
  /** Fields, by id, that got another value than the user has typed: their inputs refresh. */
  fields: string[];
  /** Faults have come or gone. */
  faults: EditorSession;
  /** A row was chosen in its list, or is only offered again. */
  selection: TransactionRow;
  /** A step waits for the activity of that name; null when it goes on. */
  pending: string | null;
  /** A process has begun to run on the server, or has ended. */
  running: boolean;
  /** Nobody waits for its answers any more. */
  end: EditorSession;
}

const kinds: Record<string, EditorKind> = { T: 'trans', P: 'process' };

/**
 * One open transaction, without a screen. Its parts each do one job; pages draw from them, and listen to the events.
 *
 * What a part does for the user, such as `way.next()` or `rows.save()`, resolves to false when it did not succeed. He
 * has been told why, and what he has typed is still there.
 */
export class EditorSession {
  readonly events = new Events<SessionNews>();
  readonly objName: string;
  readonly kind: EditorKind;
  readonly mode: EditorMode;
  /** The device keeps the transaction and its files under this id. The server knows it by `server.editorId`. */
  readonly editorId: string;
  /** What the device keeps of the transaction; null for one that needs the server. */
  readonly offline: MVeltoOffline | null;
  /** The record's key, its values joined by ":"; empty until a new one is saved. */
  key: string;
  /** Something was entered that is not saved. */
  isChanged = false;
  /** The user has to sign in again, and goes on with it then. */
  isLaidAside = false;
  /** The server was asked to end it, and has not told whether it did. */
  isOutcomeUnknown = false;
  /** Names the start of a process, until the server has told that it has begun. */
  startId = '';
  private isOpen = false;

  /** Rows of all forms. Pages read them; they set values through `fields`. */
  readonly data = new FormDataMap();
  readonly fields = new Fields(this);
  readonly rows = new Rows(this);
  readonly selection = new Selection(this);
  readonly subForms = new SubForms(this);
  readonly taxes = new Taxes(this);
  readonly way = new Way(this);
  readonly steps = new Steps(() => this.fields.settle());
  readonly server: ServerSide;

  constructor(readonly start: EditorStart) {
    const { entry, mode, key = '', kept, editorId } = start;
    this.objName = entry.objName;
    this.kind = kinds[entry.objType.trim().toUpperCase()] ?? 'wizard';
    this.mode = mode;
    this.key = key;
    this.editorId = kept?.editorId || editorId || newEditorId();
    const isKept = mode !== 'V' && isWorkedOffline(entry);
    this.offline = kept ?? (isKept ? new MVeltoOffline(this.objName, this.editorId) : null);
    if (kept) this.takeUp(kept);
    this.server = new ServerSide(this);
  }

  private takeUp(kept: MVeltoOffline): void {
    // A page with a number such as "3.1" has no rows.
    const formNos = [...kept.forms.keys()].map(Number).filter(Number.isInteger);
    for (const formNo of formNos) this.data.setRows(formNo, kept.getRows(formNo));
  }

  /** Forms, layouts, lookups, actions and links of the object. */
  get details(): ObjDetails {
    return ObjDetails.of(this.objName);
  }
  /** Nothing can be changed. */
  get isReadOnly(): boolean {
    return this.mode === 'V';
  }
  /** The database has it. */
  get isRecord(): boolean {
    return this.key !== '' || Boolean(this.data.getRows(1)[0]?.dbId);
  }

  /**
   * What the user is told when he has finished in vain. If he finishes again, a transaction is saved once; a process
   * may run twice where the server has forgotten the first run.
   */
  get outcome(): string {
    if (!this.isOutcomeUnknown) return 'Not sent';
    return this.kind === 'process' ? 'It may have been carried out: please look first' : 'It may have been saved';
  }

  /** Gets the object's metadata, and the first form where none is at hand yet. */
  open(): Promise<boolean> {
    return this.steps.do('open', async () => {
      const { data, details, key, kind, mode, objName, server, start, way } = this;
      const owner = { objName, objType: start.entry.objType, editor: kind, keyValue: key, editFlag: mode };
      // The user has been told.
      if (!(await createNewWizardObjDetails(owner))) throw new SuiteFailure('errors');
      if (this.isOpen) {
        await server.catchUp();
        return way.arrive();
      }
      const formNo = this.getStartForm();
      const parameters = { EDIT_FLAG: mode, PKVLAUE: key && `${key}:` };
      await way.show(formNo, await server.ask({ action: 'FIRST_CALL', formNo, parameters }));
      const lock = mode === 'E' && details.getLockMessage(data.getRows(1)[0]?.values ?? {});
      if (lock) throw new Error(lock);
      this.isOpen = true;
      if (mode === 'E' && !server.isAlone) void server.populateAttachmentData(formNo);
    });
  }

  /** A wizard that was opened from outside may begin elsewhere. */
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
    return this.steps.run('finish', async () => {
      const finished = await finish(this);
      this.key = finished.tranId;
      this.isChanged = false;
      objectNews.emit('saved', { objName: this.objName, key: this.key, rows: finished.rows });
      if (this.key) void followSavedRecord(this.objName);
      return finished;
    });
  }

  /** The editor closes. */
  end(): void {
    this.events.emit('end', this);
    this.fields.moveOn();
    if (this.offline && !this.isLaidAside) closeOffline(this.offline);
  }
}
