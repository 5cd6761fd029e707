import { Events, isTrue, VeltoGlobal } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { FormDataMap, isObjOfflineEnabled, ObjDetails, type EditorKind } from '../../objects/index.ts';
import { MVeltoOffline } from '../../offline/index.ts';
import type { MissingAnswers } from '../../transactions/index.ts';
import type { EditorMode, EditorStart, TransactionNews } from './types.ts';
import { newEditorId } from './request.ts';
import { OpenPages } from './open-pages.ts';

/** Kinds of editors by the object's type. All other types are wizards. */
const kindsByType: Record<string, EditorKind> = { T: 'trans', P: 'process' };

/** Whether transactions of the menu entry may be saved on the device. Pages that the server hosts store nothing. */
const maySaveOnDevice = ({ objName, isOfflineEnabled }: MenuEntry): boolean =>
  !VeltoGlobal.getInstance().isHostedMode() && (isTrue(isOfflineEnabled) || isObjOfflineEnabled(objName));

/** The entered rows of a transaction and its open pages. All parts of an `OpenTransaction` share them. */
export class TransactionState {
  readonly events = new Events<TransactionNews>();
  readonly objName: string;
  /** "trans": rows are edited one by one. "wizard": the user chooses among rows. "process": then work follows. */
  readonly kind: EditorKind;
  readonly mode: EditorMode;
  /** The device keeps the transaction and its files under this id. The server knows it by `server.editorId`. */
  readonly editorId: string;
  /** The transaction as it is saved on the device; null for one that needs the server. */
  readonly offline: MVeltoOffline | null;
  /** The record's key, its values joined by ":"; empty until a new one is saved. */
  key: string;
  private hasChanges = false;

  /** Rows of all forms. Pages read them; they set values through `fields`. */
  readonly data = new FormDataMap((formNo) => this.details.getForm(formNo)?.parentKeyCol);
  readonly pages = new OpenPages(this.data, this.events, () => this.missingAnswers);

  constructor(readonly start: EditorStart) {
    const { entry, mode, key = '', waiting, editorId } = start;
    this.objName = entry.objName;
    this.kind = kindsByType[entry.objType.trim().toUpperCase()] ?? 'wizard';
    this.mode = mode;
    this.key = key;
    this.editorId = waiting?.editorId || editorId || newEditorId();
    const isForDevice = mode !== 'V' && maySaveOnDevice(entry);
    this.offline = isForDevice ? (waiting ?? new MVeltoOffline(this.objName, this.editorId)) : null;
    if (waiting) this.loadRows(waiting);
    this.hasChanges = waiting?.isUnfinished ?? false;
  }

  private loadRows(waiting: MVeltoOffline): void {
    // A page with a number such as "3.1" has no rows.
    const formNos = [...waiting.forms.keys()].map(Number).filter(Number.isInteger);
    for (const formNo of formNos) this.data.restoreRows(formNo, waiting.getRows(formNo));
  }

  /** Questions to the server that have no answer yet. */
  get missingAnswers(): MissingAnswers {
    return [];
  }

  /** Whether something was entered that is not saved. */
  get isChanged(): boolean {
    return this.hasChanges;
  }
  set isChanged(isChanged: boolean) {
    this.hasChanges = isChanged;
    this.events.emit('changed', isChanged);
  }

  /**
   * Forms, layouts, lookups, actions and links of the object. An open transaction keeps its own, whatever the server
   * answers later.
   */
  get details(): ObjDetails {
    return this.ownDetails ?? ObjDetails.of(this.objName);
  }
  protected ownDetails: ObjDetails | null = null;
  /** Whether the transaction is only viewed. */
  get isReadOnly(): boolean {
    return this.mode === 'V';
  }
  /** Whether the server's database already has the record. */
  get isInDatabase(): boolean {
    return this.key !== '' || Boolean(this.data.getRows(1)[0]?.dbId);
  }
}
