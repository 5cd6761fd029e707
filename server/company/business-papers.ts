/*
 * Composes sample invoices and purchase orders as PDF files, along with a picture and a note that
 * belong to one of the orders. A layout function takes the data of a paper and returns a function
 * that yields title and lines; `businessPapers` wraps that in one which writes the PDF. Nothing is
 * drawn until `content` is called, and the dates are counted from the day of that call. The
 * layouts differ on purpose in labels and in where the values stand, so a changed label or
 * position also changes what the extraction has to read.
 */
import { paintPicture, writePdf, type PdfCells } from './files/write.ts';
import type { LibraryFile } from './library-files.ts';
import { dayFromToday } from './samples.ts';

// Invoices of suppliers and orders of customers, as they come by e-mail. Each company has a layout of its own. The
// extraction reads values from them (`extraction.ts`); it recognises a sender by the beginning of the file's name.

/** A document of one page, as its title and lines. */
interface Paper extends Omit<LibraryFile, 'id' | 'content'> {
  /**
   * A line is either plain text or a list of cells, each with its distance from the left edge and
   * its text.
   */
  content: () => [title: string, lines: (string | PdfCells)[]];
}

/** Distances of a table's columns from the left edge, in points. */
const columnLefts = [56, 120, 300, 380, 460];
/**
 * Places the texts by position: three texts stand at 56, 120 and 300. There are five columns, so a
 * row may have at most five texts.
 */
const row = (...texts: string[]): PdfCells => texts.map((text, index) => [columnLefts[index]!, text]);

type Line = [code: string, text: string, count: number, price: number];
/**
 * Adds up the exact products and rounds once at the end. For invoice 2041 that is 28.80 + 19.50 +
 * 13.80, so '62.10'.
 */
const sum = (lines: Line[]) => lines.reduce((total, [, , count, price]) => total + count * price, 0).toFixed(2);
/**
 * Fills all five columns, the last one with count times price.
 */
const rowsOf = (lines: Line[]) =>
  lines.map(([code, text, count, price]) =>
    row(code, text, String(count), price.toFixed(2), (count * price).toFixed(2)),
  );

/**
 * Label and value share one cell here, as in "Invoice No: EM-2041". Payment is due 30 days after
 * the invoice date: an invoice from 9 days ago is due in 21 days.
 */
const millInvoice =
  (number: number, daysAgo: number, lines: Line[]): Paper['content'] =>
  () => [
    'Ellery Mills',
    [
      'Invoice',
      '',
      [
        [56, `Invoice No: EM-${number}`],
        [300, `Invoice Date: ${dayFromToday(-daysAgo)}`],
      ],
      [
        [56, 'Currency: EUR'],
        [300, `Due Date: ${dayFromToday(30 - daysAgo)}`],
      ],
      '',
      row('Item', 'Description', 'Quantity', 'Price', 'Amount'),
      ...rowsOf(lines),
      '',
      [[380, `Total: ${sum(lines)}`]],
    ],
  ];

/**
 * Label and value are separate cells, and number, date and total come after the table. This layout
 * has no currency and no due date.
 */
const harbourInvoice =
  (number: number, daysAgo: number, lines: Line[]): Paper['content'] =>
  () => [
    'Harbour Paper & Packaging',
    [
      'We thank you for your order and charge as follows.',
      '',
      row('Article', 'Text', 'Pieces', 'Each', 'Sum'),
      ...rowsOf(lines),
      '',
      [
        [56, 'Our reference:'],
        [160, `HP/${number}`],
      ],
      [
        [56, 'Issued on:'],
        [160, dayFromToday(-daysAgo)],
      ],
      [
        [56, 'To pay:'],
        [160, sum(lines)],
      ],
    ],
  ];

/**
 * Number and date stand above the table, with labels that end in a full stop and a number without
 * prefix. The total is in the same two columns below.
 */
const freightInvoice =
  (number: number, daysAgo: number, lines: Line[]): Paper['content'] =>
  () => [
    'Norden Freight',
    [
      [
        [300, 'Bill No.'],
        [380, String(number)],
      ],
      [
        [300, 'Dated.'],
        [380, dayFromToday(-daysAgo)],
      ],
      '',
      row('Code', 'Way', 'Count', 'Rate', 'Value'),
      ...rowsOf(lines),
      '',
      [
        [300, 'Grand Total.'],
        [380, sum(lines)],
      ],
    ],
  ];

/**
 * An order has no prices, and its date is yesterday. The label of the number is a parameter, so
 * that one paper can use wording that differs from the others.
 */
const order =
  (customer: string, numberLabel: string, number: string, lines: [string, string, number][]) =>
  (): [string, (string | PdfCells)[]] => [
    'Purchase Order',
    [
      [
        [56, `Customer: ${customer}`],
        [300, `${numberLabel} ${number}`],
      ],
      [[300, `Order Date: ${dayFromToday(-1)}`]],
      '',
      row('Item', 'Goods', 'Quantity'),
      ...lines.map(([code, text, count]) => row(code, text, String(count))),
      '',
      'Please deliver before nine.',
    ],
  ];

// A word with "#" in a description is a tag: users filter the content library by it.
const invoice = { docType: 'Supplier invoice', descr: '#invoices', pages: 1 };
/**
 * Spread first into each entry, so the fields that follow win: the enclosures set `pages` to 0
 * that way.
 */
const purchase = { docType: 'Customer order', descr: '#orders', pages: 1 };

/**
 * The number in a file's name repeats the one passed to the layout, as 'Ellery 2041.pdf' prints
 * EM-2041. Change both together. `recordPaths` ties a paper to a saved record.
 */
const papers: Paper[] = [
  {
    ...invoice,
    name: 'Ellery 2041.pdf',
    title: 'Ellery Mills, flour',
    content: millInvoice(2041, 9, [
      ['F405', 'Wheat flour 405', 40, 0.72],
      ['F550', 'Wheat flour 550', 25, 0.78],
      ['OAT1', 'Rolled oats', 12, 1.15],
    ]),
  },
  {
    ...invoice,
    name: 'Ellery 2077.pdf',
    title: 'Ellery Mills, rye',
    content: millInvoice(2077, 2, [['R997', 'Rye flour 997', 60, 0.69]]),
  },
  {
    ...invoice,
    name: 'Harbour 88.pdf',
    title: 'Harbour Paper, boxes',
    content: harbourInvoice(88, 12, [
      ['BX-30', 'Folding box 30 cm', 200, 0.31],
      ['TP-05', 'Paper tape', 24, 2.1],
    ]),
  },
  {
    ...invoice,
    name: 'Harbour 93.pdf',
    title: 'Harbour Paper, bags',
    content: harbourInvoice(93, 3, [['BG-10', 'Paper bag 10 kg', 500, 0.18]]),
  },
  {
    ...invoice,
    name: 'Norden 771.pdf',
    title: 'Norden Freight, October',
    content: freightInvoice(771, 20, [
      ['N-12', 'Mill to depot North', 3, 210],
      ['S-04', 'Mill to depot South', 2, 265.5],
    ]),
  },
  {
    ...invoice,
    name: 'Norden 802.pdf',
    title: 'Norden Freight, November',
    content: freightInvoice(802, 4, [['N-12', 'Mill to depot North', 4, 210]]),
  },
  {
    ...purchase,
    name: 'Albion PO-7702.pdf',
    title: 'Albion Stores orders flour',
    recordPaths: ['document_order/DO-1001'],
    content: order('C1001', 'Order No:', 'PO-7702', [
      ['I2003', 'Wheat flour', 12],
      ['I2016', 'Ground coffee', 5],
    ]),
  },
  {
    ...purchase,
    name: 'Albion PO-7740.pdf',
    title: 'Albion Stores orders again',
    content: order('C1001', 'Order No:', 'PO-7740', [
      ['I2003', 'Wheat flour', 24],
      ['I2006', 'Penne', 6],
      ['I2016', 'Ground coffee', 10],
    ]),
  },
  {
    ...purchase,
    name: 'Dockside PO-19.pdf',
    title: 'Dockside Kitchen orders',
    // The extraction does not know the label of the number, and the second item is not sold any more.
    content: order('C1004', 'Your copy of:', 'PO-19', [
      ['I2007', 'Olive oil 5 l', 4],
      ['I1999', 'Olive oil 1 l', 12],
      ['I2014', 'Orange juice', 8],
    ]),
  },
];

/** Enclosures of the order DO-1001. */
const enclosures = [
  {
    ...purchase,
    name: 'Albion shelf.png',
    title: 'Shelf of Albion Stores',
    pages: 0,
    recordPaths: ['document_order/DO-1001'],
    content: () => paintPicture(1200, 900, 6),
  },
  {
    ...purchase,
    name: 'Albion note.txt',
    title: 'Note of Albion Stores',
    pages: 0,
    recordPaths: ['document_order/DO-1001'],
    // Names the same number as the order 'Albion PO-7702.pdf', which belongs to the same record.
    // The text is encoded because `content` gives bytes, as it does for the PDF files.
    content: () => new TextEncoder().encode('Our number: PO-7702\nPlease deliver before nine.\n'),
  },
];

export const businessPapers = [
  ...papers.map(({ content, ...paper }) => ({
    ...paper,
    // Takes the place of the paper's own `content`, which returns title and lines instead of a
    // file. The title printed in the PDF is the one from the layout, such as 'Ellery Mills', not
    // the paper's `title` in the library. All lines go on one page, which matches `pages: 1`.
    content: () => {
      const [title, lines] = content();
      return writePdf(title, [lines]);
    },
  })),
  ...enclosures,
];
