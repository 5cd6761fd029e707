import { buildQueryString, Events, VeltoGlobal } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { checkResponse, getHostUrl, plainRequest } from '../../net/index.ts';
import './inputs.css';

/** Chooses a document and sends it to the object's editor. */
export class UploadField extends Widget {
  /** The server's answer to a document that it has taken. */
  readonly events = new Events<{ complete: string }>();
  private readonly chooser = h('input', { type: 'file', name: 'fileUpload', 'aria-label': 'Document' });
  private readonly note = h('span', { role: 'status' });

  constructor(private readonly objName: string) {
    super(h('div', { class: 'uploadField' }));
    this.element.append(this.chooser, this.note);
    this.chooser.addEventListener('change', () => void this.submit());
  }

  private async submit(): Promise<void> {
    const file = this.chooser.files?.[0];
    if (!file) return;
    const { objName } = this;
    const editorId = VeltoGlobal.getInstance().editorIds.get(objName) ?? '';
    const query = buildQueryString(
      Object.entries({ ACTION: 'UPLOAD_DOCUMENT', OBJ_NAME: objName, EDITOR_ID: editorId }),
    );
    const body = new FormData();
    body.append('fileUpload', file);
    this.show('Sending…', true);
    try {
      const answer = await plainRequest('POST', `${getHostUrl()}/tarvex/RIAWizardHandlerServlet?${query}`, { body });
      const taken = answer.status === 200 && checkResponse(answer);
      this.show(taken ? `${file.name} is sent` : `${file.name} was not taken`);
      if (taken) this.events.emit('complete', answer.text);
    } catch {
      this.show(`${file.name} could not be sent`);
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
