/*
 * Hosts a bundle component as a full screen and connects it with the rest of the app. The
 * constructor gives the loader the transaction as text parameters and a listener; entering the
 * screen then opens the component. What the component reports comes back as form events: a save is
 * passed on as news about the object, a close leaves the screen. One editor id per instance names
 * the transaction both to the component and in the object that the screen shows.
 */
import { exportToWindow, VeltoConstants, VeltoGlobal, type AppScreen, type ShownObject } from '../../base/index.ts';
import { ComponentElement, ComponentLoader } from '../../bridges/bundle/index.ts';
import type { FormEvent, LocalChange } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { objectNews, type ObjDetails } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { findLocalChanges, newEditorId, type EditorStart } from '../transaction/index.ts';
import { loadScopeScript, removeScopeScript } from './scope-scripts.ts';

/** The screen of a transaction whose forms a component of the bundle shows. The component asks the server itself. */
export class ComponentForm extends WallToWallPanel {
  override readonly isWide = true;
  private readonly component: ComponentElement;
  private readonly editorId = newEditorId();

  constructor(
    private readonly start: EditorStart,
    details: ObjDetails,
    parent: AppScreen | null,
    isViewOnly: boolean,
  ) {
    super(start.entry.title || (details.object?.title ?? ''), parent);
    const { objName } = start.entry;
    const loader = new ComponentLoader(details.object!.component, `${objName}_form`);
    loader.parameters = this.describe(details);
    loader.listener = (event) => this.handleFormEvent(event as FormEvent);
    this.component = new ComponentElement(loader);
    const panel = this.addToContent(new Panel(h('div', { id: `main-flow-container_${objName}` })));
    panel.element.style.height = '100%';
    panel.add(this.component);
    if (start.mode === 'V' && !isViewOnly && details.may('E'))
      this.setHeader(this.createHeaderButton('Edit', 'editButtonIcon', () => this.edit(details)));
    void loadScopeScript(objName, false);
    // Tied to disposal, not to close(), because edit() replaces the screen without closing it.
    this.onDispose(() => removeScopeScript(objName));
  }

  get object(): ShownObject {
    const { entry, mode } = this.start;
    return { objName: entry.objName, objType: entry.objType.toUpperCase(), editorId: this.editorId, mode };
  }
  get isUnsaved(): boolean {
    return this.component.isUnsaved;
  }

  /** Describes the transaction to the component, with all values as texts. */
  private describe({ object, forms }: ObjDetails): Record<string, string> {
    // A record that is not yet there has no key and is described with an empty one. One trailing
    // colon is cut off further down: 'SO-1140:' becomes 'SO-1140'.
    const { entry, mode, key = '' } = this.start;
    return {
      showHeader: 'true',
      userID: VeltoConstants.userId,
      OBJ_NAME: entry.objName,
      STARTFORM: object?.startForm || '1',
      OBJ_CTX: '1',
      EDIT_FLAG: mode,
      EDITOR_ID: this.editorId,
      ACTION: 'FIRST_CALL_BROWSER',
      EDITOR: 'MobEditor',
      dummyInt: String(Date.now()),
      Caller: VeltoGlobal.getInstance().loginMode,
      PK_VALUES: key.trim().replace(/:$/, ''),
      NO_OF_FORMS: String(forms.length),
      CORE_MDL_ID: this.editorId,
      REQ_PARAM_STR: '',
      DEFAULT_EDITOR: 'true',
      RTEURN_TYPE: 'json', // the suite's own spelling
      REF_SER: object?.refSeries ?? '',
      OBJ_TYPE: entry.objType.toUpperCase(),
    };
  }

  /** Opens the record again, to be edited. */
  private edit(details: ObjDetails): void {
    // Disposed first, since the new screen loads the scope script of the same objName in its
    // constructor. In the other order the old screen's removal would follow that load.
    this.dispose();
    new ComponentForm({ ...this.start, mode: 'E' }, details, this.parent, false).enter();
  }

  override enter(): void {
    super.enter();
    exportToWindow({ runLocalItemChange: async (change: LocalChange) => findLocalChanges(change) });
    void this.component.open();
  }

  /** Closes the form. Its list shows what the server has now: a save may have arrived although its answer got lost. */
  override close(): void {
    const { mode, entry } = this.start;
    super.close();
    // Key and rows stay empty because this screen does not know what was saved. Viewing changes
    // nothing, so mode 'V' sends no news.
    if (mode !== 'V') objectNews.emit('saved', { objName: entry.objName, key: '', rows: [] });
  }

  override onBack(): void {
    // The component decides: the screen closes only once its answer arrives and is true.
    void this.component.mayGoBack().then((mayGo) => mayGo && this.close());
  }

  private handleFormEvent({ id, value = '' }: FormEvent): void {
    if (id === 'saved') objectNews.emit('saved', { objName: this.start.entry.objName, key: value, rows: [] });
    else if (id === 'close') this.close();
  }
}
