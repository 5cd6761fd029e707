import * as icon from '@mdi/js';
import { bundle, glyph, type ImageResource } from '../images.ts';

/**
 * The colour is fixed where a glyph is declared, so an icon needed in two colours has two entries,
 * as the red and white trash cans do. Entries that name no colour get the default ink of `glyph`.
 */
const [white, red, blue, grey] = ['#fff', '#c62828', '#1a63d6', '#66727f'];

/** Pictures of the document screens, under the names by which callers ask for them. */
export const ContentPluginResources = bundle({
  getAddDescriptionIcon: glyph(icon.mdiCommentTextOutline, 25),
  getCancelIcon: glyph(icon.mdiClose, 24),
  getCancelLogo: glyph(icon.mdiCloseCircle, 24),
  getCapturePhotoIcon: glyph(icon.mdiCamera, 60, white),
  getContentLibraryIcon: glyph(icon.mdiBookshelf, 60, white),
  getCropIcon: glyph(icon.mdiCrop, 25),
  getDeleteRedIcon: glyph(icon.mdiTrashCanOutline, 25, red),
  getDeleteWhiteIcon: glyph(icon.mdiTrashCanOutline, 25, white),
  getExpandIcon: glyph(icon.mdiArrowExpand, 24),
  getFolderIcon: glyph(icon.mdiFolderOutline, 20),
  getInformationLogo: glyph(icon.mdiInformationOutline, 20),
  getListBlueIcon: glyph(icon.mdiFormatListBulleted, 24, blue),
  getListGrayIcon: glyph(icon.mdiFormatListBulleted, 24, grey),
  getMaximizeIcon: glyph(icon.mdiFullscreen, 24),
  getMinimizeIcon: glyph(icon.mdiFullscreenExit, 24),
  getMoveIcon: glyph(icon.mdiCursorMove, 24),
  getNextIcon: glyph(icon.mdiChevronRight, 50, white),
  getOpenIcon: glyph(icon.mdiOpenInNew, 20),
  getPlayIcon: glyph(icon.mdiPlayCircle, 20),
  getPlusIcon: glyph(icon.mdiPlus, 30),
  getPreviousIcon: glyph(icon.mdiChevronLeft, 50, white),
  getResetIcon: glyph(icon.mdiRestore, 24),
  getRotateLeftIcon: glyph(icon.mdiRotateLeft, 60),
  getSelectPhotoIcon: glyph(icon.mdiImageMultiple, 60, white),
  getTickIcon: glyph(icon.mdiCheck, 20),
  getUnknownLogo: glyph(icon.mdiFileQuestionOutline, 25),
  getZoomInIcon: glyph(icon.mdiMagnifyPlusOutline, 24),
  getZoomOutIcon: glyph(icon.mdiMagnifyMinusOutline, 24),
});

/** A picture by its exact name; null for any other text. */
export const pluginIcon = (name: string): ImageResource | null =>
  Object.hasOwn(ContentPluginResources, name)
    ? ContentPluginResources[name as keyof typeof ContentPluginResources]
    : null;

/** Pictures of the content types. */
const CommonResources = bundle({
  get_ANYTYPE_Icon: glyph(icon.mdiFileOutline, 40),
  get_AR_OBJECT_Icon: glyph(icon.mdiCubeScan, 80),
  get_AUDIO_Icon: glyph(icon.mdiFileMusicOutline, 40),
  get_EXCEL_Icon: glyph(icon.mdiFileExcelOutline, 40, '#1b7f4b'),
  get_IMAGE_Icon: glyph(icon.mdiFileImageOutline, 40),
  get_PDF_Icon: glyph(icon.mdiFilePdfBox, 40, red),
  get_POWERPOINT_Icon: glyph(icon.mdiFilePowerpointOutline, 40, '#b04f00'),
  get_TXT_Icon: glyph(icon.mdiFileDocumentOutline, 40),
  get_VIDEO_Icon: glyph(icon.mdiFileVideoOutline, 40, blue),
  get_WORD_Icon: glyph(icon.mdiFileWordOutline, 40, blue),
  get_WRITE_Icon: glyph(icon.mdiDraw, 40),
  get_ZIP_Icon: glyph(icon.mdiFolderZipOutline, 40),
});

/** Office files have their kind in their type's name: "MS_EXCEL", "OO_WORD". */
const families: Record<string, string> = { SPREADSHEET: 'EXCEL', PRESENTATION: 'POWERPOINT' };

/** Picture of a content type; one that has none gets that of any file. */
export function commonIcon(contentType = ''): ImageResource {
  // Takes the text after MS_ or OO_, which must have at least one character. "MS_EXCEL" gives
  // EXCEL, and "OO_SPREADSHEET" gives SPREADSHEET, which `families` turns into EXCEL, so both end
  // at get_EXCEL_Icon. "PDF" does not match and is used as it stands.
  const office = /^(?:MS|OO)_(.+)$/.exec(contentType)?.[1];
  const name = `get_${office ? (families[office] ?? office) : contentType}_Icon`;
  // The check finds an entry without drawing it. Names must match exactly: an empty type asks for
  // get__Icon, which no entry has, and so gets the picture of any file.
  return Object.hasOwn(CommonResources, name)
    ? CommonResources[name as keyof typeof CommonResources]
    : CommonResources.get_ANYTYPE_Icon;
}
