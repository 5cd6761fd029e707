import { attributeRecord } from './records.ts';

/**
 * Presentations of brands. Settled:
 *
 * - `BrandsServlet` gives the brands that the user may present, `<Root><brand brand_doc_id="D8" …/></Root>`. The id is
 *   that of the presentation among the suite's documents, and also names the brand in all other requests.
 * - `CollabDocMappingServlet` notes that a brand has been presented: `OBJ_NAME` is the wizard, `REF_ID` the brand,
 *   `PLAY_ID` the play, by an id that the device gives it. It answers "Success".
 * - The user's remarks on a presentation are a transaction of the object "brand_play". So is a play without a network,
 *   which `CollabDocMappingServlet` could not note. The column `play_id` names the play.
 * - Everything with the same play id becomes one record, in whatever order it arrives.
 */
export const brandServlet = 'BrandsServlet';
export const playServlet = 'CollabDocMappingServlet';
/** The detailing wizard. Its form of this number and title shows the brands. */
export const detailing = { objName: 'dcdet_wiz', formNo: 5, title: 'Brands' };
export const playObject = 'brand_play';

const blankBrand = {
  brand_doc_id: '',
  brand_name: '',
  /** File name of the presentation, whose ending is the type of the file. */
  file_name: '',
};
export type Brand = typeof blankBrand;
export const Brand = attributeRecord('brand', blankBrand);

/** Data for the device's player: brands in their order, each with the files that it shows. */
export interface PresentationFlow {
  PRES_FLOW: { BRANDS: FlowBrand[] };
  /** Function of the page that gives the player its index. */
  INDEX: { FUNCTION_NAME: 'callPresDataModel' };
  /** File in which the player notes the pages that were viewed. */
  LOG_FILE?: string;
  /** The signed-in user. */
  LOGIN_DETAILS?: object;
}
export interface FlowBrand {
  ORDER: string;
  BRAND_CODE: string;
  DESCRIPTION: string;
  SH_DESCR?: string;
  TAG_LINE?: string;
  DOCS: FlowDocument[];
}
export interface FlowDocument {
  ORDER: string;
  DOC_ID: string;
  DOC_NAME: string;
  DOC_TYPE_ATTACH?: string;
  FILE_TYPE_ATTACH: string;
  /** From the app's own folder on, with a slash before it. */
  FILE_PATH: string;
  /** Pages to show; a blank for all of them. */
  PAGE_INFO: string;
  /** False for one that a preview leaves out. */
  PAGE_SELECTED?: boolean;
}

/** Returns the player's data for one brand with one file. */
export const flowOf = ({ brand_doc_id: id, brand_name, file_name }: Brand, path: string): PresentationFlow => ({
  PRES_FLOW: {
    BRANDS: [
      {
        ORDER: '1',
        BRAND_CODE: id,
        DESCRIPTION: brand_name,
        DOCS: [
          {
            ORDER: '1',
            DOC_ID: id,
            DOC_NAME: file_name,
            FILE_TYPE_ATTACH: file_name.slice(file_name.lastIndexOf('.') + 1),
            FILE_PATH: path,
            PAGE_INFO: ' ',
          },
        ],
      },
    ],
  },
  INDEX: { FUNCTION_NAME: 'callPresDataModel' },
  LOG_FILE: `/mnt/sdcard/base/log/${encodeURIComponent(id)}.log`,
});
