import { getRandomNumber, VeltoGlobal } from '../../base/index.ts';
import { readFieldId, type DocumentEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { addCachingKeyToLocalStorage, type MVeltoOffline } from '../../offline/index.ts';
import type { DoneEvent, PluginOptions } from '../../plugins/index.ts';
import { InputField, type FieldSettings } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

interface AttachmentSettings extends FieldSettings {
  transaction: OpenTransaction;
  /** Whether the field stands in a cell of a table, where everything is smaller. */
  isCell?: boolean;
}

/**
 * The documents of a row. The field's value is the reference id under which the suite keeps them; the documents of a
 * saved record may be kept under its key. A new record gets a reference id with its first document, and so does a line.
 */
export class AttachmentField extends InputField<HTMLDivElement, AttachmentSettings> {
  private readonly refId: string;

  constructor(settings: AttachmentSettings) {
    super(h('div', { tabindex: -1, role: 'group' }), settings, 'custom');
    this.control.ariaLabel = settings.label ?? 'Documents';
    this.refId = this.value || this.recordKey || `R${getRandomNumber().toString(36)}`;
    void this.fill();
  }

  /** Key of the saved record. It is empty on all forms but the first, because their rows are lines of the record. */
  private get recordKey(): string {
    return readFieldId(this.fieldId)?.formNo === 1 ? this.settings.transaction.key : '';
  }

  protected override read(): string {
    return this.settings.host.getValue(this.fieldId);
  }
  protected override show(): void {}

  /** Draws the documents. Their code is loaded when the first form needs it. */
  private async fill(): Promise<void> {
    try {
      const { AttachmentsPlugin } = await import('../../plugins/attachments/index.ts');
      if (this.disposed) return;
      const { transaction, readOnly } = this.settings;
      const plugin = new AttachmentsPlugin();
      plugin.init(this.getOptions());
      plugin.setEditTableMode(this.settings.isCell === true);
      if (transaction.offline) plugin.setOffline(true, this.noteCachingId(transaction.offline));
      plugin.addHandler({
        onDone: (event) => this.onDone(event),
        onViewed: (document, since) => this.onViewed(document, since),
      });
      this.onDispose(() => plugin.dispose());
      // Documents are loaded only if the server has some. It has none of a new record that the device keeps.
      const hasNoneYet = this.value ? !transaction.key && transaction.offline : !this.recordKey;
      const part = readOnly ? plugin.getViewUI() : hasNoneYet ? plugin.getAddUI() : plugin.getEditUI();
      this.control.replaceChildren(part.element);
    } catch (error) {
      tellFailure(error);
    }
  }

  private getOptions(): PluginOptions {
    const { objName, details } = this.settings.transaction;
    const { refSeries = '', minAttachments, maxAttachments, removeDeleted } = details.object ?? {};
    return {
      OBJ_NAME: objName,
      REF_SERIES: refSeries,
      REF_ID: this.refId,
      IS_HOSTED_MODE: VeltoGlobal.getInstance().isHostedMode(),
      PLUGIN_MODE: 'AUTO', // the user chooses one of the suite's types of documents
      MIN_REQUIRED: Number(minAttachments) || 0,
      MAX_ALLOWED: Number(maxAttachments) || 0,
      REMOVE_DELETED: removeDeleted === 'N' ? 'N' : 'Y',
    };
  }

  /** Notes the id under which new files wait on the device, so that they are sent with the transaction. */
  private noteCachingId({ cachingId, editorId, objName }: MVeltoOffline): string {
    addCachingKeyToLocalStorage(cachingId, objName, editorId);
    return cachingId;
  }

  /** Reports how long a read-only document was open. On a card such documents are the content. */
  private onViewed({ id, name, fileType }: DocumentEntry, openedAt: number): void {
    if (!this.settings.readOnly) return;
    const { formNo, domId } = readFieldId(this.fieldId)!;
    const now = Date.now();
    const viewing = {
      DOC_ID: id,
      DOC_NAME: name,
      FILE_TYPE: fileType,
      START_TIME: openedAt,
      END_TIME: now,
      TOTAL_TIME: now - openedAt,
    };
    this.settings.transaction.selection.reportUsage(formNo, domId, [viewing]);
  }

  private onDone({ action, cameraText }: DoneEvent): void {
    const { host, transaction } = this.settings;
    // Aborting the transaction also deletes its waiting files, so the user must be asked first.
    if (transaction.offline && (action === 'ADD' || action === 'REPLACE')) transaction.isChanged = true;
    // Documents under the record's key need no reference id in the field.
    if (action !== 'DELETE' && !this.value && this.refId !== this.recordKey) host.setValue(this.fieldId, this.refId);
    // The object's script may fill fields with what the assistant's camera has seen.
    const field = cameraText && readFieldId(this.fieldId);
    if (field)
      transaction.fields.runObjectScript({
        field: { ...field, name: '' },
        action: 'tesselSenseCamera',
        value: cameraText,
      });
  }
}
