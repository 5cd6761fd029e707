import { nullToEmpty } from '../base/index.ts';

/**
 * Presentations that the user composes of the brands' documents.
 *
 * | request | answers |
 * | --- | --- |
 * | `GET composedPresentationsPath` + "/list" | `PresentationList`: those of the user |
 * | `GET …/brands?presId` | `OfferedBrands`: what may be shown in a presentation, an empty id for a new one |
 * | `POST …/save`, a `Presentation` | `SavedPresentation`; a new one has got its id there, or else in the list |
 *
 * Settled: `presId` is the presentation's id, and empty for a new one. `presDetail` is the text of its flow, see
 * `PresentationFlow`. `presAudience` is the JSON text of `Audience[]`. Days are in the application's date format.
 */
export const composedPresentationsPath = 'rest/PresManagerService';

/** The particulars of one presentation, all of them texts. */
export interface Presentation {
  presId: string;
  userId: string;
  presPurpose: string;
  presAudience: string;
  presDetail: string;
  presNote: string;
  presFromDate: string;
  presToDate: string;
  addDate: string;
  addUser: string;
  presDescr: string;
}
export const blankPresentation: Presentation = {
  presId: '',
  userId: '',
  presPurpose: '',
  presAudience: '',
  presDetail: '',
  presNote: '',
  presFromDate: '',
  presToDate: '',
  addDate: '',
  addUser: '',
  presDescr: '',
};

/** Reads a presentation. Texts that it lacks become empty. */
export const readPresentation = (presentation: Partial<Presentation>): Presentation => ({
  ...presentation,
  ...(Object.fromEntries(
    Object.keys(blankPresentation).map((name) => [name, nullToEmpty(presentation[name as keyof Presentation])]),
  ) as unknown as Presentation),
});

/** A customer to whom it is shown. */
export interface Audience {
  value: string;
  display: string;
}
/** Reads the audience of a presentation. A text that is no list is a name that was written by hand. */
export function readAudience(text: string): Audience[] {
  try {
    const list = JSON.parse(text) as unknown;
    if (Array.isArray(list)) return list as Audience[];
  } catch {
    // The text is no JSON, so that it is read as a name.
  }
  return text.trim() ? [{ value: text, display: text }] : [];
}

export interface PresentationList {
  result?: string;
  message?: string;
  presentations?: Partial<Presentation>[];
}
export interface SavedPresentation {
  result?: string;
  message?: string;
  presentation?: Presentation;
}

export interface OfferedBrands {
  result?: string;
  message?: string;
  brands?: Partial<OfferedBrand>[];
}
export interface OfferedBrand {
  brand_code: string;
  description: string;
  sh_descr: string;
  tag_line: string;
  /** "Y": it belongs to every presentation, with all its documents. */
  must_pitch: string;
  /** In the order in which they are shown. */
  brandContents: OfferedContent[];
}
export interface OfferedContent {
  docId: string;
  docName: string;
  /** Type under which the suite keeps the document: "Presentation", for instance. */
  docTypeAttach: string;
  /** Kind of file, "pdf" for instance. */
  docType: string;
  /** JSON text of `PageInfo`, or blank for all pages. */
  pageInfo: string;
  /** 0 where it has none. */
  docPages?: number;
}

/** Reads offered brands. Members that the answer lacks become empty. */
export const readOfferedBrands = (brands: readonly Partial<OfferedBrand>[]): OfferedBrand[] =>
  brands.map((brand) => ({
    brand_code: nullToEmpty(brand.brand_code),
    description: nullToEmpty(brand.description),
    sh_descr: nullToEmpty(brand.sh_descr),
    tag_line: nullToEmpty(brand.tag_line),
    must_pitch: nullToEmpty(brand.must_pitch),
    brandContents: (brand.brandContents ?? []).map((content: Partial<OfferedContent>) => ({
      docId: nullToEmpty(content.docId),
      docName: nullToEmpty(content.docName),
      docTypeAttach: nullToEmpty(content.docTypeAttach),
      docType: nullToEmpty(content.docType),
      pageInfo: nullToEmpty(content.pageInfo),
      docPages: Number(content.docPages) || 0,
    })),
  }));
