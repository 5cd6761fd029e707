import { Events } from '../../base/index.ts';
import { expectNoRefusal, wizardServlet } from '../../contract/index.ts';
import { h, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { askSuite, SuiteFailure } from '../../net/index.ts';
import './inputs.css';

interface UploadSettings {
  objName: string;
  /** Returns the id by which the server knows the open editor. */
  getEditorId(): Promise<string>;
  /**
   * Runs `send`, which sends the chosen document. If it rejects, the user sees the message. The signal aborts when he
   * no longer wants to wait: then `send` tells him that the document is missing, and does not reject.
   */
  run(send: (signal: AbortSignal) => Promise<void>): void;
}

/** A file field. It sends the chosen document to the server, for the object's open editor. */
export class UploadField extends Widget {
  /** `complete` has the server's answer to a document that it has accepted. */
  readonly events = new Events<{ complete: string }>();
  private readonly chooser = h('input', { type: 'file', name: 'fileUpload', 'aria-label': 'Document' });
  private readonly note = h('span', { role: 'status' });

  constructor(private readonly settings: UploadSettings) {
    super(h('div', { class: 'uploadField' }));
    this.element.append(this.chooser, this.note);
    this.chooser.addEventListener('change', () => {
      const file = this.chooser.files?.[0];
      if (file) settings.run((signal) => this.send(file, signal));
    });
  }

  private async send(file: File, signal: AbortSignal): Promise<void> {
    const { objName, getEditorId } = this.settings;
    const form = new FormData();
    form.append('fileUpload', file);
    this.show('Sending…', true);
    try {
      const parameters = { ACTION: 'UPLOAD_DOCUMENT', OBJ_NAME: objName, EDITOR_ID: await getEditorId() };
      const answer = await askSuite({ servlet: wizardServlet, parameters, form, quiet: true, signal });
      expectNoRefusal(answer);
      this.show(`${file.name} is sent`);
      this.events.emit('complete', answer);
    } catch (error) {
      this.show('');
      if (!signal.aborted) {
        const isRefused = error instanceof SuiteFailure && error.reason === 'errors';
        throw new Error(isRefused ? `${file.name} was not taken: ${error.message}` : `${file.name} could not be sent.`);
      }
      // A user who has closed the page wants no document.
      if (!this.disposed) void VeltoAlertBox.getInstance().showAlert(`${file.name} was not sent, and is missing.`);
    } finally {
      // The same document may be chosen once more.
      this.chooser.value = '';
    }
  }

  private show(note: string, busy = false): void {
    this.note.textContent = note;
    this.chooser.disabled = busy;
    this.element.classList.toggle('busy', busy);
  }
}
