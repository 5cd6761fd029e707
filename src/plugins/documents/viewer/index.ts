import {
  mdiTrashCanOutline,
  mdiInformationOutline,
  mdiOpenInNew,
  mdiRotateLeft,
  mdiRotateRight,
  mdiSwapHorizontal,
} from '@mdi/js';
import type { DocumentEntry } from '../../../contract/index.ts';
import { h, icon, Panel, SwipeNavigate, VeltoAlertBox } from '../../../kit/index.ts';
import { ContentPluginResources } from '../../../styles/icons/index.ts';
import { contentTypeText, type DetailForm, type EnteredDetails } from '../../core/index.ts';
import { readFields, writeFields } from '../fields.ts';
import type { DocumentPopup, HeaderButton, PopupPage } from '../popup.ts';
import type { RecordDocuments } from '../record-documents.ts';
import { DocumentPage } from './page.ts';

/** Distance in pixels that a finger must pull to change the document. */
const swipeThreshold = 60;

export interface ViewerSettings {
  /** Id of the document that is shown first. */
  docId: string;
  /** Whether the page of the first document shows only the name, from which it opens in an app of the device. */
  isForDevice: boolean;
  /** Whether the user can swipe on to another document. */
  canSwipeTo(document: DocumentEntry): boolean;
  hasDescription: boolean;
  close(): void;
  /** Missing if the user may only view the documents. */
  edit?: {
    replace(document: DocumentEntry): void;
    remove(document: DocumentEntry): Promise<void>;
    change(document: DocumentEntry): Promise<void>;
  };
  /** Called when the user leaves a document. `openedAt` is when he opened it, in milliseconds since 1970. */
  onLeft(document: DocumentEntry, openedAt: number): void;
  /** Opens a document in an app of the device, unless `isCurrent` has become false before its file has arrived. */
  open(document: DocumentEntry, isCurrent: () => boolean): Promise<void>;
}

/**
 * Shows the documents of a record, a page for each. Swipes, the arrow keys and the buttons at the sides turn the pages.
 */
export class Viewer extends Panel implements PopupPage {
  readonly back: HeaderButton = { text: 'Back', closesPopup: true, run: () => void this.leave() };
  private readonly strip = this.add(new Panel(h('div', { class: 'documentStrip' })));
  private readonly swipe: SwipeNavigate;
  private readonly positionLabel = h('span', { class: 'documentPlace', role: 'status' });
  private readonly nameLabel = h('span', { class: 'documentName' });
  private readonly tools = h('div', { class: 'optionsPanel', role: 'toolbar', 'aria-label': 'Document' });
  private readonly details = this.add(new Panel(h('div', { class: 'mainCustomizedPnl', hidden: true })));
  private readonly previous = this.createArrow('Previous', -1, ContentPluginResources.getPreviousIcon.uri);
  private readonly next = this.createArrow('Next', 1, ContentPluginResources.getNextIcon.uri);
  private pages: DocumentPage[] = [];
  private unsaved: { document: DocumentEntry; details: EnteredDetails } | null = null;
  private form: DetailForm | null = null;
  private openedAt = 0;
  /** Pages whose documents are being loaded for an app of the device. */
  private readonly opening = new Set<DocumentPage>();
  /** Id of the document with which the viewer was opened, or of the one that has replaced it. */
  private firstId: string;

  constructor(
    private readonly popup: DocumentPopup,
    private readonly documents: RecordDocuments,
    private readonly settings: ViewerSettings,
  ) {
    super(h('div', { class: 'viewer' }));
    this.firstId = settings.docId;
    const window = h('div', { class: 'documentWindow', id: 'filePreviewPanel' }, this.strip.element);
    this.swipe = this.add(
      new SwipeNavigate(window, this.strip, {
        threshold: swipeThreshold,
        isElastic: true,
        startsAt: () => !this.unsaved && !this.current?.takesSwipes,
      }),
    );
    this.swipe.owner = { navigate: (page) => this.goTo(page, true) };
    const bar = h('div', { class: 'documentBar' }, this.nameLabel, this.positionLabel);
    this.element.prepend(window, bar, this.tools);
    window.append(this.previous, this.next);
    this.onDispose(popup.onKey((event) => this.onKey(event)));
    const size = new ResizeObserver(() => this.swipe.refresh());
    size.observe(window);
    this.onDispose(() => size.disconnect());
    this.onDispose(documents.events.on('change', () => this.draw()));
    this.onDispose(documents.events.on('replaced', ({ id }) => this.draw((this.firstId = id))));
    this.onDispose(() => this.reportLeft());
    this.draw(settings.docId);
  }

  get title(): string {
    return this.current?.entry.docType ?? '';
  }

  get done(): HeaderButton | null {
    return this.unsaved ? { text: 'Done', run: () => void this.save() } : null;
  }

  private get current(): DocumentPage | undefined {
    return this.pages[this.swipe.currentPage - 1];
  }

  /** Creates the pages of new documents and removes those of deleted ones. All other pages stay as they are. */
  private draw(currentId = this.current?.entry.id): void {
    const shown = this.documents.shown.filter((entry) => entry.id === this.firstId || this.settings.canSwipeTo(entry));
    const earlierPosition = this.swipe.currentPage;
    const pagesById = new Map(this.pages.map((page) => [page.entry.id, page]));
    this.pages = shown.map((entry) => {
      const page = pagesById.get(entry.id) ?? this.createPage(entry);
      page.entry = entry;
      return page;
    });
    for (const page of pagesById.values()) if (!this.pages.includes(page)) page.dispose();
    this.pages.forEach((page, index) => {
      if (this.strip.children[index] !== page) this.strip.insert(page, index);
    });
    this.strip.element.style.setProperty('--pages', String(this.pages.length));
    this.element.classList.toggle('alone', this.pages.length < 2);
    if (!this.pages.length) return this.settings.close();
    const currentIndex = this.pages.findIndex(({ entry }) => entry.id === currentId);
    this.goTo(currentIndex < 0 ? Math.min(earlierPosition, this.pages.length) : currentIndex + 1);
  }

  private createPage(entry: DocumentEntry): DocumentPage {
    const { docId, isForDevice } = this.settings;
    return new DocumentPage(this.documents, entry, () => this.openOnDevice(), isForDevice && entry.id === docId);
  }

  /** Opens the current document if its page shows only the name. */
  async openIfNameOnly(): Promise<void> {
    if (this.current?.showsNameOnly) await this.current.open();
  }

  /** Opens the current document in an app of the device, and shows errors to the user. */
  private async openOnDevice(): Promise<void> {
    const { current } = this;
    if (!current || this.opening.has(current)) return;
    const { surroundings } = this.documents;
    this.opening.add(current);
    const isCurrent = () => this.current === current && !this.disposed;
    try {
      const { id, name } = current.entry;
      const isNamed = !current.type || current.type === 'ZIP';
      if (!(await surroundings.store.findPath(id)))
        this.positionLabel.textContent = `Downloading ${isNamed ? name : 'file.'}`;
      await this.settings.open(current.entry, isCurrent);
    } catch (error) {
      surroundings.showError(error);
    }
    this.opening.delete(current);
    if (isCurrent()) this.showPosition();
  }

  private showPosition(): void {
    const { length } = this.pages;
    this.positionLabel.textContent = length > 1 ? `${this.swipe.currentPage} of ${length}` : '';
  }

  private createArrow(title: string, direction: number, picture: string): HTMLElement {
    const onclick = () => void this.step(direction);
    const image = h('img', { src: picture, alt: '' });
    return h('button', { type: 'button', class: `navElement ${title}`, 'aria-label': title, onclick }, image);
  }

  private async step(direction: number): Promise<void> {
    const next = this.swipe.currentPage + direction;
    if (!this.pages[next - 1]) this.swipe.bounce(direction);
    else if (await this.confirmLoss()) this.goTo(next, true);
  }

  private goTo(page: number, isAnimated = false): void {
    const isOther = this.pages[page - 1] !== this.current;
    if (isOther) this.reportLeft();
    this.swipe.goToPage(page, isAnimated);
    // The pages beside this one are loaded for the next swipe. The others free their memory.
    this.pages.forEach((other, index) => {
      if (Math.abs(index - page + 1) <= 1) void other.load();
      else other.unload();
      other.element.inert = index !== page - 1;
    });
    if (isOther || !this.openedAt) this.openedAt = Date.now();
    this.unsaved = null;
    this.showCurrent();
  }

  private reportLeft(): void {
    if (this.current && this.openedAt) this.settings.onLeft(this.current.entry, this.openedAt);
    this.openedAt = 0;
  }

  private showCurrent(): void {
    const { current } = this;
    if (!current) return;
    this.nameLabel.textContent = current.entry.name;
    const { currentPage } = this.swipe;
    this.showPosition();
    this.previous.ariaDisabled = String(currentPage === 1);
    this.next.ariaDisabled = String(currentPage === this.pages.length);
    this.details.clear();
    this.details.element.hidden = true;
    this.tools.replaceChildren(...this.createTools(current));
    this.popup.refresh();
  }

  private createTools(page: DocumentPage): HTMLElement[] {
    const { edit } = this.settings;
    const { entry, type } = page;
    const tool = (path: string, title: string, run: () => void, id?: string) =>
      h('button', { type: 'button', class: 'toolbarOption', id, title, 'aria-label': title, onclick: run }, icon(path));
    const reportingErrors = (work: () => Promise<unknown>) => () =>
      void work().catch((error) => this.documents.surroundings.showError(error));
    const turns = [
      tool(mdiRotateLeft, 'Rotate left', () => page.rotate(-90)),
      tool(mdiRotateRight, 'Rotate right', () => page.rotate(90)),
    ];
    return [
      ...(type === 'IMAGE' ? turns : []),
      tool(mdiInformationOutline, 'Details', () => this.toggleDetails(entry), 'informa_tion'),
      // A document that a page shows by its address need not be on the server.
      ...(entry.id ? [tool(mdiOpenInNew, 'Open in another app', () => void this.openOnDevice())] : []),
      ...(edit && !entry.isDeleted
        ? [
            tool(mdiSwapHorizontal, 'Replace', () => edit.replace(entry)),
            tool(
              mdiTrashCanOutline,
              'Delete',
              reportingErrors(() => this.remove(entry)),
            ),
          ]
        : []),
    ];
  }

  private async remove(entry: DocumentEntry): Promise<void> {
    const isConfirmed = await VeltoAlertBox.getInstance().showConfirm(
      `${entry.name} leaves this record.`,
      'Delete',
      'Delete',
    );
    if (isConfirmed) await this.settings.edit?.remove(entry);
  }

  /** Shows or hides the details of a document. Users with the right to edit can change them here. */
  private toggleDetails(entry: DocumentEntry): void {
    const { element } = this.details;
    element.hidden = !element.hidden;
    if (element.hidden) return this.details.clear();
    const { edit, hasDescription } = this.settings;
    // Changes that were made before the panel was closed are not saved yet.
    const details: EnteredDetails = this.unsaved?.details ?? {
      description: entry.description,
      fields: readFields(entry.metadata),
      expiresOn: '',
      mayDownload: false,
    };
    const facts = [
      entry.docType,
      contentTypeText(this.current?.type ?? entry.fileType),
      entry.createdBy,
      entry.createdAt,
    ];
    this.details.element.append(h('p', { class: 'addMetaHeaderLbl' }, facts.filter(Boolean).join(' · ')));
    const panel = this.documents.surroundings.createDetailForm(details, {
      id: entry.id,
      objName: this.documents.record.objName,
      type: this.documents.findType(entry.docType),
      restrictions: {},
      hasDescription: hasDescription || entry.description !== '',
      readOnly: !edit,
    });
    this.form = this.details.add(panel);
    const markUnsaved = () => {
      if (this.unsaved) return;
      this.unsaved = { document: entry, details };
      this.popup.refresh();
    };
    panel.listen(panel.element, 'input', markUnsaved);
    panel.listen(panel.element, 'change', markUnsaved);
  }

  private async save(): Promise<void> {
    const { unsaved } = this;
    if (!unsaved) return;
    const { document, details } = unsaved;
    try {
      if (!this.details.element.hidden && (await this.form?.resolveNames?.()) === false) return;
      await this.settings.edit?.change({
        ...document,
        description: details.description.trim(),
        metadata: writeFields(details.fields),
      });
    } catch (error) {
      this.documents.surroundings.showError(error);
    }
  }

  /** Whether nothing is unsaved, or the user agrees to lose his changes. */
  private async confirmLoss(): Promise<boolean> {
    const question = 'Message : Changes will be discarded, Continue ?';
    return !this.unsaved || VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Discard', 'Stay');
  }

  private async leave(): Promise<void> {
    if (await this.confirmLoss()) this.settings.close();
  }

  private onKey(event: KeyboardEvent): void {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const isUsedByTarget = (event.target as Element).matches('input, textarea, video, audio, .zoomed');
    if (!direction || isUsedByTarget || !this.element.isConnected) return;
    event.preventDefault();
    void this.step(direction);
  }
}
