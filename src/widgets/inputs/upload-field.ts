import { Events } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite, SuiteFailure } from '../../net/index.ts';
import './inputs.css';

/** A file field. It sends the chosen document to the server, for the object's open editor. */
export class UploadField extends Widget {
  /** `complete` has the server's answer to a document that it has accepted. */
  readonly events = new Events<{ complete: string }>();
  private readonly chooser = h('input', { type: 'file', name: 'fileUpload', 'aria-label': 'Document' });
  private readonly note = h('span', { role: 'status' });

  /** `getEditorId` returns the id by which the server knows the open editor. */
  constructor(
    private readonly objName: string,
    private readonly getEditorId: () => Promise<string>,
  ) {
    super(h('div', { class: 'uploadField' }));
    this.element.append(this.chooser, this.note);
    this.chooser.addEventListener('change', () => void this.submit());
  }

  private async submit(): Promise<void> {
    const file = this.chooser.files?.[0];
    if (!file) return;
    const form = new FormData();
    form.append('fileUpload', file);
    this.show('Sending…', true);
    try {
      const editorId = await this.getEditorId();
      const parameters = { ACTION: 'UPLOAD_DOCUMENT', OBJ_NAME: this.objName, EDITOR_ID: editorId };
      const answer = await askSuite({ servlet: 'RIAWizardHandlerServlet', parameters, form, quiet: true });
      this.show(`${file.name} is sent`);
      this.events.emit('complete', answer);
    } catch (error) {
      const isRefused = error instanceof SuiteFailure && error.reason === 'errors';
      this.show(isRefused ? `${file.name} was not taken: ${error.message}` : `${file.name} could not be sent`);
    }
    // The same document may be chosen once more.
    this.chooser.value = '';
  }

  private show(note: string, busy = false): void {
    this.note.textContent = note;
    this.chooser.disabled = busy;
    this.element.classList.toggle('busy', busy);
  }
}
