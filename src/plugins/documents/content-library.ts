import { messageOf } from '../../base/index.ts';
import { blankDocument, completeRecord, type LibraryEntry } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { contentTypeOfName, extensionOf, PickedFile, type ContentType } from '../core/index.ts';
import { ArObjectPlugin } from './ar-objects.ts';
import type { HeaderButton, PopupPage } from './popup.ts';
import type { RecordDocuments } from './record-documents.ts';
import './content-library.css';

const matches = ({ name, desc }: LibraryEntry, text: string): boolean =>
  [name, desc].some((part) => part.toLowerCase().includes(text.trim().toLowerCase()));

/** Page where the user ticks documents of the content library to add them to a record. */
export class ContentLibraryPlugin extends Panel implements PopupPage {
  readonly title = 'Content Library';
  readonly back: HeaderButton;
  readonly done: HeaderButton;
  private entries: LibraryEntry[] | null = null;
  /** Ticked documents, in the order in which the user has ticked them. */
  private readonly selection = new Set<LibraryEntry>();
  private readonly search = h('input', {
    type: 'search',
    class: 'librarySearch',
    placeholder: 'Search documents',
    'aria-label': 'Search documents',
    oninput: () => this.draw(),
  });
  private readonly list = h('div', { class: 'cnttContentDivScrl', role: 'group', 'aria-label': 'Documents' });

  constructor(
    private readonly documents: RecordDocuments,
    /** Kinds of files that the record accepts; an empty list accepts all. */
    private readonly types: readonly ContentType[],
    /** Called with the ticked documents, or with null when the user goes back. */
    private readonly finish: (picked: PickedFile[] | null) => void,
  ) {
    super(h('div', { class: 'libraryPage' }));
    this.element.append(this.search, this.list);
    this.back = { text: 'Back', run: () => finish(null) };
    this.done = { text: 'Done', run: () => this.pick() };
    void this.load();
  }

  private async load(): Promise<void> {
    this.list.replaceChildren(h('p', { class: 'libraryNote', role: 'status' }, 'Getting the documents…'));
    try {
      const isOnlyModels = this.types.length > 0 && this.types.every((type) => type === 'AR_OBJECT');
      const parameters = { FILE_TYPES: isOnlyModels ? ArObjectPlugin.typeList : '' };
      const answer = JSON.parse(await this.documents.askForData('LIBRARY_DOCUMENTS', parameters)) as unknown;
      if (typeof answer !== 'object') throw new Error('The server has sent no documents.');
      this.entries = completeRecord([{ name: '', desc: '', size: 0, docId: '' }], answer);
      this.draw();
    } catch (error) {
      const words = error instanceof SyntaxError ? 'The answer of the server cannot be read.' : messageOf(error);
      const again = h('button', { type: 'button', class: 'chip', onclick: () => void this.load() }, 'Try again');
      this.list.replaceChildren(h('p', { class: 'libraryNote', role: 'alert' }, words, again));
    }
  }

  private draw(): void {
    if (!this.entries) return;
    const found = this.entries.filter((entry) => matches(entry, this.search.value));
    const none = h('p', { class: 'libraryNote' }, 'No document matches this search.');
    this.list.replaceChildren(...(found.length ? found.map((entry) => this.createRow(entry)) : [none]));
  }

  private createRow(entry: LibraryEntry): HTMLElement {
    const { name, desc } = entry;
    const type = contentTypeOfName(name.includes('.') ? name : `.${name}`);
    const row = h(
      'button',
      {
        type: 'button',
        class: 'cnttContentPluginHeader cnttConteneFeed',
        onclick: () => {
          if (!this.selection.delete(entry)) this.selection.add(entry);
          mark();
        },
      },
      h('img', { class: 'cnttContentImg', src: commonIcon(type).uri, alt: '' }),
      h('span', { class: 'libraryWords' }, h('b', {}, name), h('span', {}, desc)),
    );
    const mark = () => {
      const isSelected = this.selection.has(entry);
      row.classList.toggle('cnttContentSelcted', isSelected);
      row.ariaPressed = String(isSelected);
    };
    mark();
    return row;
  }

  private pick(): void {
    const picked = [...this.selection].map((entry) => {
      const document = { ...blankDocument, id: entry.docId, name: entry.name, fileType: extensionOf(entry.name) };
      return PickedFile.fromLibrary(entry, () => this.documents.read(document));
    });
    this.finish(picked);
  }
}
