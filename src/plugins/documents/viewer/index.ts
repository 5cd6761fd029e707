import {
  mdiDeleteOutline,
  mdiInformationOutline,
  mdiOpenInNew,
  mdiRotateLeft,
  mdiRotateRight,
  mdiSwapHorizontal,
} from '@mdi/js';
import type { DocumentEntry } from '../../../contract/index.ts';
import { h, icon, Panel, SwipeNavigate, VeltoAlertBox } from '../../../kit/index.ts';
import { ContentPluginResources } from '../../../styles/icons/index.ts';
import { contentTypeText, type DetailForm, type Details } from '../../core/index.ts';
import { readFields, writeFields } from '../fields.ts';
import type { DocumentPopup, HeaderButton, PopupPage } from '../popup.ts';
import type { RecordDocuments } from '../record-documents.ts';
import { DocumentPage } from './page.ts';

/** Distance in pixels that a finger must pull to change the document. */
const threshold = 60;

export interface ViewerSettings {
  /** The first document to show. */
  docId: string;
  /** Whether only this document is shown, without the others. */
  isAlone: boolean;
  isDescribed: boolean;
  close(): void;
  /** Missing where the user may only look. */
  edit?: {
    replace(document: DocumentEntry): void;
    remove(document: DocumentEntry): Promise<void>;
    change(document: DocumentEntry): Promise<void>;
  };
  /** The user has moved on from a document, or closes the viewer. */
  seen(document: DocumentEntry, since: number): void;
  open(document: DocumentEntry): Promise<void>;
}

/** The documents of a record, one page each, from one to the next by a swipe, the buttons at the sides, or the keys. */
export class Viewer extends Panel implements PopupPage {
  readonly back: HeaderButton = { text: 'Back', run: () => void this.leave() };
  private readonly strip = this.add(new Panel(h('div', { class: 'documentStrip' })));
  private readonly swipe: SwipeNavigate;
  private readonly place = h('span', { class: 'documentPlace', role: 'status' });
  private readonly name = h('span', { class: 'documentName' });
  private readonly tools = h('div', { class: 'optionsPanel', role: 'toolbar', 'aria-label': 'Document' });
  private readonly details = this.add(new Panel(h('div', { class: 'mainCustomizedPnl', hidden: true })));
  private readonly previous = this.createArrow('Previous', -1, ContentPluginResources.getPreviousIcon.uri);
  private readonly next = this.createArrow('Next', 1, ContentPluginResources.getNextIcon.uri);
  private pages: DocumentPage[] = [];
  private changed: { document: DocumentEntry; details: Details } | null = null;
  private form: DetailForm | null = null;
  private since = 0;
  /** The document that the viewer was opened with, or the one that has taken its place. */
  private firstId: string;

  constructor(
    private readonly popup: DocumentPopup,
    private readonly documents: RecordDocuments,
    private readonly settings: ViewerSettings,
  ) {
    super(h('div', { class: 'viewer' }));
    this.firstId = settings.docId;
    const window = h('div', { class: 'documentWindow' }, this.strip.element);
    this.swipe = this.add(
      new SwipeNavigate(window, this.strip, { threshold, startsAt: () => !this.changed && !this.current?.takesSwipes }),
    );
    this.swipe.owner = { navigate: (page) => this.goTo(page, true) };
    const bar = h('div', { class: 'documentBar' }, this.name, this.place);
    this.element.prepend(window, bar, this.tools);
    window.append(this.previous, this.next);
    this.listen(popup.element, 'keydown', (event) => this.onKey(event));
    const size = new ResizeObserver(() => this.swipe.refresh());
    size.observe(window);
    this.onDispose(() => size.disconnect());
    this.onDispose(documents.events.on('change', () => this.draw()));
    this.onDispose(documents.events.on('replaced', ({ id }) => this.draw((this.firstId = id))));
    this.onDispose(() => this.tellSeen());
    this.draw(settings.docId);
  }

  get title(): string {
    return this.current?.entry.docType ?? '';
  }

  get done(): HeaderButton | null {
    return this.changed ? { text: 'Done', run: () => void this.save() } : null;
  }

  private get current(): DocumentPage | undefined {
    return this.pages[this.swipe.currentPage - 1];
  }

  /** Pages of documents that are still there stay as they are. */
  private draw(wanted = this.current?.entry.id): void {
    const shown = this.documents.shown.filter(({ id }) => !this.settings.isAlone || id === this.firstId);
    const before = this.swipe.currentPage;
    const known = new Map(this.pages.map((page) => [page.entry.id, page]));
    this.pages = shown.map((entry) => {
      const page = known.get(entry.id) ?? this.createPage(entry);
      page.entry = entry;
      return page;
    });
    for (const page of known.values()) if (!this.pages.includes(page)) page.dispose();
    this.pages.forEach((page, index) => {
      if (this.strip.children[index] !== page) this.strip.insert(page, index);
    });
    this.strip.element.style.setProperty('--pages', String(this.pages.length));
    this.element.classList.toggle('alone', this.pages.length < 2);
    if (!this.pages.length) return this.settings.close();
    const place = this.pages.findIndex(({ entry }) => entry.id === wanted);
    this.goTo(place < 0 ? Math.min(before, this.pages.length) : place + 1);
  }

  private createPage(entry: DocumentEntry): DocumentPage {
    const page: DocumentPage = new DocumentPage(this.documents, entry, () =>
      this.settings.open(page.entry).catch((error) => this.documents.surroundings.tell(error)),
    );
    return page;
  }

  private createArrow(title: string, way: number, picture: string): HTMLElement {
    const onclick = () => void this.step(way);
    const image = h('img', { src: picture, alt: '' });
    return h('button', { type: 'button', class: `navElement ${title}`, 'aria-label': title, onclick }, image);
  }

  private async step(way: number): Promise<void> {
    const next = this.swipe.currentPage + way;
    if (!this.pages[next - 1]) this.swipe.bounce(way);
    else if (await this.mayGo()) this.goTo(next, true);
  }

  private goTo(page: number, isAnimated = false): void {
    const left = this.pages[page - 1] !== this.current;
    if (left) this.tellSeen();
    this.swipe.goToPage(page, isAnimated);
    // The pages beside this one are loaded for the next swipe. The others free their memory.
    this.pages.forEach((other, index) => {
      if (Math.abs(index - page + 1) <= 1) void other.load();
      else other.unload();
      other.element.inert = index !== page - 1;
    });
    if (left || !this.since) this.since = Date.now();
    this.changed = null;
    this.describe();
  }

  private tellSeen(): void {
    if (this.current && this.since) this.settings.seen(this.current.entry, this.since);
    this.since = 0;
  }

  private describe(): void {
    const { current } = this;
    if (!current) return;
    this.name.textContent = current.entry.name;
    const { currentPage } = this.swipe;
    this.place.textContent = this.pages.length > 1 ? `${currentPage} of ${this.pages.length}` : '';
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
    const tool = (path: string, title: string, run: () => void) =>
      h('button', { type: 'button', class: 'toolbarOption', title, 'aria-label': title, onclick: run }, icon(path));
    const told = (work: () => Promise<unknown>) => () =>
      void work().catch((error) => this.documents.surroundings.tell(error));
    const turns = [
      tool(mdiRotateLeft, 'Rotate left', () => page.rotate(-90)),
      tool(mdiRotateRight, 'Rotate right', () => page.rotate(90)),
    ];
    return [
      ...(type === 'IMAGE' ? turns : []),
      tool(mdiInformationOutline, 'Details', () => this.toggleDetails(entry)),
      tool(mdiOpenInNew, 'Open in another app', () => void page.openOnDevice()),
      ...(edit && !entry.isDeleted
        ? [
            tool(mdiSwapHorizontal, 'Replace', () => edit.replace(entry)),
            tool(
              mdiDeleteOutline,
              'Delete',
              told(() => this.remove(entry)),
            ),
          ]
        : []),
    ];
  }

  private async remove(entry: DocumentEntry): Promise<void> {
    const sure = await VeltoAlertBox.getInstance().showConfirm(`${entry.name} leaves this record.`, 'Delete', 'Delete');
    if (sure) await this.settings.edit?.remove(entry);
  }

  /** Shows or hides the details of a document. Users with the right to edit can change them here. */
  private toggleDetails(entry: DocumentEntry): void {
    const { element } = this.details;
    element.hidden = !element.hidden;
    if (element.hidden) return this.details.clear();
    const { edit, isDescribed } = this.settings;
    // What was typed before the panel was closed is still to be saved.
    const details: Details = this.changed?.details ?? {
      description: entry.description,
      fields: readFields(entry.metadata),
      expiresOn: '',
      mayDownload: false,
    };
    const told = [
      entry.docType,
      contentTypeText(this.current?.type ?? entry.fileType),
      entry.createdBy,
      entry.createdAt,
    ];
    this.details.element.append(h('p', { class: 'addMetaHeaderLbl' }, told.filter(Boolean).join(' · ')));
    const panel = this.documents.surroundings.createDetailForm(details, {
      id: entry.id,
      objName: this.documents.place.objName,
      type: this.documents.findType(entry.docType),
      restrictions: {},
      isDescribed: isDescribed || entry.description !== '',
      readOnly: !edit,
    });
    this.form = this.details.add(panel);
    const note = () => {
      if (this.changed) return;
      this.changed = { document: entry, details };
      this.popup.refresh();
    };
    panel.listen(panel.element, 'input', note);
    panel.listen(panel.element, 'change', note);
  }

  private async save(): Promise<void> {
    const { changed } = this;
    if (!changed) return;
    const { document, details } = changed;
    try {
      if (!this.details.element.hidden && (await this.form?.settle?.()) === false) return;
      await this.settings.edit?.change({
        ...document,
        description: details.description.trim(),
        metadata: writeFields(details.fields),
      });
    } catch (error) {
      this.documents.surroundings.tell(error);
    }
  }

  /** Asks the user before unsaved changes are lost. */
  private async mayGo(): Promise<boolean> {
    const question = 'Message : Changes will be discarded, Continue ?';
    return !this.changed || VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Discard', 'Stay');
  }

  private async leave(): Promise<void> {
    if (await this.mayGo()) this.settings.close();
  }

  private onKey(event: KeyboardEvent): void {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const isTaken = (event.target as Element).matches('input, textarea, video, audio, .zoomed');
    if (!way || isTaken || !this.element.isConnected) return;
    event.preventDefault();
    void this.step(way);
  }
}
