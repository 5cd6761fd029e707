import { Events, isTrue, VeltoGlobal } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { FormDataMap, isObjOfflineEnabled, ObjDetails, type EditorKind } from '../../objects/index.ts';
import { MVeltoOffline } from '../../offline/index.ts';
import type { EditorMode, EditorStart, TransactionNews } from './faces.ts';
import { newEditorId } from './request.ts';
import { Way } from './way.ts';

const kinds: Record<string, EditorKind> = { T: 'trans', P: 'process' };

/** Whether a transaction may go on without the server. A page that the server hosts keeps nothing. */
const isWorkedOffline = ({ objName, isOfflineEnabled }: MenuEntry): boolean =>
  !VeltoGlobal.getInstance().isHostedMode() && (isTrue(isOfflineEnabled) || isObjOfflineEnabled(objName));

/** The entered rows of a transaction and its open pages. All parts of the transaction work on this. */
export class TransactionState {
  readonly events = new Events<TransactionNews>();
  readonly objName: string;
  readonly kind: EditorKind;
  readonly mode: EditorMode;
  /** The device keeps the transaction and its files under this id. The server knows it by `server.editorId`. */
  readonly editorId: string;
  /** The transaction as the device keeps it; null for one that needs the server. */
  readonly offline: MVeltoOffline | null;
  /** The record's key, its values joined by ":"; empty until a new one is saved. */
  key: string;
  /** Something was entered that is not saved. */
  isChanged = false;

  /** Rows of all forms. Pages read them; they set values through `fields`. */
  readonly data = new FormDataMap();
  readonly way = new Way(this.data, this.events);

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
  /** Whether the transaction is only viewed. */
  get isReadOnly(): boolean {
    return this.mode === 'V';
  }
  /** Whether the server's database already has the record. */
  get isRecord(): boolean {
    return this.key !== '' || Boolean(this.data.getRows(1)[0]?.dbId);
  }
}
