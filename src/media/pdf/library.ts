import { getDocument, PDFWorker, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';

// The build for older web views: phones in the field are not renewed every year.
export type { PDFDocumentProxy, PDFPageProxy, RenderTask } from 'pdfjs-dist/legacy/build/pdf.mjs';

/**
 * Character maps, fonts and decoders, which few documents need. The app brings them itself: a device may be offline.
 */
class PackagedData {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const { addressOf } = await import('./data.ts');
    const address = addressOf(filename);
    const answer = address ? await fetch(address) : null;
    if (!answer?.ok) throw new Error(`${filename} is missing.`);
    return new Uint8Array(await answer.arrayBuffer());
  }
}

interface Reader {
  worker: PDFWorker;
  /** Rejects if the worker's code does not load. The library alone would wait for ever. */
  failure: Promise<never>;
}
let reader: Reader | undefined;

/** The library reads a page's text by "for await", which streams in Safari and on iPhones do not know. */
function completeStreams(): void {
  if (Symbol.asyncIterator in ReadableStream.prototype) return;
  Object.defineProperty(ReadableStream.prototype, Symbol.asyncIterator, {
    configurable: true,
    async *value(this: ReadableStream<unknown>) {
      const parts = this.getReader();
      for (let part = await parts.read(); !part.done; part = await parts.read()) yield part.value;
    },
  });
}

/** One worker reads all documents. */
function getReader(): Reader {
  if (reader) return reader;
  completeStreams();
  const address = new URL('../../../node_modules/pdfjs-dist/legacy/build/pdf.worker.min.mjs', import.meta.url);
  const port = new Worker(address, { type: 'module' });
  const failure = new Promise<never>((_, reject) => {
    port.onerror = () => {
      reader = undefined;
      reject(new Error('A part of the app that shows PDF documents could not be loaded. Please try again.'));
    };
  });
  failure.catch(() => {});
  return (reader = { worker: new PDFWorker({ port: port as unknown as null }), failure });
}

/** Messages for the user, by the name of the library's error. */
const errorTexts: Record<string, string> = {
  InvalidPDFException: 'This file is not a PDF that can be read.',
  PasswordException: 'This PDF opens only with a password. Please open it in another app.',
};

/** Rejects with a message for the user if the data is no PDF that can be read. */
export function openDocument(data: ArrayBuffer): Promise<PDFDocumentProxy> {
  const { worker, failure } = getReader();
  const opening = getDocument({
    data,
    worker,
    BinaryDataFactory: PackagedData,
    useWorkerFetch: false,
    cMapUrl: '/',
    standardFontDataUrl: '/',
    wasmUrl: '/',
    isEvalSupported: false,
  });
  const opened = opening.promise.catch((error: Error) => {
    throw new Error(errorTexts[error.name] ?? error.message, { cause: error });
  });
  return Promise.race([opened, failure]);
}
