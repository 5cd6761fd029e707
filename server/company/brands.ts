import { Brand } from '../../src/contract/index.ts';
import { writePdf, writeZip } from './files/write.ts';

type Content = Uint8Array<ArrayBuffer>;

/** A zip archive with a web page for each saying. A link leads to the next page, and from the last one to the first. */
const slides = (name: string, sayings: string[]) =>
  writeZip(
    Object.fromEntries(
      sayings.map((saying, index) => [
        index ? `page${index + 1}.html` : 'index.html',
        `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${name}</title>` +
          '<style>body{margin:0;display:grid;place-content:center;gap:24px;height:100vh;font:600 26px sans-serif;' +
          'text-align:center;color:#fff;background:#1b4f3a}a{color:#ffe08a;font-size:18px}</style>' +
          `<div>${saying}</div><a href="${index === sayings.length - 1 ? 'index' : `page${index + 2}`}.html">Go on</a>`,
      ]),
    ),
  );
const leaflet = (name: string, ...pages: string[][]) => writePdf(name, pages);

/** Brands with their presentations. Null stands for the company's film, which the caller of `brandFiles` passes. */
const presented: [name: string, fileName: string, content: ((name: string) => Content) | null][] = [
  ['Ellery Flour', 'ellery-flour.mp4', null],
  [
    'Harbour Oats',
    'harbour-oats.pdf',
    (name) => leaflet(name, ['Whole grain, rolled on the day it is sold.'], ['Keeps for nine months.', '12 x 500 g']),
  ],
  [
    'North Field Honey',
    'north-field-honey.zip',
    (name) => slides(name, ['From forty farms', 'Never heated', 'In glasses that come back']),
  ],
  ['Old Quay Coffee', 'old-quay-coffee.mp4', null],
  ['Bright Day Soap', 'bright-day-soap.pdf', (name) => leaflet(name, ['Olive oil and nothing else.', '24 x 100 g'])],
  ['Linden Tea', 'linden-tea.zip', (name) => slides(name, ['Picked in June', 'Dried in the shade'])],
  ['Ellery Semolina', 'ellery-semolina.pdf', (name) => leaflet(name, ['Fine, medium and coarse.', '10 x 1 kg'])],
];

export const brands: Brand[] = presented.map(([brand_name, file_name], index) => ({
  brand_doc_id: `BR${101 + index}`,
  brand_name,
  file_name,
}));

/** Presentations of the brands, as files. */
export const brandFiles = (film: () => Content) =>
  brands.map(({ brand_doc_id: id, brand_name, file_name: name }, index) => ({
    id,
    name,
    content: () => presented[index]![2]?.(brand_name) ?? film(),
  }));
