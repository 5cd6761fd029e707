import { h } from '../../kit/index.ts';
import type { PDFPageProxy } from './library.ts';

type Matrix = number[];

/** Product of two transformations, each as in `DOMMatrix`: a, b, c, d, e, f. */
const multiply = ([a, b, c, d, e, f]: Matrix, [g, i, j, k, l, m]: Matrix): Matrix => [
  a! * g! + c! * i!,
  b! * g! + d! * i!,
  a! * j! + c! * k!,
  b! * j! + d! * k!,
  a! * l! + c! * m! + e!,
  b! * l! + d! * m! + f!,
];

let measuringContext: CanvasRenderingContext2D | null = null;
/** Width of a text in a font of the size 1. */
function widthOf(text: string, fontFamily: string): number {
  measuringContext ??= document.createElement('canvas').getContext('2d')!;
  measuringContext.font = `100px ${fontFamily}`;
  return measuringContext.measureText(text).width / 100;
}

const percentOf = (part: number, whole: number) => `${((100 * part) / whole).toFixed(3)}%`;

/**
 * The words of a page as transparent text over its drawing, so that they can be selected. All measures are shares of
 * the page's width: the layer grows with the page and is never made anew, which would end a selection.
 */
export async function createTextLayer(page: PDFPageProxy): Promise<HTMLElement> {
  const { items, styles } = await page.getTextContent();
  const { transform, width, height } = page.getViewport({ scale: 1 });
  const layer = h('div', { class: 'pdf-text' });
  for (const item of items) {
    if (!('str' in item)) continue;
    const { fontFamily = 'sans-serif', ascent = 0.8 } = styles[item.fontName] ?? {};
    const [a = 0, b = 0, c = 0, d = 0, left = 0, baseline = 0] = multiply(transform, item.transform as Matrix);
    const [angle, size] = [Math.atan2(b, a), Math.hypot(c, d)];
    if (item.str && size) {
      const ascentSize = (Number.isFinite(ascent) && ascent > 0 ? ascent : 0.8) * size;
      const naturalWidth = widthOf(item.str, fontFamily) * size;
      const stretch = naturalWidth && item.width ? item.width / naturalWidth : 1;
      const word = h('span', {}, item.str);
      Object.assign(word.style, {
        left: percentOf(left + ascentSize * Math.sin(angle), width),
        top: percentOf(baseline - ascentSize * Math.cos(angle), height),
        fontFamily,
        fontSize: `${((100 * size) / width).toFixed(3)}cqw`,
        transform: `rotate(${angle}rad) scaleX(${stretch.toFixed(4)})`,
      });
      layer.append(word);
    }
    if (item.hasEOL) layer.append(h('br'));
  }
  return layer;
}
