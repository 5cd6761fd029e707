import type { PDFDocumentProxy } from './library.ts';

/** Small pictures of a PDF's pages. */
export interface PagePictures {
  readonly count: number;
  /** Draws a page, counted from 1, with a width in pixels. */
  draw(number: number, width: number): Promise<HTMLCanvasElement>;
  dispose(): void;
}

/** Rejects with a message for the user if the file is no PDF that can be read. */
export async function openPagePictures(file: Blob): Promise<PagePictures> {
  const [{ openDocument }, data] = await Promise.all([import('./library.ts'), file.arrayBuffer()]);
  const document: PDFDocumentProxy = await openDocument(data);
  return {
    count: document.numPages,
    async draw(number, width) {
      const page = await document.getPage(number);
      const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width });
      const canvas = Object.assign(window.document.createElement('canvas'), {
        width,
        height: Math.floor(viewport.height),
      });
      await page.render({ canvas, viewport }).promise;
      return canvas;
    },
    dispose: () => void document.loadingTask.destroy(),
  };
}
