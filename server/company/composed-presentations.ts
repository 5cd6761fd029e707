/*
 * Offers brands with their documents and keeps each user's presentations in memory. The brand list
 * is built once, when the module loads, by joining brand presentations with library files; the
 * sample presentation picks its brands from that list by code. Presentations are held by company
 * and then by user code. Reading and saving work on the same array, so a saved presentation is
 * there at the next read.
 */
import {
  blankPresentation,
  type Audience,
  type FlowBrand,
  type OfferedBrand,
  type OfferedContent,
  type PageInfo,
  type Presentation,
  type PresentationFlow,
} from '../../src/contract/index.ts';
import { brands as presentedBrands } from './brands.ts';
import type { Company, User } from './index.ts';
import { libraryFiles } from './library-files.ts';
import { dayFromToday } from './samples.ts';

/**
 * "stand.png" gives "png". A name without a dot comes back whole, because -1 + 1 starts the slice
 * at 0.
 */
const typeOf = (name: string) => name.slice(name.lastIndexOf('.') + 1);

/** Documents offered for a brand: its own presentation, and some of the content library. */
function contentsOf(brand: string, fromLibrary: [name: string, pages?: PageInfo][]): OfferedContent[] {
  // Matched by the brand's name, not its code. A brand without a presentation of its own gets only
  // its library files.
  const own = presentedBrands.find(({ brand_name }) => brand_name === brand);
  return [
    ...(own ? [{ docId: own.brand_doc_id, docName: own.file_name, docPages: 0, pageInfo: '' }] : []),
    ...fromLibrary.flatMap(([name, info]) => {
      const file = libraryFiles.find((one) => one.name === name);
      // A name that the library does not have is left out without an error.
      return file
        ? [{ docId: file.id, docName: name, docPages: file.pages, pageInfo: info ? JSON.stringify(info) : '' }]
        : [];
    }),
  ].map((content) => ({ ...content, docTypeAttach: 'Presentation', docType: typeOf(content.docName) }));
}

/**
 * `description` also serves as the key for `contentsOf`, so changing its wording can lose the
 * brand's own document. The short description is its last word: "North Field Honey" gives "Honey".
 */
const brand = (
  brand_code: string,
  description: string,
  tag_line: string,
  fromLibrary: [name: string, pages?: PageInfo][] = [],
  must_pitch = 'N',
): OfferedBrand => ({
  brand_code,
  description,
  tag_line,
  must_pitch,
  sh_descr: description.split(' ').at(-1)!,
  brandContents: contentsOf(description, fromLibrary),
});

/** Brands that a user can put into a presentation. */
export const offeredBrands: OfferedBrand[] = [
  brand('FLOUR', 'Ellery Flour', 'Milled on the day of delivery', [
    ['flour~spring.pdf'],
    ['range-brochure.pdf', { selectedPages: '1-2,11', importantPages: '2' }],
  ]),
  brand('OATS', 'Harbour Oats', 'Whole grain, and nothing else', [['oats~summer.pdf']]),
  brand('HONEY', 'North Field Honey', 'From forty farms', [['honey~autumn.pdf'], ['stand.png']], 'Y'),
  brand('COFFEE', 'Old Quay Coffee', 'Roasted every Tuesday', [['coffee~spring.pdf']]),
  brand('SOAP', 'Bright Day Soap', 'Olive oil and nothing else'),
  brand('TEA', 'Linden Tea', 'Picked in June'),
  brand('RUSK', 'Harbour Rusk', 'Comes next year'),
];

/** A presentation of these brands, as the device's player takes it: see `PresentationFlow`. */
function flowOf(codes: string[]): PresentationFlow {
  // Counts on across brands: if the first brand has two documents, the second brand's first one
  // gets "3".
  let order = 0;
  const BRANDS = codes.map((code, index): FlowBrand => {
    // Each code must be in `offeredBrands`; an unknown one throws here.
    const { brand_code, description, sh_descr, tag_line, brandContents } = offeredBrands.find(
      (one) => one.brand_code === code,
    )!;
    // At most two documents per brand are taken, in the order of `contentsOf`, so a brand's own
    // presentation comes before its library files.
    return {
      ORDER: String(index + 1),
      BRAND_CODE: brand_code,
      DESCRIPTION: description,
      SH_DESCR: sh_descr,
      TAG_LINE: tag_line,
      DOCS: brandContents.slice(0, 2).map(({ docId, docName, docTypeAttach, docType }) => ({
        ORDER: String(++order),
        DOC_ID: docId,
        DOC_NAME: docName,
        DOC_TYPE_ATTACH: docTypeAttach,
        FILE_TYPE_ATTACH: docType,
        FILE_PATH: `/base/cache/downloads/files/${docId}.${docType}`,
        // All pages.
        PAGE_INFO: ' ',
      })),
    };
  });
  return { PRES_FLOW: { BRANDS }, INDEX: { FUNCTION_NAME: 'callPresDataModel' } };
}

const samples = (user: User): Presentation[] => {
  const albion: Audience[] = [{ value: 'C1001', display: 'Albion Stores' }];
  return [
    {
      ...blankPresentation,
      presId: 'PR-1001',
      userId: user.code,
      presDescr: 'Breakfast shelf',
      presPurpose: 'Launch',
      presAudience: JSON.stringify(albion),
      presNote: 'The buyer has ten minutes.',
      presFromDate: dayFromToday(1),
      presToDate: dayFromToday(8),
      presDetail: JSON.stringify(flowOf(['COFFEE', 'HONEY', 'OATS'])),
      addDate: dayFromToday(-2),
      addUser: user.code,
    },
  ];
};

/**
 * Weak keys let a company's presentations go together with the company.
 */
const stores = new WeakMap<Company, Map<string, Presentation[]>>();

/** Presentations of a user, the newest first. */
export function presentationsOf(company: Company, user: User): Presentation[] {
  const store = stores.get(company) ?? new Map<string, Presentation[]>();
  stores.set(company, store);
  // Samples are made only at the user's first access. The stored array itself is returned, not a
  // copy, so `savePresentation` can change it in place.
  const own = store.get(user.code) ?? samples(user);
  store.set(user.code, own);
  return own;
}

/** Saves a presentation. `id` is the one that an earlier try of the same save was given. */
export function savePresentation(company: Company, user: User, sent: Presentation, id = ''): Presentation {
  const all = presentationsOf(company, user);
  // An id in the sent presentation comes first, then that of the earlier try. Otherwise the number
  // follows from the list's length: with only PR-1001 there, the next is PR-1002.
  const presId = sent.presId || id || `PR-${1001 + all.length}`;
  const index = all.findIndex((one) => one.presId === presId);
  // For a new id, `index` is -1 and `earlier` is undefined. A repeated save with the same id finds
  // the first one and replaces it instead of adding a second.
  const earlier = all[index];
  // Later properties win: blanks fill what was not sent, while the id, the owner and the details
  // of the first save override what was sent.
  const saved: Presentation = {
    ...blankPresentation,
    ...sent,
    presId,
    userId: user.code,
    addDate: earlier?.addDate ?? dayFromToday(0),
    addUser: earlier?.addUser ?? user.code,
  };
  // A changed presentation keeps its place; a new one goes to the front, which keeps the newest
  // first.
  if (earlier) all[index] = saved;
  else all.unshift(saved);
  return saved;
}
