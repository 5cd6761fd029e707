import { SuiteFailure, type DocumentEntry } from '../../../contract/index.ts';
import { h, Panel } from '../../../kit/index.ts';
import { PdfView, ZoomArea } from '../../../media/index.ts';
import { commonIcon } from '../../../styles/icons/index.ts';
import { contentTypeOf, isLocalId, type ContentType } from '../../core/index.ts';
import type { RecordDocuments } from '../record-documents.ts';

/** Shows a document in its page, and gives a function that removes it. */
type Show = (page: DocumentPage, signal: AbortSignal) => Promise<() => void>;

/** Gives the address of the page's file, and a function that frees its memory. */
async function addressOf(page: DocumentPage, signal: AbortSignal, type?: string): Promise<[string, () => void]> {
  const file = await page.read(signal);
  const address = URL.createObjectURL(type ? file.slice(0, file.size, type) : file);
  return [address, () => URL.revokeObjectURL(address)];
}

const showPicture: Show = async (page, signal) => {
  const [address, letGo] = await addressOf(page, signal);
  const image = h('img', { class: 'content-plugin-rotatable-image', src: address, alt: page.entry.name });
  await image.decode().catch(() => {
    letGo();
    throw new Error(`${page.entry.name} is no picture that can be shown.`);
  });
  const area = new ZoomArea(h('div', { class: 'pictureFrame' }, image));
  page.put(area.element);
  return () => {
    letGo();
    area.dispose();
  };
};

const showPdf: Show = async (page, signal) => {
  const file = await page.read(signal);
  const place = h('div', { class: 'pdfPlace' });
  // The viewer needs the size of its element to draw.
  page.put(place);
  const view = new PdfView(place);
  try {
    await view.show(file, {
      title: page.entry.name,
      pages: readPages(page.entry.pages),
      onFault: (error) => page.fail(error),
    });
  } catch (error) {
    view.dispose();
    throw error;
  }
  return () => view.dispose();
};

/** A film comes bit by bit, unless the device has it. */
const showMedia =
  (tag: 'video' | 'audio'): Show =>
  async (page, signal) => {
    const { id } = page.entry;
    const { surroundings } = page.documents;
    const isOnDevice = isLocalId(id) || surroundings.isOffline() || (await surroundings.store.findPath(id));
    const isStreamed = tag === 'video' && !isOnDevice;
    const [address, letGo] = isStreamed
      ? [surroundings.addressOf(`rest/stream/${encodeURIComponent(id)}`), () => {}]
      : await addressOf(page, signal);
    const player = h(tag, { src: address, controls: true, playsinline: true, preload: 'metadata' });
    if (isStreamed) player.addEventListener('play', () => void page.documents.keepOnDevice(page.entry), { once: true });
    player.addEventListener('error', () => page.fail(new Error(`${page.entry.name} cannot be played on this device.`)));
    page.put(player);
    return () => {
      player.pause();
      player.removeAttribute('src');
      player.load();
      letGo();
    };
  };

const showText: Show = async (page, signal) => {
  const file = await page.read(signal);
  page.put(h('pre', { class: 'plainText', tabindex: 0 }, await file.text()));
  return () => {};
};

/** Sandbox rights of frames. The suite's own viewer needs the session; pages from an archive must not reach the app. */
const frameRights = {
  viewer: 'allow-scripts allow-same-origin allow-popups',
  archive: 'allow-scripts allow-popups',
};

/** Address of the server's page for a document; null where only the device has it, or can be reached. */
async function findPage({ documents, entry }: DocumentPage, kind: keyof typeof frameRights): Promise<string | null> {
  if (isLocalId(entry.id)) return null;
  const { isOffline, store } = documents.surroundings;
  try {
    if (isOffline()) throw new SuiteFailure('network');
    return await (kind === 'archive' ? documents.findFirstPage(entry) : documents.findViewer(entry));
  } catch (error) {
    if (!(error instanceof SuiteFailure && ['network', 'poor'].includes(error.reason))) throw error;
    if (await store.findPath(entry.id)) return null;
    throw new Error(`${entry.name} shows only with a network.`, { cause: error });
  }
}

const showFrame =
  (kind: keyof typeof frameRights): Show =>
  async (page, signal) => {
    const { documents, entry } = page;
    const address = await findPage(page, kind);
    if (!address) return showCard(page, signal);
    signal.throwIfAborted();
    void documents.keepOnDevice(entry);
    page.put(
      h('iframe', {
        class: 'documentViewer',
        src: address,
        title: entry.name,
        sandbox: frameRights[kind],
        allowfullscreen: true,
      }),
    );
    return () => {};
  };

/** Names a document that no part of this page can show. An app of the device may open it. */
const showCard: Show = async (page) => {
  page.put(
    h(
      'div',
      { class: 'htmlFileName' },
      h('img', { src: commonIcon(page.type).uri, alt: '' }),
      h('span', {}, page.entry.name),
      h('button', { type: 'button', onclick: () => void page.openOnDevice() }, 'Open'),
    ),
  );
  return () => {};
};

const shows: Partial<Record<ContentType, Show>> = {
  IMAGE: showPicture,
  PDF: showPdf,
  VIDEO: showMedia('video'),
  AUDIO: showMedia('audio'),
  TXT: showText,
  OO_WORD: showFrame('viewer'),
  OO_SPREADSHEET: showFrame('viewer'),
  OO_PRESENTATION: showFrame('viewer'),
  MS_WORD: showFrame('viewer'),
  MS_EXCEL: showFrame('viewer'),
  MS_PRESENTATION: showFrame('viewer'),
  ZIP: showFrame('archive'),
};

/** "1,3-5" names four pages. Parts that are none are left out. */
export function readPages(text: string): number[] {
  return text.split(',').flatMap((part) => {
    const [first = NaN, last = first] = part.split('-').map(Number);
    return first >= 1 && last >= first ? Array.from({ length: last - first + 1 }, (_, index) => first + index) : [];
  });
}

/** One document of the strip. It holds its file only while the user is near. */
export class DocumentPage extends Panel {
  readonly type: ContentType | undefined;
  private loading: AbortController | null = null;
  private end = () => {};
  private angle = 0;
  /** The copy on the device has not shown. */
  private isCopyBad = false;

  constructor(
    readonly documents: RecordDocuments,
    /** The document's current data. */
    public entry: DocumentEntry,
    /** Hands the document to an app of the device, and tells the user what went wrong. */
    readonly openOnDevice: () => Promise<void>,
  ) {
    super(
      h('div', { class: 'documentPage', id: entry.id, 'data-doctype': entry.docType, 'data-fileName': entry.name }),
    );
    this.type = contentTypeOf(entry.fileType);
    if (this.type === 'IMAGE') this.element.dataset.contentType = 'image';
    this.onDispose(() => this.unload());
  }

  read(signal: AbortSignal): Promise<Blob> {
    return this.documents.read(this.entry, signal, this.isCopyBad);
  }

  put(content: HTMLElement): void {
    this.element.replaceChildren(content);
  }

  /** Loads and shows the document, unless that has been done. */
  async load(): Promise<void> {
    if (this.loading) return;
    const { signal } = (this.loading = new AbortController());
    this.put(h('p', { class: 'pageNote', role: 'status' }, 'Loading'));
    try {
      const end = await ((this.type && shows[this.type]) ?? showCard)(this, signal);
      if (signal.aborted) return end();
      this.end = end;
      this.isCopyBad = false;
    } catch (error) {
      if (!signal.aborted) this.fail(error);
    }
  }

  /** Says in the document's place what went wrong, with the way to try again. */
  fail(error: unknown): void {
    const again = () => {
      this.isCopyBad = true;
      this.unload();
      void this.load();
    };
    const words = error instanceof Error ? error.message : String(error);
    this.put(
      h(
        'div',
        { class: 'pageNote', role: 'alert' },
        h('p', {}, words),
        h('button', { type: 'button', onclick: again }, 'Try again'),
      ),
    );
  }

  unload(): void {
    this.loading?.abort();
    this.loading = null;
    this.end();
    this.end = () => {};
    this.element.replaceChildren();
  }

  rotate(degrees: number): void {
    const image = this.element.querySelector<HTMLElement>('.content-plugin-rotatable-image');
    if (!image) return;
    this.angle += degrees;
    image.setAttribute('rotate-angle', String(this.angle));
    image.style.setProperty('--angle', `${this.angle}deg`);
    image.classList.toggle('sideways', Math.abs(this.angle / 90) % 2 === 1);
  }

  /** Whether the document itself uses sideways swipes, as a zoomed picture does. */
  get takesSwipes(): boolean {
    return this.element.querySelector('.zoom-area.zoomed, video, audio') !== null;
  }
}
