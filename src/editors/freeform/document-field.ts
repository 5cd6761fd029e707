import { h } from '../../kit/index.ts';
import { InputField, UploadField, type FieldSettings } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** A document that goes to the suite as soon as it is chosen. The value is the name that the suite gives it. */
export class DocumentField extends InputField<HTMLOutputElement> {
  constructor(settings: FieldSettings, { fields, objName, server }: OpenTransaction) {
    super(h('output', {}), settings, 'custom');
    if (settings.readOnly) return;
    const upload = new UploadField({
      objName,
      async getEditorId() {
        // After work without a network, the server does not know the transaction yet.
        await server.ensureUpToDate(true);
        return server.editorId;
      },
      // The document belongs to the record: steps wait until it is there.
      run: (send) => void fields.run(this.fieldId, 'upload', send),
    });
    upload.events.on('complete', (name) => {
      // The page may have been drawn anew, with another input for the field.
      if (this.disposed) fields.fill({ [this.fieldId]: name.trim() });
      else this.enter(name.trim());
    });
    this.onDispose(() => upload.dispose());
    this.element.append(upload.element);
  }

  protected override read(): string {
    return this.control.value;
  }
  protected override show(value: string): void {
    this.control.value = value;
  }
}
