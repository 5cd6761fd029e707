/*
 * Measures how long the attachments plugin takes to read and draw 300 documents, against reading
 * the same list and setting the finished markup in one go. `prepare` has to run first: it swaps in
 * a host that answers from memory, then draws the tiles once to record the markup that `baseline`
 * puts back. Both sides draw into the shared `place`, which `tidy` empties after a run.
 */
import { blankDocument, readDocuments, writeDocuments } from '../src/contract/index.ts';
import { h } from '../src/kit/index.ts';
import { hostPlugins } from '../src/plugins/index.ts';
import { surroundingsFor } from '../src/veltoriaExt/host/index.ts';
import { AttachmentsPlugin } from '../src/veltoriaExt/record/index.ts';
import type { BenchRow } from './row.ts';

const place = h('div');
const list = writeDocuments(
  Array.from({ length: 300 }, (_, index) => ({
    ...blankDocument,
    id: `D${index}`,
    name: `Report ${index}.pdf`,
    fileType: 'pdf',
    docType: 'Other documents',
    createdAt: '01-Feb-2026 10:00:00',
  })),
);
let markup = '';

/** Makes the browser lay out the page at once. */
const layOut = () => place.getBoundingClientRect().height;

async function showTiles(): Promise<void> {
  const plugin = new AttachmentsPlugin();
  plugin.init({ OBJ_NAME: 'sales_order', REF_SERIES: 'S-ORD', REF_ID: 'SO-1' });
  place.append(plugin.getViewUI().element);
  // Resolves at the first change that finds a tile in `place`, so the measured time includes the
  // plugin's asynchronous loading.
  await new Promise<void>((resolve) =>
    new MutationObserver((_, watch) => {
      if (!place.querySelector('.attachedFile')) return;
      watch.disconnect();
      resolve();
    }).observe(place, { childList: true, subtree: true }),
  );
  layOut();
}

async function prepare(): Promise<void> {
  const answers: Record<string, string> = { DOCUMENT_GET_DATA: list, GET_ATT_CONFIG_DATA: '{"docTypes":[]}' };
  hostPlugins((options) => ({
    ...surroundingsFor(options),
    // An action that is not in `answers` gets an empty JSON object instead of failing.
    ask: async ({ parameters }) => answers[String(parameters?.ACTION)] ?? '{}',
  }));
  // Outside the document `place` would have no layout, and `layOut` would measure nothing.
  document.body.append(place);
  await showTiles();
  markup = place.innerHTML;
  place.replaceChildren();
}

export const rows: BenchRow[] = [
  {
    name: '300 documents read and shown, beside their list read and their markup set at once',
    limit: 1.5,
    prepare,
    ours: showTiles,
    baseline() {
      readDocuments(list);
      place.innerHTML = markup;
      layOut();
    },
    tidy: () => place.replaceChildren(),
  },
];
