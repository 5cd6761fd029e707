import { messageOf, writeLog } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { ZoomArea } from '../zoom.ts';
import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from './library.ts';
import './pdf.css';
import { createTextLayer } from './text-layer.ts';

/** Most pixels that a page's canvas may have: browsers draw no more, and a phone may lack the memory for that many. */
const maxPixels = 8_000_000;

/** A page of the document. It has a drawing only while it is in view or near it. */
class PdfPage {
  readonly element: HTMLElement;
  private isNear = false;
  private drawing: RenderTask | null = null;
  /** Width of the shown canvas in pixels; 0 if there is none. */
  private drawnWidth = 0;
  private canvas: HTMLCanvasElement | null = null;
  /** The page's text over the drawing. It stays when the page is drawn again, so that a selection lasts. */
  private text: HTMLElement | null = null;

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
    const sharpWidth = this.element.clientWidth * window.devicePixelRatio;
    const width = Math.floor(Math.min(sharpWidth, Math.sqrt((maxPixels * size.width) / size.height)));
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
    if (!this.text) void this.addText(page);
  }

  /**
   * Adds the page's text for selections, screen readers and the browser's search. The drawing shows before it.
   */
  private async addText(page: PDFPageProxy): Promise<void> {
    const placeholder = (this.text = h('div'));
    this.element.append(placeholder);
    try {
      const text = this.isSelectable ? await createTextLayer(page) : h('p', {}, await readText(page));
      if (this.text === placeholder) placeholder.replaceWith((this.text = text));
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
    this.canvas = this.text = null;
    this.element.replaceChildren();
  }
}

async function readText(page: PDFPageProxy): Promise<string> {
  const { items } = await page.getTextContent();
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? ' ' : '') : '')).join('');
}

export interface PdfSettings {
  /** Title of the document. Screen readers hear it first. */
  title: string;
  /** Numbers of the pages to show, counted from 1; all if there are none. */
  pages?: number[];
  /** Lets the user select text. A double click on text selects a word then; elsewhere it zooms. */
  isSelectable?: boolean;
  /** Runs when a page cannot be drawn. */
  onFault?: (error: unknown) => void;
}

/**
 * A PDF that fills an element. Its pages stand below each other, and are drawn when they come near the view. The
 * library loads with the first document.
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
  private readonly nearPages = new Set<PdfPage>();
  private onFault: (error: unknown) => void = () => {};
  private readonly observer: IntersectionObserver;
  private readonly resizeObserver: ResizeObserver;
  private redrawTimer = 0;

  constructor(container: HTMLElement) {
    this.area = new ZoomArea(this.content);
    container.replaceChildren(this.area.element);
    this.observer = new IntersectionObserver((entries) => this.updateNearPages(entries), {
      root: this.area.element,
      rootMargin: '50%',
    });
    this.resizeObserver = new ResizeObserver(() => this.redrawSoon());
    this.resizeObserver.observe(this.content);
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
    this.onFault = onFault ?? (() => {});
    const numbers = pages.filter((page) => page >= 1 && page <= document.numPages);
    const shownNumbers = numbers.length ? numbers : [...Array(document.numPages).keys()].map((index) => index + 1);
    this.pages = shownNumbers.map((number) => new PdfPage(document, number, `${title}, page ${number}`, isSelectable));
    // The first page shows before the elements of hundreds of others are made.
    const [first, ...others] = this.pages;
    this.content.append(first!.element);
    await first!.draw();
    if (this.document !== document) return;
    // Most documents have pages of one size. A page of another size gets it when it is drawn.
    const size = (await document.getPage(shownNumbers[0]!)).getViewport({ scale: 1 });
    for (const page of others) page.setSize(size);
    this.content.append(...others.map(({ element }) => element));
    for (const { element } of this.pages) this.observer.observe(element);
  }

  private updateNearPages(entries: IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      const page = this.pages.find(({ element }) => element === target);
      if (!page) continue;
      if (isIntersecting) {
        this.nearPages.add(page);
        this.draw(page);
      } else if (this.nearPages.delete(page)) page.clear();
    }
  }

  private draw(page: PdfPage): void {
    page.draw().catch((error) => this.area.disposed || this.onFault(error));
  }

  /**
   * Draws the near pages again when their size has stopped changing. Until then the old drawings are stretched.
   */
  private redrawSoon(): void {
    clearTimeout(this.redrawTimer);
    this.redrawTimer = window.setTimeout(() => this.nearPages.forEach((page) => this.draw(page)), 200);
  }

  private clear(): void {
    this.observer.disconnect();
    for (const page of this.pages) page.clear();
    this.nearPages.clear();
    this.pages = [];
    this.content.replaceChildren();
    void this.document?.loadingTask.destroy();
    this.document = null;
  }

  dispose(): void {
    clearTimeout(this.redrawTimer);
    this.clear();
    this.resizeObserver.disconnect();
    this.area.dispose();
  }
}
