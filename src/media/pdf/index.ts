import { messageOf, writeLog } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { ZoomArea } from '../zoom.ts';
import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from './library.ts';
import './pdf.css';
import { createTextLayer } from './text-layer.ts';

/** Most pixels that a page's canvas may have: browsers draw no more, and a phone may lack the memory for that many. */
const mostPoints = 8_000_000;

/** One page, drawn as long as it is near. */
class PdfPage {
  readonly element: HTMLElement;
  private isNear = false;
  private drawing: RenderTask | null = null;
  /** Width of the canvas that shows. */
  private drawnWidth = 0;
  private canvas: HTMLCanvasElement | null = null;
  /** Stays while the page is drawn anew. */
  private words: HTMLElement | null = null;

  constructor(
    private readonly document: PDFDocumentProxy,
    readonly number: number,
    label: string,
    private readonly isSelectable: boolean,
  ) {
    this.element = h('div', { class: 'pdf-page', role: 'group', 'aria-label': label });
  }

  setSize({ width, height }: { width: number; height: number }): void {
    this.element.style.aspectRatio = `${width} / ${height}`;
  }

  /** Draws the page, or draws it again in the resolution that its new size needs. */
  async draw(): Promise<void> {
    this.isNear = true;
    const page = await this.document.getPage(this.number);
    const size = page.getViewport({ scale: 1 });
    this.setSize(size);
    const wanted = this.element.clientWidth * window.devicePixelRatio;
    const width = Math.floor(Math.min(wanted, Math.sqrt((mostPoints * size.width) / size.height)));
    if (!this.isNear || !width || width === this.drawnWidth) return;
    this.drawing?.cancel();
    const viewport = page.getViewport({ scale: width / size.width });
    const canvas = h('canvas', { width, height: Math.floor(viewport.height), 'aria-hidden': 'true' });
    const drawing = (this.drawing = page.render({ canvas, viewport }));
    try {
      await drawing.promise;
    } catch (error) {
      // Another size is drawn already, or the page is far away by now.
      if ((error as Error).name === 'RenderingCancelledException') return;
      throw error;
    }
    this.drawnWidth = width;
    if (this.canvas) this.canvas.replaceWith(canvas);
    else this.element.prepend(canvas);
    this.canvas = canvas;
    if (!this.words) void this.addWords(page);
  }

  /**
   * Adds the page's words for selections, screen readers and the browser's search. The drawing shows without them, too.
   */
  private async addWords(page: PDFPageProxy): Promise<void> {
    const place = (this.words = h('div'));
    this.element.append(place);
    try {
      const words = this.isSelectable ? await createTextLayer(page) : h('p', {}, await wordsOf(page));
      if (this.words === place) place.replaceWith((this.words = words));
    } catch (error) {
      writeLog(`Page ${this.number} shows without its text: ${messageOf(error)}`);
    }
  }

  /** Removes the drawing to free its memory. */
  clear(): void {
    this.isNear = false;
    this.drawing?.cancel();
    this.drawing = null;
    this.drawnWidth = 0;
    if (this.canvas) this.canvas.width = this.canvas.height = 0;
    this.canvas = this.words = null;
    this.element.replaceChildren();
  }
}

async function wordsOf(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? ' ' : '') : '')).join('');
}

export interface PdfSettings {
  /** Title of the document. Screen readers hear it first. */
  title: string;
  /** Numbers of the pages to show; all when there are none. */
  pages?: number[];
  /** Its texts can be selected. A double click on them selects a word then, and zooms only beside them. */
  isSelectable?: boolean;
  /** Runs when a page cannot be drawn. */
  onFault?: (error: unknown) => void;
}

/**
 * A PDF in an element of the page, as wide and as high as that is: its pages stand below each other and are drawn as
 * they come near. The library loads with the first document.
 *
 *   const view = new PdfView(place);
 *   await view.show(file, { title: 'Delivery note' });
 *   view.dispose();
 */
export class PdfView {
  readonly area: ZoomArea;
  private readonly content = h('div', { class: 'pdf-pages' });
  private document: PDFDocumentProxy | null = null;
  private pages: PdfPage[] = [];
  private readonly near = new Set<PdfPage>();
  private fault: (error: unknown) => void = () => {};
  private readonly observer: IntersectionObserver;
  private readonly size: ResizeObserver;
  private timer = 0;

  constructor(place: HTMLElement) {
    this.area = new ZoomArea(this.content);
    place.replaceChildren(this.area.element);
    this.observer = new IntersectionObserver((entries) => this.follow(entries), {
      root: this.area.element,
      rootMargin: '50%',
    });
    this.size = new ResizeObserver(() => this.sharpen());
    this.size.observe(this.content);
  }

  get pageCount(): number {
    return this.pages.length;
  }

  /** Resolves when the first page shows. Rejects when the file is no PDF that can be read. */
  async show(file: Blob, { title, pages = [], isSelectable = false, onFault }: PdfSettings): Promise<void> {
    const [{ openDocument }, data] = await Promise.all([import('./library.ts'), file.arrayBuffer()]);
    const document = await openDocument(data);
    if (this.area.disposed) return void document.loadingTask.destroy();
    this.clear();
    this.document = document;
    this.fault = onFault ?? (() => {});
    const numbers = pages.filter((page) => page >= 1 && page <= document.numPages);
    const shown = numbers.length ? numbers : Array.from({ length: document.numPages }, (_, index) => index + 1);
    this.pages = shown.map((number) => new PdfPage(document, number, `${title}, page ${number}`, isSelectable));
    // The first page does not wait until there is room for hundreds of others.
    const [first, ...others] = this.pages;
    this.content.append(first!.element);
    await first!.draw();
    if (this.document !== document) return;
    // Most documents have pages of one size. The others take theirs when they come near.
    const size = (await document.getPage(shown[0]!)).getViewport({ scale: 1 });
    for (const page of others) page.setSize(size);
    this.content.append(...others.map(({ element }) => element));
    for (const { element } of this.pages) this.observer.observe(element);
  }

  private follow(entries: IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const page = this.pages.find(({ element }) => element === target);
      if (!page) continue;
      if (isIntersecting) {
        this.near.add(page);
        this.draw(page);
      } else if (this.near.delete(page)) page.clear();
    }
  }

  private draw(page: PdfPage): void {
    page.draw().catch((error) => this.area.disposed || this.fault(error));
  }

  /**
   * Draws the near pages again after a change of size, once the fingers rest. Until then the old drawing is stretched.
   */
  private sharpen(): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.near.forEach((page) => this.draw(page)), 200);
  }

  private clear(): void {
    this.observer.disconnect();
    for (const page of this.pages) page.clear();
    this.near.clear();
    this.pages = [];
    this.content.replaceChildren();
    void this.document?.loadingTask.destroy();
    this.document = null;
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.clear();
    this.size.disconnect();
    this.area.dispose();
  }
}
