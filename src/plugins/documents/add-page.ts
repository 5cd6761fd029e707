/*
 * Builds the popup page on which files are gathered for a record and handed to the task that sends
 * them. Picked, dropped, library and drawn files all pass through `addFiles` into the selection,
 * whose change event redraws the rows; a picture from the phone skips this and goes straight to
 * the record. The chosen content type decides which sources are offered and whether a signature
 * area is shown. `isSending` is shared by sending and by saving before a sign-in, and it changes
 * what the header buttons do. Much of the work is asynchronous, so several steps check after
 * waiting whether the page has been disposed.
 */
import { SuiteFailure, type DocumentEntry } from '../../contract/index.ts';
import { h, Panel, VeltoAlertBox } from '../../kit/index.ts';
import { commonIcon, ContentPluginResources } from '../../styles/icons/index.ts';
import { contentTypeText, PickedFile, type ContentType, type Surroundings } from '../core/index.ts';
import type { AddTask } from './add-task.ts';
import { CropPage } from './crop-page.ts';
import { DropZone } from './drop-zone.ts';
import { fieldsOf } from './fields.ts';
import { FileRow } from './file-row.ts';
import type { DocumentPopup, HeaderButton, PopupPage } from './popup.ts';
import { Selection, type ChosenFile } from './selection.ts';
import { Phone } from './phone.ts';
import { SignatureArea } from './signature.ts';
import { hasLibrary, sourcesOf, type Source } from './sources.ts';

/**
 * Sources named here use these pictures unchanged. For other names, `createSource` takes the
 * common icon and adds the class "inverted".
 */
const sourceIcons: Record<string, string> = {
  camera: ContentPluginResources.getCapturePhotoIcon.uri,
  sensecamera: ContentPluginResources.getCapturePhotoIcon.uri,
  gallery: ContentPluginResources.getSelectPhotoIcon.uri,
  library: ContentPluginResources.getContentLibraryIcon.uri,
};

const discard = 'Message : Selected files discarded, continue ?';
const discardDrawing = 'Message : Changes will be discarded, Continue ?';

/** Page where the user chooses files for a record, enters their details and sends them. */
export class AddPage extends Panel implements PopupPage {
  readonly back: HeaderButton;
  private readonly selection = new Selection();
  private readonly typeRow = h('div', {
    class: 'contentFormatContainer',
    role: 'tablist',
    'aria-label': 'Kind of file',
  });
  private readonly triangle = h('span', { class: 'cssUpTriangle', 'aria-hidden': 'true' });
  private readonly sources = h('div', { class: 'attachOptions' });
  private readonly list = this.add(new Panel(h('div', { class: 'chosenFiles', id: 'filePreviewPanel' })));
  /**
   * Keyed by the chosen file object itself, so a row lives exactly as long as `draw` finds that
   * object in the selection.
   */
  private readonly rows = new Map<ChosenFile, FileRow>();
  private signature: SignatureArea | null = null;
  private type: ContentType;
  /**
   * Blocks a second send, turns Done into Stop, and makes Back stop the task instead of leaving
   * the page.
   */
  private isSending = false;
  private readonly phone: Phone;
  /**
   * The promise is kept rather than its result, so changing the type while the answer is pending
   * does not ask again.
   */
  private isPhoneRegistered: Promise<boolean> | undefined;

  constructor(
    private readonly popup: DocumentPopup,
    private readonly task: AddTask,
    /** Content types that the record accepts. "WRITE" is a signature, which the user draws on the page. */
    private readonly types: readonly ContentType[],
    /** Called when the user leaves the page, after he has agreed to lose chosen files. */
    private readonly onBack: () => void,
    /** Called when no chosen file is left to send. */
    private readonly onFinished: () => void,
  ) {
    super(h('div', { class: 'addPage' }));
    this.phone = new Phone(task.documents, task.docType);
    this.onDispose(() => this.phone.dispose());
    this.back = { text: 'Back', run: () => void this.goBack() };
    // With IMAGE and WRITE accepted, three options appear and ANY_TYPE, being last, is chosen at
    // first. With IMAGE alone there is one option, so the row is hidden. With no types the list is
    // empty and the page falls back to ANY_TYPE.
    const offered: ContentType[] = types.length > 1 ? [...types, 'ANY_TYPE'] : [...types];
    this.type = offered.at(-1) ?? 'ANY_TYPE';
    const head = h('div', { id: 'fileTypeAndListOptionsContainer' }, this.typeRow);
    head.hidden = offered.length < 2;
    this.typeRow.append(...offered.map((type) => this.createTypeOption(type)));
    this.element.prepend(head, this.sources);
    this.onDispose(this.selection.events.on('change', () => this.draw()));
    this.onDispose(() => this.selection.clear());
    const zone = new DropZone(this.element, (files) => this.addFiles(files.map((file) => PickedFile.fromPage(file))));
    this.onDispose(() => zone.dispose());
    this.chooseType(this.type);
    this.draw();
  }

  private get surroundings(): Surroundings {
    return this.task.documents.surroundings;
  }

  get title(): string {
    return this.task.docType || 'Documents';
  }

  get done(): HeaderButton | null {
    if (this.isSending) return { text: 'Stop', style: 'plain', run: () => this.task.stop() };
    const hasFailed = this.selection.files.some(({ fault }) => fault);
    return { text: hasFailed ? 'Try again' : 'Done', run: () => void this.send() };
  }

  private createTypeOption(type: ContentType): HTMLElement {
    const text = contentTypeText(type);
    return h(
      'button',
      {
        type: 'button',
        role: 'tab',
        class: `contentTypesContainer tessel-doc_${type.toLowerCase()}`,
        'data-type': type,
        title: text,
        'aria-label': text,
        // Choosing the current type again is ignored, because `chooseType` would replace the
        // signature area and lose the drawing.
        onclick: () => this.type === type || this.chooseType(type),
      },
      h('img', { class: 'contentType contentFormatOption', src: commonIcon(type).uri, alt: '' }),
    );
  }

  private chooseType(type: ContentType): void {
    this.type = type;
    for (const option of this.typeRow.children as HTMLCollectionOf<HTMLElement>) {
      const isChosen = option.dataset.type === type;
      option.ariaSelected = String(isChosen);
      // There is a single triangle element, so appending it here also takes it away from the
      // option chosen before.
      if (isChosen) option.append(this.triangle);
    }
    // If WRITE is accepted along with other types, ANY_TYPE shows the file sources, and the user
    // must choose WRITE itself to draw.
    const isSigned =
      type === 'WRITE' || (type === 'ANY_TYPE' && this.types.includes('WRITE') && this.types.length === 1);
    this.showSignature(isSigned);
    const sources = isSigned ? [] : sourcesOf(type, this.types, this.task.options);
    // The library only joins other sources. While a signature is drawn the list is empty, so it is
    // not offered either.
    if (sources.length && !this.surroundings.isOutsideApp && hasLibrary(this.task.options))
      sources.push({ name: 'library', caption: 'Content Library', pick: () => this.pickFromLibrary() });
    // This also removes a phone button or phone status left from the previous type, so it has to
    // come before `offerPhone`, which appends to the same element.
    this.sources.replaceChildren(...sources.map((source) => this.createSource(source)));
    const takesPhotos = type === 'IMAGE' || (type === 'ANY_TYPE' && this.types.includes('IMAGE'));
    const canAskPhone = this.task.options.IS_HOSTED_MODE && this.surroundings.listenToPhone;
    if (canAskPhone && takesPhotos && !isSigned) void this.offerPhone();
    this.draw();
  }

  /** Offers the user's phone as a camera, because a computer has none at hand. */
  private async offerPhone(): Promise<void> {
    const { type, sources } = this;
    // The registration check takes time. If the user has moved to another type meanwhile, the
    // button would land among sources it does not belong to, so the type is compared with the one
    // at the start.
    if (!(await (this.isPhoneRegistered ??= this.phone.isRegistered())) || this.type !== type || this.disposed) return;
    // Returns no files, because the picture comes later as a document through the callback. The
    // status text takes the place of all sources until the type is chosen anew.
    const pick = async () => {
      const status = h('p', { class: 'phoneStatus', role: 'status' }, 'sending notification,please wait...');
      sources.replaceChildren(status);
      status.textContent = await this.phone.requestPicture((document) => void this.addFromPhone(document));
      return { files: [] };
    };
    sources.append(this.createSource({ name: 'camera', caption: 'Your phone', pick }));
  }

  private async addFromPhone(document: DocumentEntry): Promise<void> {
    // The phone delivers a document entry rather than a file, so it is added to the record
    // directly, without entering the selection.
    await this.task.addToRecord(document, this.task.documents.addressOf(document));
    // Files that the user has already chosen keep the page open; otherwise the phone's picture
    // completes the task.
    if (!this.selection.files.length) this.onFinished();
  }

  private showSignature(isSigned: boolean): void {
    // The old area goes first, together with its drawing, even if the new type shows a signature
    // again.
    this.signature?.dispose();
    this.signature = isSigned ? this.insert(new SignatureArea((error) => this.surroundings.showError(error)), 0) : null;
    // `insert` makes the area a child of the panel; `after` then moves its element to just below
    // the sources.
    if (this.signature) this.sources.after(this.signature.element);
  }

  private createSource(source: Source): HTMLElement {
    const { name, caption } = source;
    const picture = sourceIcons[name] ?? commonIcon(name).uri;
    const isWhite = name in sourceIcons;
    return h(
      'button',
      {
        type: 'button',
        class: 'imageOptionContainer',
        id: `ContntPlg_AttachWgt_${caption.toLowerCase()}`,
        onclick: () => void this.pick(source),
      },
      h(
        'span',
        { class: 'imageOption' },
        h('img', { class: `attachmentOption ${isWhite ? '' : 'inverted'}`, src: picture, alt: '' }),
      ),
      h('span', { class: 'imageOptionLabel' }, caption),
    );
  }

  private async pick(source: Source): Promise<void> {
    try {
      const { files, cameraText } = await source.pick();
      // A source that yields no files needs no special case, since `addFiles` returns at once for
      // an empty list.
      this.addFiles(files, cameraText);
    } catch (error) {
      this.surroundings.showError(error);
    }
  }

  /** Shows the content library instead of this page, until the user has chosen documents there or goes back. */
  private async pickFromLibrary(): Promise<{ files: PickedFile[] }> {
    // Loaded on demand, so the library's code is not needed until someone opens it.
    const { ContentLibraryPlugin } = await import('./content-library.ts');
    if (this.disposed) return { files: [] };
    // The promise settles when the library page calls back, with the chosen files or with null.
    // This page is opened again before the library page is disposed, and the files are added only
    // after that.
    const picked = await new Promise<PickedFile[] | null>((resolve) => {
      const page = new ContentLibraryPlugin(this.task.documents, this.types, (files) => {
        this.popup.open(this);
        page.dispose();
        resolve(files);
      });
      this.popup.open(page);
    });
    // The library is given all accepted types, so the picked documents may not match the type
    // chosen here. With several types, the page therefore switches to ANY_TYPE.
    if (picked?.length && this.types.length > 1) this.chooseType('ANY_TYPE');
    return { files: picked ?? [] };
  }

  /** Adds files. The description that the assistant's camera gives of a picture becomes the document's own. */
  private addFiles(files: PickedFile[], cameraText?: string): void {
    if (!files.length || this.disposed) return;
    const { documents, docType, replaced, options } = this.task;
    // The replaced document makes room for the new one.
    const takesOne = replaced !== null || options.IS_PROFILE_IMAGE;
    // The replaced document no longer counts. With three documents attached, replacing one gives
    // `attached` 2 and `room` 1; without a replacement `attached` is 3 and `room` comes from
    // `roomFor`.
    const attached = documents.countOf(docType) - (replaced ? 1 : 0);
    const limits = {
      types: this.types.length ? this.types : (['ANY_TYPE'] as const),
      restrictions: documents.restrictions,
      room: takesOne ? 1 : documents.roomFor(docType),
      attached,
    };
    // Copied before adding, so that the loop below extracts fields for the new files alone and
    // leaves earlier ones as the user has edited them.
    const earlierFiles = new Set(this.selection.files);
    // A value of "0" for DESCRIPTION_REQUIRED suppresses the default description. The camera's
    // text still takes precedence below, even if it is empty, because `??` only skips null and
    // undefined.
    const description = options.DESCRIPTION_REQUIRED === '0' ? '' : options.REFERENCE_DESCR?.trim();
    const message = this.selection.add(files, limits, cameraText ?? description, cameraText);
    if (message) void VeltoAlertBox.getInstance().showAlert(message);
    const hasFields = fieldsOf(documents.findType(docType)).length > 0;
    // Extraction needs fields to fill in and a server to do it.
    if (!hasFields || this.surroundings.isOffline()) return;
    for (const chosen of this.selection.files)
      if (!earlierFiles.has(chosen) && !chosen.file.docId) void this.extract(chosen);
  }

  /** Lets the server fill in fields from a file's content. If that fails, the user types them. */
  private async extract(chosen: ChosenFile): Promise<void> {
    try {
      await this.task.extract(chosen);
      // The user may have removed the file during the wait, in which case there is no row to
      // update.
      this.rows.get(chosen)?.showDetails();
    } catch (error) {
      // The user did not ask for this, so errors are not shown. But if he must sign in again, the popup closes, so the
      // chosen files are saved.
      if (error instanceof SuiteFailure && error.reason === 'session' && !this.isSending) await this.saveBeforeSignIn();
    }
  }

  private async saveBeforeSignIn(): Promise<void> {
    // Set before the first wait, so that when extractions of several files fail for the same lost
    // session, only the first one saves the selection.
    this.isSending = true;
    await this.task.saveBeforeSignIn(this.selection);
    this.showSending(false);
    if (!this.selection.files.length) this.onFinished();
  }

  /** Draws a row for each new file. Existing rows are only refreshed, because the user may be typing in one. */
  private draw(): void {
    const { files } = this.selection;
    // Rows of removed files go first. Deleting the current entry while iterating over a Map is
    // allowed and skips none of the others.
    for (const [chosen, row] of this.rows)
      if (!files.includes(chosen)) {
        row.dispose();
        this.rows.delete(chosen);
      }
    // Inserting at the file's own index keeps the rows in the order of the selection.
    files.forEach((chosen, index) => {
      const row = this.rows.get(chosen);
      if (row) row.refresh();
      else this.rows.set(chosen, this.list.insert(this.createRow(chosen), index));
    });
    this.element.classList.toggle('hasFiles', files.length > 0);
    this.element.classList.toggle('single', files.length === 1);
    // The header depends on the selection too: one file with a fault turns Done into "Try again".
    this.popup.refresh();
  }

  private createRow(chosen: ChosenFile): FileRow {
    const { documents, docType, options } = this.task;
    const hasDescription = options.DESCRIPTION_REQUIRED !== '0';
    return new FileRow(chosen, documents, docType, hasDescription, {
      remove: () => this.selection.remove(chosen),
      crop: () => this.crop(chosen),
    });
  }

  private crop(chosen: ChosenFile): void {
    const { popup } = this;
    // Remembers whether cropping enlarged the popup. Only then is it made small again afterwards;
    // a popup that the user had already enlarged stays large.
    const isEnlarged = popup.opensSmall && !popup.isLarge;
    if (isEnlarged) popup.toggleSize(true);
    /** Returns to this page. Does nothing if the user has left the crop page while the picture was being cropped. */
    const close = (then: () => void) => {
      if (page.disposed) return;
      if (isEnlarged) popup.toggleSize(false);
      popup.open(this);
      page.dispose();
      then();
    };
    // `close` reads `page`, so the callbacks may run only after this constructor has returned. If
    // cropping yields no picture, the user just returns and the chosen file stays as it was.
    const page = new CropPage(
      chosen.file,
      this.surroundings,
      (cropped) => close(() => cropped && this.selection.replaceFile(chosen, cropped)),
      (error) => close(() => this.surroundings.showError(error)),
    );
    popup.open(page);
  }

  private async goBack(): Promise<void> {
    if (this.isSending) return this.task.stop();
    // Without a signature area the left side is undefined, so comparing with false counts only an
    // area that has a drawing.
    const isSigned = this.signature?.isEmpty === false;
    // Chosen files take precedence over a drawing in the question. With neither, the value is
    // false and the page is left without asking.
    const question = this.selection.files.length ? discard : isSigned && discardDrawing;
    if (question && !(await VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Discard', 'Stay'))) return;
    this.onBack();
  }

  /**
   * Whether there is a file to send. A signature is turned into a file first. If there is none, a message says what is
   * missing.
   */
  private async hasFiles(): Promise<boolean> {
    const { selection, signature } = this;
    try {
      // The drawing is read only while nothing is chosen. After a failed attempt the signature is
      // already in the selection as a file, so trying again does not add it twice.
      if (signature && !selection.files.length) this.addFiles([await signature.read()]);
      else if (!selection.files.length) await VeltoAlertBox.getInstance().showAlert('Select file(s) to upload.');
    } catch (error) {
      this.surroundings.showError(error);
    }
    // Counted anew, because reading the signature may have failed or `addFiles` may have refused
    // the file.
    return selection.files.length > 0;
  }

  private async send(): Promise<void> {
    if (this.isSending) return;
    // Set at once, so that a second tap does nothing.
    this.isSending = true;
    // If there is nothing to send, this resets `isSending` and the next line leaves. Otherwise the
    // page now shows that it is sending.
    this.showSending(await this.hasFiles());
    if (!this.isSending) return;
    try {
      // Rows are asked one after the other, and the first whose names stay unresolved ends the
      // attempt before anything is sent.
      for (const row of this.rows.values()) if (!(await row.resolveNames())) return this.showSending(false);
      await this.task.send(this.selection);
    } catch (error) {
      this.surroundings.showError(error);
    }
    this.showSending(false);
    // Files still in the selection keep the page open, so that the user can try them again; the
    // page finishes only when none is left.
    if (!this.selection.files.length) this.onFinished();
  }

  private showSending(isSending: boolean): void {
    this.isSending = isSending;
    this.element.classList.toggle('sending', isSending);
    // Sending may outlast the page. Once it is disposed, the popup is no longer its concern.
    if (!this.disposed) this.popup.refresh();
  }
}
