import { readText } from '../../../base/index.ts';
import { hasNativeShell } from '../../../bridges/index.ts';
import { SuiteFailure, type DocumentEntry } from '../../../contract/index.ts';
import { h, Panel } from '../../../kit/index.ts';
import { PdfView, ZoomArea } from '../../../media/index.ts';
import { commonIcon } from '../../../styles/icons/index.ts';
import { contentTypeOf, isLocalId, type ContentType } from '../../core/index.ts';
import type { RecordDocuments } from '../record-documents.ts';

/** Shows a document in its page, and returns a function that frees what the content uses. */
type Show = (page: DocumentPage, signal: AbortSignal) => Promise<() => void>;

/** Returns an address for the page's file, and a function that frees its memory. */
async function addressOf(page: DocumentPage, signal: AbortSignal, type?: string): Promise<[string, () => void]> {
  if (page.address) return [page.address, () => {}];
  const file = await page.read(signal);
  const address = URL.createObjectURL(type ? file.slice(0, file.size, type) : file);
  return [address, () => URL.revokeObjectURL(address)];
}

const showPicture: Show = async (page, signal) => {
  const [address, revokeAddress] = await addressOf(page, signal);
  const image = h('img', { class: 'content-plugin-rotatable-image', src: address, alt: page.entry.name });
  await image.decode().catch(() => {
    revokeAddress();
    throw new Error(`${page.entry.name} is not a picture that can be shown.`);
  });
  const area = new ZoomArea(h('div', { class: 'pictureFrame' }, image));
  page.setContent(area.element);
  return () => {
    revokeAddress();
    area.dispose();
  };
};

const showPdf: Show = async (page, signal) => {
  const file = await page.read(signal);
  const container = h('div', { class: 'pdfPlace' });
  // The element stands in the page first, because the viewer needs its size to draw.
  page.setContent(container);
  const view = new PdfView(container);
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

/** Plays a video or a sound. A video is streamed from the server, unless the device has it. */
const showMedia =
  (tag: 'video' | 'audio'): Show =>
  async (page, signal) => {
    const { id } = page.entry;
    const { surroundings } = page.documents;
    const isOnDevice = isLocalId(id) || surroundings.isOffline() || (await surroundings.store.findPath(id));
    const isStreamed = tag === 'video' && !isOnDevice;
    const [address, revokeAddress] = isStreamed
      ? [surroundings.addressOf(`rest/stream/${encodeURIComponent(id)}`), () => {}]
      : await addressOf(page, signal);
    const player = h(tag, { src: address, controls: true, playsinline: true, preload: 'metadata' });
    player.autoplay = page.isOpened;
    if (isStreamed) player.addEventListener('play', () => void page.documents.keepOnDevice(page.entry), { once: true });
    player.addEventListener('error', () => page.fail(new Error(`${page.entry.name} cannot be played on this device.`)));
    page.setContent(player);
    return () => {
      player.pause();
      player.removeAttribute('src');
      player.load();
      revokeAddress();
    };
  };

const showText: Show = async (page, signal) => {
  const file = await page.read(signal);
  page.setContent(h('pre', { class: 'plainText', tabindex: 0 }, await readText(file)));
  return () => {};
};

/**
 * Sandbox rights of frames. The suite's own viewer needs the session; pages from an archive must not reach the app. An
 * address that the page itself has chosen needs no sandbox, in which browsers show no PDF.
 */
const frameRights = {
  viewer: 'allow-scripts allow-same-origin allow-popups',
  archive: 'allow-scripts allow-popups',
  address: undefined,
};

/** Finds the server's page for a document; null if only the device has the document, or the server can't be reached. */
async function findServerPage(
  { address, documents, entry }: DocumentPage,
  kind: keyof typeof frameRights,
): Promise<string | null> {
  if (address) return address;
  if (isLocalId(entry.id)) return null;
  const { isOffline, store } = documents.surroundings;
  try {
    if (isOffline()) throw new SuiteFailure('network');
    return await (kind === 'archive' ? documents.findArchiveAddress(entry) : documents.findViewerAddress(entry));
  } catch (error) {
    if (!(error instanceof SuiteFailure && ['network', 'poor'].includes(error.reason))) throw error;
    if (await store.findPath(entry.id)) return null;
    throw new Error(`${entry.name} shows only with a network.`, { cause: error });
  }
}

/** Hides elements of a page that the server gives for a document. Pages of other servers cannot be reached. */
function hideElements(frame: HTMLIFrameElement, ids: readonly string[]): void {
  for (const id of ids) frame.contentDocument?.getElementById(id)?.style.setProperty('visibility', 'hidden');
}

const showFrame =
  (kind: keyof typeof frameRights): Show =>
  async (page, signal) => {
    const { documents, entry } = page;
    const address = await findServerPage(page, kind);
    if (!address) return showCard(page, signal);
    signal.throwIfAborted();
    void documents.keepOnDevice(entry);
    const frame = h('iframe', {
      class: 'documentViewer',
      src: address,
      title: entry.name,
      sandbox: frameRights[kind],
      allowfullscreen: true,
    });
    frame.addEventListener('load', () => hideElements(frame, documents.surroundings.viewerRules?.hiddenInFrames ?? []));
    page.setContent(frame);
    return () => {};
  };

/** Shows just the name of a document, with a button that opens it. */
const showCard: Show = async (page) => {
  const caption = page.type === 'VIDEO' ? 'Play' : 'Open';
  page.setContent(
    h(
      'div',
      { class: 'htmlFileName', onclick: () => void page.open() },
      h('img', { src: commonIcon(page.type).uri, alt: '' }),
      h('span', {}, page.entry.name),
      h('button', { type: 'button' }, caption),
    ),
  );
  return () => {};
};

const showByType: Partial<Record<ContentType, Show>> = {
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

/** Reads page numbers: "1,3-5" are four pages. Parts that are no numbers are left out. */
export function readPages(text: string): number[] {
  return text.split(',').flatMap((part) => {
    const [first = NaN, last = first] = part.split('-').map(Number);
    return first >= 1 && last >= first
      ? [...Array(Math.trunc(last - first) + 1).keys()].map((index) => first + index)
      : [];
  });
}

/** The page of one document in the viewer. The viewer unloads it while the user is more than one page away. */
export class DocumentPage extends Panel {
  readonly type: ContentType | undefined;
  private loading: AbortController | null = null;
  private removeContent = () => {};
  private angle = 0;
  /** Whether the user has opened the document itself in a page that showed only its name. */
  isOpened = false;
  /** Whether the device's copy could not be shown, so that it must be fetched again. */
  private isCopyBad = false;

  constructor(
    readonly documents: RecordDocuments,
    public entry: DocumentEntry,
    /** Opens the document in an app of the device, and shows errors to the user. */
    readonly openOnDevice: () => Promise<void>,
    /** Whether the host wants this document to open in an app of the device. */
    private readonly isForDevice = false,
  ) {
    super(
      h('div', { class: 'documentPage', id: entry.id, 'data-doctype': entry.docType, 'data-fileName': entry.name }),
    );
    this.type = contentTypeOf(entry.fileType);
    if (this.type === 'IMAGE') this.element.dataset.contentType = 'image';
    this.onDispose(() => this.unload());
  }

  /** Address from which the document is shown, if the host has set one. */
  get address(): string | undefined {
    return this.documents.addresses.get(this.entry.id);
  }

  private get show(): Show {
    if (this.showsNameOnly) return showCard;
    if (this.address && this.type !== 'IMAGE') return showFrame('address');
    return (this.type && showByType[this.type]) || showCard;
  }

  /** Whether the page shows just the name, because the document is to open in an app or viewer of the device. */
  get showsNameOnly(): boolean {
    const { onDevice = [] } = this.documents.surroundings.viewerRules ?? {};
    const opensOnDevice = !this.address && this.type !== undefined && onDevice.includes(this.type);
    return !this.isOpened && (this.isForDevice || opensOnDevice);
  }

  /** Opens a document of which the page shows the name. Without the native shell, the page itself shows it. */
  async open(): Promise<void> {
    if (hasNativeShell() || !this.showsNameOnly) return this.openOnDevice();
    this.isOpened = true;
    this.unload();
    await this.load();
  }

  read(signal: AbortSignal): Promise<Blob> {
    return this.documents.read(this.entry, signal, this.isCopyBad);
  }

  setContent(content: HTMLElement): void {
    this.element.replaceChildren(content);
  }

  /** Loads and shows the document, unless that has been done. */
  async load(): Promise<void> {
    if (this.loading) return;
    const { signal } = (this.loading = new AbortController());
    this.setContent(h('p', { class: 'pageNote', role: 'status' }, 'Loading'));
    try {
      const removeContent = await this.show(this, signal);
      if (signal.aborted) return removeContent();
      this.removeContent = removeContent;
      this.isCopyBad = false;
    } catch (error) {
      if (!signal.aborted) this.fail(error);
    }
  }

  /** Shows an error in place of the document, with a button that tries again. */
  fail(error: unknown): void {
    const retry = () => {
      this.isCopyBad = true;
      this.unload();
      void this.load();
    };
    const words = error instanceof Error ? error.message : String(error);
    this.setContent(
      h(
        'div',
        { class: 'pageNote', role: 'alert' },
        h('p', {}, words),
        h('button', { type: 'button', onclick: retry }, 'Try again'),
      ),
    );
  }

  unload(): void {
    this.loading?.abort();
    this.loading = null;
    this.removeContent();
    this.removeContent = () => {};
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
