import { PdfView } from '../../src/media/index.ts';
import { writePdf } from '../../server/company/files/write.ts';

// A document of 200 pages, or of `?pages=…`, as it shows on the device at hand.
const count = Number(new URLSearchParams(location.search).get('pages') ?? 200);
const lines = (page: number) =>
  Array.from({ length: 36 }, (_, line) => `Item ${page * 36 + line + 1}, price ${(line * 1.25 + 3).toFixed(2)}`);
const file = writePdf(
  'Price list',
  Array.from({ length: count }, (_, page) => lines(page)),
);
document.body.style.height = '100dvh';
await new PdfView(document.body).show(new Blob([file]), { title: 'Price list' });
