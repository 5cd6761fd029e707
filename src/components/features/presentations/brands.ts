import {
  type FlowBrand,
  type OfferedBrand,
  type OfferedContent,
  type PageInfo,
  type PresentationFlow,
} from '../../../contract/index.ts';

/** A document of a brand, and whether it is part of the presentation. */
export interface BrandContent extends OfferedContent {
  selected: boolean;
}
/** A brand, and whether it is part of the presentation. */
export interface Brand extends OfferedBrand {
  brandContents: BrandContent[];
  selected: boolean;
  /** Number of selected documents. */
  selectedItems: number;
  isAllselected: boolean;
}

/** Whether a brand belongs to every presentation, so that the user cannot leave it out. */
export const isFixed = ({ must_pitch }: Pick<Brand, 'must_pitch'>): boolean => must_pitch === 'Y';
export const codeOf = ({ brand_code }: Pick<Brand, 'brand_code'>): string => brand_code.trim();
export const fileTypeOf = ({ docType }: Pick<BrandContent, 'docType'>): string => docType.trim();

/** The same brand with other documents. Its counts follow them. */
function withContents(brand: OfferedBrand, brandContents: BrandContent[], selected: boolean): Brand {
  const selectedItems = brandContents.filter((content) => content.selected).length;
  const isAllselected = selectedItems > 0 && selectedItems === brandContents.length;
  return { ...brand, brandContents, selected, selectedItems, isAllselected };
}

/** Selects a brand with all its documents, or none of it. */
export const selectWhole = (brand: OfferedBrand, selected: boolean): Brand =>
  withContents(
    brand,
    brand.brandContents.map((content) => ({ ...content, selected })),
    selected,
  );

/** Selects one document, or not. A selected document makes its brand a part of the presentation. */
export const selectContent = (brand: Brand, docId: string, selected: boolean): Brand =>
  withContents(
    brand,
    brand.brandContents.map((content) => (content.docId === docId ? { ...content, selected } : content)),
    brand.selected || selected,
  );

/** Pages of a document; a text that cannot be read means all of them. */
export function readPageInfo({ pageInfo }: Pick<BrandContent, 'pageInfo'>): PageInfo {
  try {
    const { selectedPages, importantPages } = JSON.parse(pageInfo) as Partial<PageInfo>;
    return { selectedPages: String(selectedPages ?? ''), importantPages: String(importantPages ?? '') };
  } catch {
    return { selectedPages: '', importantPages: '' };
  }
}
export const setPages = (brand: Brand, docId: string, pageInfo: PageInfo): Brand => ({
  ...brand,
  brandContents: brand.brandContents.map((content) =>
    content.docId === docId ? { ...content, pageInfo: JSON.stringify(pageInfo) } : content,
  ),
});

/** The stored brands of a presentation; none where its text is empty or cannot be read. */
export function readStoredBrands(presDetail: string): FlowBrand[] {
  try {
    const stored = (JSON.parse(presDetail) as Partial<PresentationFlow> | null)?.PRES_FLOW?.BRANDS;
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

const isSameId = (one: string, other: string) => String(one).trim() === String(other).trim();

/** Returns the rows with the stored ones first, in their stored order. */
function storedFirst<Row, Stored>(rows: Row[], stored: Stored[], isSame: (row: Row, entry: Stored) => boolean): Row[] {
  const first = stored.flatMap((entry) => rows.find((row) => isSame(row, entry)) ?? []);
  return [...new Set([...first, ...rows])];
}

/**
 * The offered brands with the selection of a stored presentation: first what it holds, in its order, then the others.
 * Brands that must be presented are always selected, with all their documents.
 */
export function openSelection(offered: OfferedBrand[], presDetail: string): Brand[] {
  const stored = readStoredBrands(presDetail);
  const marked = offered.map((brand): Brand => {
    const entry = stored.find(({ BRAND_CODE }) => isSameId(BRAND_CODE, brand.brand_code));
    const documents = entry?.DOCS ?? [];
    const contents = brand.brandContents.map((content): BrandContent => {
      const document = documents.find(({ DOC_ID }) => isSameId(DOC_ID, content.docId));
      if (!document) return { ...content, selected: isFixed(brand) };
      // The pages are those that were chosen for this presentation, whatever the library says by now.
      const info = readPageInfo(content);
      const pageInfo = JSON.stringify({ ...info, selectedPages: (document.PAGE_INFO ?? info.selectedPages).trim() });
      return { ...content, pageInfo, selected: true };
    });
    const sorted = storedFirst(contents, documents, ({ docId }, { DOC_ID }) => isSameId(docId, DOC_ID));
    return withContents(brand, sorted, Boolean(entry) || isFixed(brand));
  });
  return storedFirst(marked, stored, ({ brand_code }, { BRAND_CODE }) => isSameId(brand_code, BRAND_CODE));
}

/** Name of a document's file on the device. Its own name may be that of another document, too. */
export const deviceFileOf = ({ docId, docType }: Pick<BrandContent, 'docId' | 'docType'>): string =>
  [docId, docType.toLowerCase()].map((part) => part.replace(/\W/g, '')).join('.');

/** The selected brands and documents in their order. Documents are counted through the whole presentation. */
export function getSelectedJson(brands: readonly Brand[]): PresentationFlow['PRES_FLOW'] {
  let order = 0;
  const selected = brands.filter((brand) => brand.selected);
  return {
    BRANDS: selected.map((brand, index) => ({
      ORDER: String(index + 1),
      BRAND_CODE: codeOf(brand),
      DESCRIPTION: brand.description,
      SH_DESCR: brand.sh_descr,
      TAG_LINE: brand.tag_line,
      DOCS: brand.brandContents
        .filter((content) => content.selected)
        .map((content) => ({
          ORDER: String(++order),
          DOC_ID: content.docId,
          DOC_NAME: content.docName,
          DOC_TYPE_ATTACH: content.docTypeAttach,
          FILE_TYPE_ATTACH: fileTypeOf(content),
          FILE_PATH: `/base/cache/downloads/files/${deviceFileOf(content)}`,
          PAGE_INFO: readPageInfo(content).selectedPages.trim() || ' ',
        })),
    })),
  };
}

/** The flow that a player takes. It names the signed-in user, if the page has one. */
export function createFlow(PRES_FLOW: PresentationFlow['PRES_FLOW']): PresentationFlow {
  const { getLoginDetails } = window as { getLoginDetails?: () => string };
  return {
    PRES_FLOW,
    INDEX: { FUNCTION_NAME: 'callPresDataModel' },
    ...(getLoginDetails && { LOGIN_DETAILS: JSON.parse(getLoginDetails() || '{}') as object }),
  };
}

/** Codes of the filters in the list below. */
export type Filter = 'sel1' | 'sel2' | 'sel3';
export const filters: { value: Filter; text: string; matches: (brand: Brand) => boolean }[] = [
  { value: 'sel1', text: 'All brands', matches: () => true },
  { value: 'sel2', text: 'Selected', matches: ({ selected }) => selected },
  { value: 'sel3', text: 'With documents', matches: ({ brandContents }) => brandContents.length > 0 },
];

/** Moves a brand to the place of `target`. Brands between them that a filter hides are passed, too. */
export function moveBrand(brands: readonly Brand[], moved: Brand, target: Brand): Brand[] {
  const [from, to] = [brands.indexOf(moved), brands.indexOf(target)];
  const others = brands.filter((brand) => brand !== moved);
  return from < 0 || to < 0 ? [...brands] : others.toSpliced(to, 0, moved);
}
