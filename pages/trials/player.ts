/*
 * Plays a presentation in a modal dialog of the page. `playPresentation` flattens the brands of
 * the flow into one row of slides, and `draw` turns the file of a slide into an element. Back and
 * Next call `show` again with the neighbouring index.
 */
import { answerInBrowser } from '../../src/bridges/native/stand-in/index.ts';
import type { FlowDocument, PresentationFlow } from '../../src/contract/index.ts';
import { h } from '../../src/kit/index.ts';

/**
 * Keys are in lower case, as `draw` lowers the type before it looks here. A type that is missing
 * shows only its size in bytes.
 */
const types: Record<string, string> = { pdf: 'application/pdf', png: 'image/png', jpg: 'image/jpeg', mp4: 'video/mp4' };

/** Shows a document from its file on the device; of an archive only the size. */
async function draw({ FILE_PATH, FILE_TYPE_ATTACH }: FlowDocument): Promise<HTMLElement> {
  // Drops the first character of the path, so '/a.pdf' is read as 'a.pdf'.
  const content = (await answerInBrowser('DeviceFiles', 'read', [FILE_PATH.slice(1)])) as ArrayBuffer | null;
  if (!content) return h('p', { role: 'alert' }, `There is no file ${FILE_PATH}`);
  const type = FILE_TYPE_ATTACH.toLowerCase();
  const src = URL.createObjectURL(new Blob([content], { type: types[type] }));
  const style = 'display: block; width: 100%; height: 45vh; border: 0; object-fit: contain';
  // Browsers commonly block autoplay with sound, hence `muted`.
  if (type === 'mp4') return h('video', { src, style, controls: true, autoplay: true, muted: true });
  if (type === 'pdf') return h('iframe', { src, style, title: 'Document' });
  if (types[type]) return h('img', { src, style, alt: '' });
  return h('p', {}, `${content.byteLength} bytes`);
}

/** Stands in for the native shell's player: shows one document after another, over the app. */
export async function playPresentation(text: string): Promise<void> {
  const { PRES_FLOW } = JSON.parse(text) as PresentationFlow;
  // Two brands with 2 and 3 documents give 5 slides; each keeps its brand for the heading.
  const slides = PRES_FLOW.BRANDS.flatMap((brand) => brand.DOCS.map((document) => ({ brand, document })));
  const player = h('dialog', { 'aria-label': 'Player', style: 'width: min(90vw, 640px)' });
  let place = 0;
  const show = async (index: number): Promise<void> => {
    place = index;
    const { brand, document } = slides[index]!;
    const pages = document.PAGE_INFO.trim() ? `, pages ${document.PAGE_INFO}` : '';
    const step = (name: string, by: number) =>
      h('button', { disabled: !slides[index + by], onclick: () => void show(index + by) }, name);
    const close = h('button', { onclick: () => player.remove() }, 'Close player');
    const title = h('h2', {}, `${document.ORDER} of ${slides.length}: ${brand.DESCRIPTION}`);
    const content = await draw(document);
    // Reading takes time. If the user has moved on meanwhile, `place` differs and the late slide
    // is dropped.
    if (place === index)
      player.replaceChildren(
        title,
        h('p', {}, document.DOC_NAME + pages),
        content,
        step('Back', -1),
        step('Next', 1),
        close,
      );
  };
  document.body.append(player);
  // A dialog must be in the document before `showModal`, or it throws.
  player.showModal();
  await show(0);
}
