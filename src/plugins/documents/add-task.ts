import { messageOf } from '../../base/index.ts';
import { blankDocument, SuiteFailure, type DocumentEntry, type DocumentLink } from '../../contract/index.ts';
import {
  FileUploader,
  isLocalId,
  PickedFile,
  readDataUrl,
  readNewDocument,
  refuseServerError,
  uploadIdOf,
  wrapFile,
  type DoneEvent,
  type FileDetails,
  type FileWrapper,
  type PluginOptions,
  type Surroundings,
} from '../core/index.ts';
import { writeFields } from './fields.ts';
import type { RecordDocuments } from './record-documents.ts';
import type { Chosen, Selection } from './selection.ts';

const detailsOf = (chosen: Chosen, docType: string): FileDetails => ({
  docType,
  description: chosen.description.trim(),
  metadata: writeFields(chosen.fields),
  expiresOn: chosen.expiresOn,
  mayDownload: chosen.mayDownload,
});

/** New documents on their way to a record: to the server, or into the device's cache until there is a network. */
export class AddTask {
  private uploader: FileUploader | null = null;

  constructor(
    readonly documents: RecordDocuments,
    readonly options: PluginOptions,
    readonly docType: string,
    /** Document whose place the new one takes. */
    readonly replaced: DocumentEntry | null,
    /**
     * Gives the id of the transaction with which the files wait, the empty text when they wait without one, or null to
     * send them at once. Called for each sending, because the network may have changed.
     */
    private readonly findCachingId: () => string | null,
    private readonly done: (event: DoneEvent) => void,
  ) {}

  private get surroundings(): Surroundings {
    return this.documents.surroundings;
  }

  /** Stops the file on its way and those behind it; they stay chosen. */
  stop(): void {
    this.uploader?.abort();
  }

  /** Files that have arrived leave the selection. What failed stays, with the reason beside it. */
  async send(selection: Selection): Promise<void> {
    const files = [...selection.files];
    const isPicture = this.options.IS_PROFILE_IMAGE;
    this.refuseWithoutNetwork();
    const cachingId = isPicture ? null : this.findCachingId();
    for (const chosen of files) Object.assign(chosen, { fault: '', progress: 0 });
    selection.changed();
    if (isPicture) return this.sendPicture(files[0]!, selection);
    if (cachingId === null) return this.upload(files, selection);
    // Documents of the suite are linked at once, under the id that the files will have.
    await this.upload(
      files.filter(({ file }) => file.docId),
      selection,
    );
    await this.keep(
      files.filter(({ file }) => !file.docId),
      selection,
      cachingId,
    );
  }

  /** A document that the server has can only be replaced there. */
  refuseWithoutNetwork(): void {
    if (this.replaced && !isLocalId(this.replaced.id) && this.surroundings.isOffline())
      throw new SuiteFailure('network', { words: true });
  }

  /**
   * Stores the files with their transaction, so that they are there when it is opened again. Files of a saved record
   * are not sent before the user asks for it.
   */
  async keepWithTransaction(selection: Selection): Promise<void> {
    const cachingId = this.findCachingId();
    if (cachingId !== null) await this.keep([...selection.files], selection, cachingId);
  }

  /** The user's own picture: it belongs to no record. */
  private async sendPicture(chosen: Chosen, selection: Selection): Promise<void> {
    const { file } = chosen;
    try {
      const fileUrl = await sendProfileImage(file, this.surroundings);
      selection.clear();
      const { name: fileName, fileType } = file;
      const event = { docId: '', previousId: '', docType: this.docType, fileName, fileType, fileUrl, document: null };
      this.done({ ...event, action: 'ADD' });
    } catch (error) {
      this.refuse(chosen, selection, error);
    }
  }

  private async keep(files: Chosen[], selection: Selection, cachingId: string): Promise<void> {
    for (const chosen of files) {
      try {
        const details = detailsOf(chosen, this.docType);
        const id = await this.surroundings.store.waiting!.add(chosen.file, this.documents.place, details, cachingId);
        const { name, fileType } = chosen.file;
        await this.finish(chosen, selection, {
          ...blankDocument,
          id,
          name,
          fileType,
          ...details,
        });
      } catch (error) {
        this.refuse(chosen, selection, error);
      }
    }
  }

  private refuse(chosen: Chosen, selection: Selection, error: unknown): void {
    Object.assign(chosen, { fault: messageOf(error), progress: -1 });
    selection.changed();
  }

  private async upload(files: Chosen[], selection: Selection): Promise<void> {
    const byFile = new Map(files.map((chosen) => [chosen.file, chosen]));
    const uploader = (this.uploader = new FileUploader(this.surroundings, {
      progress: (file, percent) => {
        byFile.get(file)!.progress = percent;
        selection.changed();
      },
      done: (file, answer) => this.finish(byFile.get(file)!, selection, readNewDocument(answer)),
    }));
    const { failed } = await uploader.run(files.map((chosen) => this.wrap(chosen)));
    const left = failed.map(({ file }) => byFile.get(file)!);
    // Signing in takes the popup away. What was chosen in it goes to the server afterwards.
    const isSignedOut = failed.some(({ cause }) => cause instanceof SuiteFailure && cause.reason === 'session');
    const canWait = this.surroundings.store.waiting && !this.options.IS_HOSTED_MODE;
    if (isSignedOut && canWait) return this.keep(left, selection, '');
    left.forEach((chosen, index) => this.refuse(chosen, selection, failed[index]!.error));
  }

  private wrap(chosen: Chosen): FileWrapper {
    const { file } = chosen;
    const { place } = this.documents;
    const details = detailsOf(chosen, this.docType);
    if (!file.docId) {
      const wrapped = wrapFile(file, uploadIdOf(file), place, details);
      const { DOC_LINK_OPT: link } = this.options;
      return link ? { ...wrapped, commit: { ...wrapped.commit, DOC_LINK_OPT: link.trim() } } : wrapped;
    }
    const data: DocumentLink = {
      docId: file.docId,
      refSer: place.refSeries,
      refId: place.refId,
      documentType: details.docType,
      fileType: file.fileType,
      fileName: file.name,
      refDescr: details.description || file.name,
    };
    const upload = { ACTION: 'SAVE_TRAN_LIKN', OBJ_NAME: place.objName, data: JSON.stringify(data) };
    return { file, upload, commit: null };
  }

  private async finish(chosen: Chosen, selection: Selection, document: DocumentEntry): Promise<void> {
    const { file } = chosen;
    const readPicture = async () =>
      file.docId ? this.documents.addressOf(document) : readDataUrl(await file.read()).catch(() => null);
    const fileUrl = file.isImage ? await readPicture() : null;
    selection.remove(chosen);
    await this.take({ ...document, name: file.name, fileType: file.fileType }, fileUrl, chosen.seen);
    await file.removeFromDevice().catch(() => {});
  }

  /** Adds the new document to the record, even if the replaced one cannot be removed. */
  async take(document: DocumentEntry, fileUrl: string | null, seen = ''): Promise<void> {
    const entry = { ...document, docType: document.docType || this.docType };
    try {
      if (this.replaced) await this.documents.replace(this.replaced.id, entry);
      else await this.documents.add(entry);
    } catch (error) {
      this.surroundings.tell(error);
    }
    this.done({
      action: this.replaced ? 'REPLACE' : 'ADD',
      docId: entry.id,
      previousId: this.replaced?.id ?? '',
      docType: this.docType,
      fileName: entry.name,
      fileType: entry.fileType,
      fileUrl,
      document: entry,
      ...(seen && { seen }),
    });
  }

  /** Lets the server read the document type's fields from a picture. */
  async extract({ file, fields }: Chosen): Promise<void> {
    const { objName, refSeries, refId } = this.documents.place;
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
      },
      form,
      quiet: true,
    });
    const found = JSON.parse(refuseServerError(answer) || '{}') as Record<string, unknown>;
    // What the user has typed meanwhile stays.
    for (const [name, value] of Object.entries(found)) fields[name] ||= String(value ?? '');
  }
}

/** Sends a user's picture as a PNG file with a fixed name, and gives its data address. */
async function sendProfileImage(file: PickedFile, surroundings: Surroundings): Promise<string> {
  const picture = await createImageBitmap(await file.read());
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: picture.width, height: picture.height });
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  const sent = PickedFile.of(new File([content!], `${surroundings.userId()}.png`, { type: 'image/png' }));
  const request = { ACTION: 'UPLOAD_PROFILE_IMG', UPLOAD_ID: sent.id };
  const upload = { ...request, isStoreUserImg: 'false' };
  const { failed } = await new FileUploader(surroundings).run([
    { file: sent, upload, commit: { ...request, isStoreUserImg: 'true' } },
  ]);
  if (failed[0]) throw new Error(`Fail to upload profile image.\n${failed[0].error}`);
  return canvas.toDataURL('image/png');
}
