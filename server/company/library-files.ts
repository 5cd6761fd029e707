/*
 * Makes up the content library's sample files by joining single files, a series of leaflets and
 * the business papers into one list with ids. Each entry describes its file and carries a function
 * that creates the bytes. The descriptions are ready when the module loads, while PDFs, archives
 * and pictures declared here are written only when `content` is called. The page counts are stated
 * separately from the content, so both must be changed together.
 */
import { businessPapers } from './business-papers.ts';
import { paintPicture, writePdf, writeZip } from './files/write.ts';

type Content = Uint8Array<ArrayBuffer>;

/** A sample file of the content library. */
export interface LibraryFile {
  id: string;
  name: string;
  docType: string;
  /** Title of its card in the library. */
  title: string;
  descr: string;
  /** Number of pages; 0 for a file without pages. */
  pages: number;
  /** Values that were extracted from the file, by name. */
  extracted?: Record<string, string>;
  /** Records that it belongs to when the server starts: "sales_order/SO-1139". */
  recordPaths?: string[];
  isShared?: boolean;
  isLocked?: boolean;
  /**
   * Callers have to await the result, since a picture is packed asynchronously while PDFs and
   * archives are returned at once.
   */
  content: () => Content | Promise<Content>;
}

/**
 * Each chapter fills one page of a brochure. `next-year.pdf` states its 12 pages as a plain
 * number, so adjust that when adding or removing a chapter.
 */
const chapters = [
  ['The range', 'Flour, oats, honey, coffee, soap and tea.'],
  ['Flour', 'Milled on the day of delivery. Types 405, 550 and 1050.'],
  ['Oats', 'Rolled or cut. 12 x 500 g.'],
  ['Honey', 'From forty farms, never heated.'],
  ['Coffee', 'Roasted on the old quay, every Tuesday.'],
  ['Soap', 'Olive oil and nothing else.'],
  ['Tea', 'Linden blossom, picked in June.'],
  ['Displays', 'Stands for 40 or 80 packets.'],
  ['Delivery', 'Within 24 hours to all depots.'],
  ['Terms', '30 days net.'],
  ['Contacts', 'Your representative knows more.'],
  ['Order form', 'Fill in, sign, hand over.'],
];
/**
 * Returns a function, not the PDF, so that it can serve directly as `content`. The empty string
 * leaves a blank line between the chapter's name and its words.
 */
const brochure = (title: string) => () =>
  writePdf(
    title,
    chapters.map(([name, words]) => [name!, '', words!]),
  );

const seasons = ['Spring', 'Summer', 'Autumn', 'Winter'];
/**
 * Four products in three seasons make twelve leaflets. Spring has one page, summer two and autumn
 * three.
 */
const leaflets = ['Flour', 'Oats', 'Honey', 'Coffee'].flatMap((product) =>
  seasons.slice(0, 3).map((season, index): Omit<LibraryFile, 'id'> => ({
    name: `${product}~${season}.pdf`.toLowerCase(),
    docType: 'Leaflet',
    title: `${product}, ${season.toLowerCase()} leaflet`,
    descr: `#${season.toLowerCase()} #${product.toLowerCase()}`,
    pages: index + 1,
    // The number of pages has to match `pages` above, so both use `index + 1`.
    content: () =>
      writePdf(
        `${product} in ${season.toLowerCase()}`,
        Array.from({ length: index + 1 }, (_, page) => [`Offer ${page + 1}`, 'For as long as stocks last.']),
      ),
  })),
);

const orderLines = ['Albion Stores', 'Reference PO-7731, second call', '', '24  Wheat flour', '12  Rolled oats'];
/**
 * These values are set by hand and are not read from the PDF that `orderLines` produces.
 */
const extractedValues = {
  cust_code: 'C1001',
  reference: 'PO-7731, call 2',
  remarks: 'Ring twice, then use the gate at the back.',
};
/**
 * The first slide is the start page `index.html`; the others become `slide2.html` and
 * `slide3.html`.
 */
const talkSlides = Object.fromEntries(
  ['Who we are', 'What we mill', 'How we deliver'].map((title, index) => [
    index ? `slide${index + 1}.html` : 'index.html',
    `<!doctype html><title>${title}</title><body><h1>${title}</h1>`,
  ]),
);

const singleFiles: Omit<LibraryFile, 'id'>[] = [
  {
    name: 'range-brochure.pdf',
    docType: 'Brochure',
    title: 'The whole range',
    descr: 'For new customers #spring #range',
    pages: chapters.length,
    content: brochure('The whole range'),
  },
  {
    name: 'order-albion.pdf',
    docType: 'Order',
    title: 'Order of Albion Stores',
    descr: 'Came by fax #orders',
    pages: 1,
    extracted: extractedValues,
    recordPaths: ['sales_order/SO-1139'],
    content: () => writePdf('Order', [orderLines]),
  },
  {
    name: 'company-talk.zip',
    docType: 'Slides',
    title: 'Company talk',
    descr: 'Three slides #range',
    pages: 3,
    recordPaths: ['visit/V-1001', 'sales_order/SO-1138'],
    isShared: true,
    content: () => writeZip(talkSlides),
  },
  {
    name: 'stand.png',
    docType: 'Picture',
    title: 'Stand for 80 packets',
    descr: '#displays',
    pages: 0,
    recordPaths: ['store_check/GUIDE'],
    // Seed 4 puts the left edge of the sheet at 1200 * (0.15 + 0.05) = 240 pixels.
    content: () => paintPicture(1200, 900, 4),
  },
  {
    name: 'next-year.pdf',
    docType: 'Brochure',
    title: 'Next year',
    descr: 'Not before January',
    pages: 12,
    isLocked: true,
    content: brochure('Next year'),
  },
];

/**
 * Ids follow the position: the five single files get CL101 to CL105, the leaflets CL106 to CL117,
 * and the business papers start at CL118. Inserting a file moves the ids of those after it.
 */
export const libraryFiles: LibraryFile[] = [...singleFiles, ...leaflets, ...businessPapers].map((file, index) => ({
  ...file,
  id: `CL${101 + index}`,
}));
