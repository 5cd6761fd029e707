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

/** Code that reads documents beside the page. */
const workerAddress = new URL('../../../node_modules/pdfjs-dist/legacy/build/pdf.worker.min.mjs', import.meta.url);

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

/** Returns the address of a script that a worker of this page may run. */
function workerScript(): string {
  const { href, origin } = workerAddress;
  if (origin === new URL(location.href).origin) return href;
  // Browsers start no worker from another origin. But a script of the page's own may import one.
  return URL.createObjectURL(new Blob([`import ${JSON.stringify(href)};`], { type: 'text/javascript' }));
}

/** Rejects if the page forbids workers, or if the worker's code does not load. */
const startWorker = () =>
  new Promise<Worker>((resolve, reject) => {
    const worker = new Worker(workerScript(), { type: 'module' });
    // The first message tells that the worker is ready.
    worker.addEventListener('message', () => resolve(worker), { once: true });
    worker.addEventListener('error', () => reject(new Error('The worker has not started.')), { once: true });
  });

/** Runs the worker's code in the page. */
async function readInPage(): Promise<MessagePort> {
  const page = globalThis as { pdfjsWorker?: unknown };
  // The page may show documents by a version of its own, which looks for its code here.
  const { pdfjsWorker } = page;
  const { WorkerMessageHandler } = (await import(/* @vite-ignore */ workerAddress.href)) as WorkerCode;
  page.pdfjsWorker = pdfjsWorker;
  const { port1, port2 } = new MessageChannel();
  port1.start();
  port2.start();
  WorkerMessageHandler.initializeFromPort(port2);
  return port1;
}
interface WorkerCode {
  WorkerMessageHandler: { initializeFromPort(port: MessagePort): void };
}

let reader: Promise<PDFWorker> | undefined;

async function startReader(): Promise<PDFWorker> {
  completeStreams();
  const port = await startWorker().catch(readInPage);
  return new PDFWorker({ port: port as unknown as null });
}

/** Returns the worker that reads all documents. Rejects with a message for the user if its code does not load. */
const getReader = (): Promise<PDFWorker> =>
  (reader ??= startReader().catch((error: unknown) => {
    reader = undefined;
    const message = 'A part of the app that shows PDF documents could not be loaded. Please try again.';
    throw new Error(message, { cause: error });
  }));

/** Messages for the user, by the name of the library's error. */
const errorTexts: Record<string, string> = {
  InvalidPDFException: 'This file is not a PDF that can be read.',
  PasswordException: 'This PDF opens only with a password. Please open it in another app.',
};

/** Rejects with a message for the user if the data is no PDF that can be read. */
export async function openDocument(data: ArrayBuffer): Promise<PDFDocumentProxy> {
  const worker = await getReader();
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
  return opening.promise.catch((error: Error) => {
    throw new Error(errorTexts[error.name] ?? error.message, { cause: error });
  });
}
