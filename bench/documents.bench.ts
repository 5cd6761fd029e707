import { getDocument, PDFWorker } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { writePdf } from '../server/company/files/write.ts';
import { startSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { documentServlet, passwordDigest } from '../src/contract/index.ts';
import { h } from '../src/kit/index.ts';
import { PdfView } from '../src/media/index.ts';
import { askWithoutSession } from '../src/net/signin/index.ts';
import { appSurroundings } from '../src/plugins/host/surroundings.ts';
import { ContentPlugin } from '../src/plugins/documents/index.ts';
import { FileUploader, hostPlugins, PickedFile, wrapFile } from '../src/plugins/index.ts';
import { leftOver } from './left-over.ts';
import type { BenchRow } from './row.ts';

const place = h('div', { style: 'position: fixed; inset: 0' });
let pdf: Blob;

function preparePdf(): void {
  const lines = (page: number) => Array.from({ length: 40 }, (_, line) => `Item ${page * 40 + line}    12.50`);
  pdf = new Blob([
    writePdf(
      'Price list',
      Array.from({ length: 200 }, (_, page) => lines(page)),
    ),
  ]);
  document.body.append(place);
}

async function showFirstPage(): Promise<void> {
  const view = new PdfView(place);
  await view.show(pdf, { title: 'Price list' });
  // Closing the view belongs to the measured time, as the other side destroys its document too.
  view.dispose();
}

let worker: PDFWorker | undefined;

async function drawFirstPage(): Promise<void> {
  const address = new URL('../node_modules/pdfjs-dist/legacy/build/pdf.worker.min.mjs', import.meta.url);
  // The worker is made on the first run and kept, so later runs do not pay for its start. pdf.js
  // leaves a worker that was handed to it alive when the document is destroyed.
  worker ??= PDFWorker.create({ port: new Worker(address, { type: 'module' }) });
  // Each run needs a new buffer, because pdf.js may transfer the data to its worker, and the
  // buffer is unusable afterwards.
  const document = await getDocument({ data: await pdf.arrayBuffer(), worker }).promise;
  const page = await document.getPage(1);
  // Scales the page to the width of the window: a page 600 units wide in a window of 390 pixels
  // gets a scale of 0.65.
  const viewport = page.getViewport({ scale: innerWidth / page.getViewport({ scale: 1 }).width });
  const canvas = h('canvas', { width: viewport.width, height: viewport.height });
  place.replaceChildren(canvas);
  await page.render({ canvas, viewport }).promise;
  await document.loadingTask.destroy();
}

/** Opens and closes the documents of an order in turn. Returns the kilobytes that each leaves behind. */
async function memoryKept(): Promise<number> {
  const suite = startSuite();
  suite.signIn('MAYA');
  Object.assign(VeltoConstants, { userId: 'MAYA', hostUrl: location.origin, GEO_POS_OPTION: '0' });
  VeltoGlobal.getInstance().setSignedIn(true);
  hostPlugins(() => appSurroundings);
  let opened = 0;
  return leftOver(async () => {
    const plugin = new ContentPlugin();
    plugin.init({ OBJ_NAME: 'sales_order', REF_SERIES: 'S-ORD', REF_ID: 'SO-1140', SWIPE_NAVIGATION: false });
    // The counter alternates between D1 and D2, so no document is opened twice in a row.
    plugin.setPluginData({ docId: `D${(opened++ % 2) + 1}` });
    plugin.getViewUI();
    // Waits until the page is drawn, as a canvas or an image, so that a fully opened document is
    // closed.
    while (!document.querySelector('.documentPage :is(canvas, img)')) await new Promise(requestAnimationFrame);
    plugin.dispose();
    suite.requests.length = 0;
  });
}

const content = new Uint8Array(500_000);
/**
 * Makes new files on every call, so no run gets a file that an earlier one has used. They share
 * the same 500,000 bytes, and 20 of them send 10 MB.
 */
const files = () =>
  Array.from({ length: 20 }, (_, index) => PickedFile.fromPage(new File([content], `photo-${index}.png`)));
const record = { objName: 'sales_order', refSeries: 'S-ORD', refId: 'SO-1001' };
const details = { docType: 'Other documents', description: '', metadata: '', expiresOn: '', mayDownload: false };

async function prepareUpload(): Promise<void> {
  Object.assign(VeltoConstants, { userId: 'MAYA', hostUrl: location.origin, GEO_POS_OPTION: '0' });
  const login = { action: 'MVLOGIN', isSHA256Appld: 'true', conApplNm: 'SFA' };
  const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), ...login };
  await askWithoutSession('AuthenticateServlet', user, 'POST');
  hostPlugins(() => appSurroundings);
}

async function upload(): Promise<void> {
  const { failed } = await new FileUploader(appSurroundings).run(
    files().map((file) => wrapFile(file, file.id, record, details)),
  );
  // Failures come back as a list. Throwing here keeps a run that sent too little from passing as a
  // fast one.
  if (failed[0]) throw new Error(failed[0].error);
}

async function post(): Promise<void> {
  for (const file of files()) {
    const { upload: first, commit } = wrapFile(file, file.id, record, details);
    const form = new FormData();
    form.append('file', await file.read(), file.name);
    // Two requests for each file, 40 in all, strictly in turn: the file has to arrive before its
    // commit.
    for (const [parameters, body] of [
      [first, form],
      [commit!, undefined],
    ] as const) {
      const address = `/tarvex/${documentServlet}?${new URLSearchParams(parameters as Record<string, string>)}`;
      // Reading the answer to its end makes the next request wait for the complete exchange.
      await (await fetch(address, { method: 'POST', body })).text();
    }
  }
}

export const rows: BenchRow[] = [
  {
    name: 'First page of a PDF of 200, beside its library alone',
    limit: 1.3,
    prepare: preparePdf,
    ours: showFirstPage,
    baseline: drawFirstPage,
    tidy: () => place.replaceChildren(),
  },
  { name: 'Memory that a document keeps when it is closed', limit: 8, unit: 'KB', figure: memoryKept },
  {
    name: '20 files of 500 KB to the server, beside plain requests',
    limit: 1.3,
    prepare: prepareUpload,
    ours: upload,
    baseline: post,
    runs: 5,
  },
];
