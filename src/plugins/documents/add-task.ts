import { messageOf } from '../../base/index.ts';
import {
  blankDocument,
  expectNoRefusal,
  SuiteFailure,
  type DocumentEntry,
  type DocumentLink,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import {
  FileUploader,
  findNewDocument,
  isLocalId,
  PickedFile,
  readDataUrl,
  throwIfServerError,
  unconfirmedUpload,
  uploadIdOf,
  wrapFile,
  type DoneEvent,
  type SentDetails,
  type FileWrapper,
  type PluginOptions,
  type Surroundings,
} from '../core/index.ts';
import { writeFields } from './fields.ts';
import type { RecordDocuments } from './record-documents.ts';
import type { ChosenFile, Selection } from './selection.ts';

const detailsOf = (chosen: ChosenFile, docType: string, { DOC_LINK_OPT: link = '' }: PluginOptions): SentDetails => ({
  docType,
  description: chosen.description.trim(),
  metadata: writeFields(chosen.fields),
  expiresOn: chosen.expiresOn,
  mayDownload: chosen.mayDownload,
  linkOption: link.trim(),
});

/** Adds documents of one type to a record: sends their files to the server, or stores them on the device to wait. */
export class AddTask {
  private uploader: FileUploader | null = null;

  constructor(
    readonly documents: RecordDocuments,
    readonly options: PluginOptions,
    readonly docType: string,
    /** Document that the new one replaces; null when one is added. */
    readonly replaced: DocumentEntry | null,
    /**
     * Decides whether new files are sent or wait. It is called each time, because the network may have changed.
     *
     * - An id: the files wait with this transaction.
     * - The empty text: they wait without a transaction.
     * - Null: they are sent at once.
     */
    private readonly findCachingId: () => string | null,
    private readonly done: (event: DoneEvent) => void,
  ) {}

  private get surroundings(): Surroundings {
    return this.documents.surroundings;
  }

  /** Stops sending. Files that have not been sent stay chosen. */
  stop(): void {
    this.uploader?.abort();
  }

  /**
   * Sends the chosen files, or stores them to wait. Each added file leaves the selection. One that failed stays there,
   * with its error.
   */
  async send(selection: Selection): Promise<void> {
    const files = [...selection.files];
    const isPicture = this.options.IS_PROFILE_IMAGE;
    this.throwIfOffline();
    const cachingId = isPicture ? null : this.findCachingId();
    for (const chosen of files) Object.assign(chosen, { fault: '', progress: 0 });
    selection.emitChange();
    if (isPicture) return this.sendPicture(files[0]!, selection);
    if (cachingId === null) return this.upload(files, selection);
    // Documents that the server already has are linked to the record now. Only new files wait.
    await this.upload(
      files.filter(({ file }) => file.docId),
      selection,
    );
    await this.storeOnDevice(
      files.filter(({ file }) => !file.docId),
      selection,
      cachingId,
    );
  }

  /** Throws if the task replaces a document on the server and there is no network. */
  throwIfOffline(): void {
    if (this.replaced && !isLocalId(this.replaced.id) && this.surroundings.isOffline())
      throw new SuiteFailure('network', { words: true });
  }

  /**
   * Stores the files with their transaction, because the sign-in closes the popup. They are there when the transaction
   * is opened again. Files for a saved record are not stored: the next sync would send them, although the user has not
   * pressed Done.
   */
  async saveBeforeSignIn(selection: Selection): Promise<void> {
    const cachingId = this.findCachingId();
    if (cachingId !== null) await this.storeOnDevice([...selection.files], selection, cachingId);
  }

  /** Sends the user's own picture, which belongs to no record. */
  private async sendPicture(chosen: ChosenFile, selection: Selection): Promise<void> {
    const { file } = chosen;
    try {
      const fileUrl = await sendProfileImage(file, this.surroundings);
      selection.clear();
      const { name: fileName, fileType } = file;
      const event = { docId: '', previousId: '', docType: this.docType, fileName, fileType, fileUrl, document: null };
      this.done({ ...event, action: 'ADD' });
    } catch (error) {
      this.markFailed(chosen, selection, error);
    }
  }

  /** Stores files to wait. Only called where the surroundings have `waiting`. */
  private async storeOnDevice(files: ChosenFile[], selection: Selection, cachingId: string): Promise<void> {
    for (const chosen of files) {
      try {
        const details = detailsOf(chosen, this.docType, this.options);
        const id = await this.surroundings.store.waiting!.add(chosen.file, this.documents.record, details, cachingId);
        const { name, fileType } = chosen.file;
        await this.finishFile(chosen, selection, {
          ...blankDocument,
          id,
          name,
          fileType,
          ...details,
        });
      } catch (error) {
        this.markFailed(chosen, selection, error);
      }
    }
  }

  private markFailed(chosen: ChosenFile, selection: Selection, error: unknown): void {
    Object.assign(chosen, { fault: messageOf(error), progress: -1 });
    selection.emitChange();
  }

  private async upload(files: ChosenFile[], selection: Selection): Promise<void> {
    const byFile = new Map(files.map((chosen) => [chosen.file, chosen]));
    const uploader = (this.uploader = new FileUploader(this.surroundings, {
      progress: (file, percent) => {
        byFile.get(file)!.progress = percent;
        selection.emitChange();
      },
      done: async (file, answer) => this.finishFile(byFile.get(file)!, selection, await this.findAdded(file, answer)),
    }));
    const summary = await uploader.run(files.map((chosen) => this.wrap(chosen)));
    const failed: typeof summary.failed = [];
    for (const failure of summary.failed) {
      // A file may have arrived although the answer got lost. Sent again, it would be there twice.
      const isLost = failure.cause instanceof SuiteFailure && ['network', 'unclear'].includes(failure.cause.reason);
      const arrived = isLost && (await this.documents.findUnlisted(failure.file.name).catch(() => null));
      if (arrived) await this.finishFile(byFile.get(failure.file)!, selection, arrived);
      else failed.push(failure);
    }
    const unsent = failed.map(({ file }) => byFile.get(file)!);
    // If the session has ended, the sign-in closes the popup. So the files are stored, and sent afterwards.
    const isSignedOut = failed.some(({ cause }) => cause instanceof SuiteFailure && cause.reason === 'session');
    const canWait = this.surroundings.store.waiting && !this.options.IS_HOSTED_MODE;
    if (isSignedOut && canWait) return this.storeOnDevice(unsent, selection, '');
    unsent.forEach((chosen, index) => this.markFailed(chosen, selection, failed[index]!.error));
  }

  /** Finds the document that an upload has made. If the answer names none, the record's list on the server may. */
  private async findAdded({ name, docId }: PickedFile, answer: string): Promise<DocumentEntry> {
    const document = findNewDocument(answer) ?? (await this.documents.findUnlisted(name));
    if (document) return document;
    if (!docId) throw new Error(answer.trim() ? 'Doc id is null.' : unconfirmedUpload);
    // A document of the library keeps its id, so the suite need not name it.
    const sentence = expectNoRefusal(answer);
    if (sentence) void VeltoAlertBox.getInstance().showAlert(sentence);
    return { ...blankDocument, id: docId };
  }

  private wrap(chosen: ChosenFile): FileWrapper {
    const { file } = chosen;
    const { record } = this.documents;
    const details = detailsOf(chosen, this.docType, this.options);
    if (!file.docId) return wrapFile(file, uploadIdOf(file), record, details);
    const data: DocumentLink = {
      docId: file.docId,
      refSer: record.refSeries,
      refId: record.refId,
      documentType: details.docType,
      fileType: file.fileType,
      fileName: file.name,
      refDescr: details.description || file.name,
    };
    const upload = { ACTION: 'SAVE_TRAN_LIKN', data: JSON.stringify(data) };
    return { file, upload, commit: null };
  }

  private async finishFile(chosen: ChosenFile, selection: Selection, document: DocumentEntry): Promise<void> {
    const { file } = chosen;
    const readPicture = async () =>
      file.docId ? this.documents.addressOf(document) : readDataUrl(await file.read()).catch(() => null);
    const fileUrl = file.isImage ? await readPicture() : null;
    selection.remove(chosen);
    await this.addToRecord({ ...document, name: file.name, fileType: file.fileType }, fileUrl, chosen.cameraText);
    await file.removeFromDevice().catch(() => {});
  }

  /**
   * Adds a document to the record and reports it. If the one that it replaces cannot be removed, the record has both,
   * and the new one counts as added.
   */
  async addToRecord(document: DocumentEntry, fileUrl: string | null, cameraText = ''): Promise<void> {
    const entry = { ...document, docType: document.docType || this.docType };
    let previousId = '';
    try {
      if (this.replaced) await this.documents.replace(this.replaced.id, entry);
      else await this.documents.add(entry);
      previousId = this.replaced?.id ?? '';
    } catch (error) {
      this.surroundings.showError(error);
    }
    this.done({
      action: previousId ? 'REPLACE' : 'ADD',
      docId: entry.id,
      previousId,
      docType: this.docType,
      fileName: entry.name,
      fileType: entry.fileType,
      fileUrl,
      document: entry,
      ...(cameraText && { cameraText }),
    });
  }

  /** Fills in the fields of the document type with the values that the server reads from the file. */
  async extract({ file, fields }: ChosenFile): Promise<void> {
    const { objName, refSeries, refId } = this.documents.record;
    const form = new FormData();
    form.append('file', await file.read(), file.name);
    const answer = await this.surroundings.ask({
      servlet: this.documents.servlet,
      parameters: {
        ACTION: 'EXTRACT_SELECTED_DOCUMENT',
        isStoreUserImg: 'false',
        FILE_NAME: file.name,
        REF_SER: refSeries,
        REF_ID: refId,
        OBJ_NAME: objName,
        DOCUMENT_TYPE: this.docType,
        FILE_TYPE: file.fileType,
        // The suite wants the type under this name, too.
        FILE_TYPE11: file.fileType,
      },
      form,
      quiet: true,
    });
    const values = JSON.parse(throwIfServerError(answer) || '{}') as Record<string, unknown>;
    // Values that the user has typed meanwhile stay.
    for (const [name, value] of Object.entries(values)) fields[name] ||= String(value ?? '');
  }
}

/** Sends a user's picture as a PNG file that is named after him, and returns its data URL. */
async function sendProfileImage(file: PickedFile, surroundings: Surroundings): Promise<string> {
  const picture = await createImageBitmap(await file.read());
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: picture.width, height: picture.height });
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  const sent = PickedFile.fromContent(content!, `${surroundings.userId()}.png`);
  const request = { ACTION: 'UPLOAD_PROFILE_IMG', UPLOAD_ID: sent.id };
  const upload = { ...request, isStoreUserImg: 'false' };
  const { failed } = await new FileUploader(surroundings, { done: (_, answer) => void expectNoRefusal(answer) }).run([
    { file: sent, upload, commit: { ...request, isStoreUserImg: 'true' } },
  ]);
  if (failed[0]) throw new Error(`Fail to upload profile image.\n${failed[0].error}`);
  return canvas.toDataURL('image/png');
}
