/*
 * Paints icons on a canvas and hands them out as data URLs. The tables at the end only describe
 * drawings by name. `getResource` looks a name up in its bundle, has `paint` turn the drawing into
 * a picture on the first request, and keeps the result for later ones. Two of the bundles start
 * from the same shared drawings, but each bundle keeps its own painted pictures.
 */
import * as icon from '@mdi/js';
import { h } from '../../kit/index.ts';

/** A picture as a data URL, with its size in pixels. */
export interface ImageResource {
  readonly uri: string;
  readonly width: number;
  readonly height: number;
}

/** Describes a picture: an SVG path on a square of 24 units, and the picture's size in pixels. */
interface Drawing {
  path: string;
  width: number;
  /**
   * Equals the width if omitted. Another value stretches the path, because each axis has its own
   * scale.
   */
  height?: number;
  colour?: string;
  /**
   * Without a type the picture is a PNG whose ground stays transparent.
   */
  type?: 'image/jpeg';
}

/**
 * Names and colours are matched by position, so a new colour must stand at the same place in both
 * lists.
 */
const [white, ink, grey, blue, orange, red, green] = [
  '#fff', '#52606d', '#9aa5b1', '#2087fc', '#f9a803', '#c62828', '#1b7f4b',
]; // prettier-ignore

const draw = (path: string, width: number, colour = ink): Drawing => ({ path, width, colour });

/**
 * Works synchronously, so callers get a finished picture and need not wait for anything to load.
 */
function paint({ path, width, height = width, colour = ink, type }: Drawing): ImageResource {
  const canvas = h('canvas', { width, height });
  const pen = canvas.getContext('2d')!;
  // JPEG has no transparency, and the canvas would turn its empty pixels black. The white ground
  // must be filled before the path, or it would cover it.
  if (type) {
    pen.fillStyle = white;
    pen.fillRect(0, 0, width, height);
  }
  // Maps the 24 units of the path to the picture's pixels. At a width of 48 the factor is 2, so
  // the point (12, 12) lands at (24, 24). For 21 by 20 pixels the factors are 0.875 and about
  // 0.833.
  pen.scale(width / 24, height / 24);
  pen.fillStyle = colour;
  pen.fill(new Path2D(path));
  return { uri: canvas.toDataURL(type ?? 'image/png'), width, height };
}

/** Pictures by name. Each is painted when it is first used. The names and sizes are given from outside. */
export class ImageBundle<Name extends string> {
  /**
   * Keyed by name, not by drawing: two names that share a drawing get separate pictures.
   */
  private readonly painted = new Map<string, ImageResource>();

  constructor(private readonly drawings: Readonly<Record<Name, Drawing>>) {}

  /** Returns the picture with this name, or null if there is none. */
  getResource(name: Name): ImageResource;
  /**
   * Names known to the compiler always give a picture. Any other text may give null, so the caller
   * has to check.
   */
  getResource(name: string): ImageResource | null;
  getResource(name: string): ImageResource | null {
    // Accepts only the table's own names, in their exact case. A plain lookup would also find
    // inherited members, such as `toString`, and try to paint them.
    if (!Object.hasOwn(this.drawings, name)) return null;
    const picture = this.painted.get(name) ?? paint(this.drawings[name as Name]);
    // On later calls this stores the same object again, so callers can rely on its identity.
    this.painted.set(name, picture);
    return picture;
  }
}

/**
 * Also serves as the unknown logo in the shared drawings, at 80 pixels.
 */
const anyFile = draw(icon.mdiFileOutline, 80);

/** Icons of content types. */
export const CommonResources = new ImageBundle({
  get_ANYTYPE_Icon: anyFile,
  get_EXCEL_Icon: draw(icon.mdiFileExcelOutline, 80, green),
  get_IMAGE_Icon: draw(icon.mdiFileImageOutline, 80),
  get_Icon: anyFile,
  get_PDF_Icon: draw(icon.mdiFilePdfBox, 80, red),
  get_POWERPOINT_Icon: draw(icon.mdiFilePowerpointOutline, 80, '#b04f00'),
  get_TXT_Icon: draw(icon.mdiFileDocumentOutline, 80),
  get_VIDEO_Icon: draw(icon.mdiFileVideoOutline, 80, blue),
  get_WORD_Icon: draw(icon.mdiFileWordOutline, 80, blue),
  get_ZIP_Icon: draw(icon.mdiFolderZipOutline, 80),
});

/** Pictures that the document screens share with the other plugins. */
const shared = {
  getAddDescriptionIcon: draw(icon.mdiCommentTextOutline, 50),
  getCancelIcon: draw(icon.mdiClose, 30),
  getCancelLogo: draw(icon.mdiCloseCircle, 20),
  getCapturePhotoIcon: draw(icon.mdiCamera, 48),
  getCropIcon: draw(icon.mdiCrop, 50),
  getInformationLogo: draw(icon.mdiInformationOutline, 256),
  getMaximizeIcon: draw(icon.mdiFullscreen, 16),
  getMinimizeIcon: draw(icon.mdiFullscreenExit, 16),
  getMoveIcon: draw(icon.mdiCursorMove, 30),
  getNextIcon: draw(icon.mdiChevronRight, 50, white),
  getOpenIcon: draw(icon.mdiOpenInNew, 128),
  getPlayIcon: draw(icon.mdiPlayCircle, 256),
  getPreviousIcon: draw(icon.mdiChevronLeft, 50, white),
  getResetIcon: draw(icon.mdiRestore, 30),
  getSelectPhotoIcon: draw(icon.mdiImageMultiple, 48),
  getTickIcon: draw(icon.mdiCheck, 20, green),
  getUnknownLogo: anyFile,
  getZoomInIcon: draw(icon.mdiMagnifyPlusOutline, 30),
  getZoomOutIcon: draw(icon.mdiMagnifyMinusOutline, 30),
};

/**
 * Entries after `...shared` replace shared ones of the same name, so the spread has to come first.
 * The next bundle uses this: its crop icon has 30 pixels instead of 50, and its unknown logo 48
 * instead of 80.
 */
export const ContentPluginResources = new ImageBundle({
  ...shared,
  getContentLibraryIcon: draw(icon.mdiBookshelf, 24),
  getDeleteRedIcon: draw(icon.mdiTrashCanOutline, 50, red),
  getDeleteWhiteIcon: draw(icon.mdiTrashCanOutline, 50, white),
  getExpandIcon: draw(icon.mdiArrowExpand, 50, white),
  getFolderIcon: draw(icon.mdiFolderOutline, 24),
  getListBlueIcon: draw(icon.mdiFormatListBulleted, 50, blue),
  getListGrayIcon: draw(icon.mdiFormatListBulleted, 50, grey),
  getPlusIcon: draw(icon.mdiPlus, 50, white),
});

/**
 * Stands for several image formats, so a change here alters all of their logos.
 */
const imageLogo = draw(icon.mdiFileImageOutline, 48);
const user = draw(icon.mdiAccountCircle, 48);
/**
 * Only the paths are shared here, since size and colour differ by state: the group is 50 pixels
 * wide in orange when active, but 21 in grey when inactive.
 */
const [circle, group, setting] = [icon.mdiAccountSupervisorCircle, icon.mdiAccountGroup, icon.mdiCog];

/** Pictures of attachments, comments, shares and searches. */
export const VeltoPluginResources = new ImageBundle({
  ...shared,
  getCropIcon: draw(icon.mdiCrop, 30),
  getUnknownLogo: draw(icon.mdiFileQuestionOutline, 48),
  UserInactive: draw(icon.mdiAccount, 28, grey),
  circleActive: draw(circle, 50, orange),
  circleInactive: draw(circle, 50, grey),
  editCircle: { path: icon.mdiAccountEdit, width: 406, height: 396 },
  getAttachmentLogo: draw(icon.mdiPlus, 40, blue),
  getAttachmentPin: { path: icon.mdiPaperclip, width: 21, height: 20 },
  getCommentIcon: draw(icon.mdiCommentOutline, 20),
  getDOCLogo: draw(icon.mdiFileWordOutline, 48, blue),
  getDefaultUserIcon: user,
  getGIFLogo: imageLogo,
  getIMAGELogo: imageLogo,
  getJPEGLogo: imageLogo,
  getJPGLogo: imageLogo,
  getPDFLogo: draw(icon.mdiFilePdfBox, 48, red),
  getPNGLogo: imageLogo,
  getReactions_angryImg: draw(icon.mdiEmoticonAngry, 48, red),
  getReactions_hahaImg: draw(icon.mdiEmoticonLol, 48, orange),
  getReactions_heartImg: draw(icon.mdiHeart, 48, red),
  getReactions_likeImg: draw(icon.mdiThumbUp, 48, blue),
  getReactions_likeTranspImg: draw(icon.mdiThumbUpOutline, 20),
  getReactions_sadImg: draw(icon.mdiEmoticonSad, 48, orange),
  getReactions_wowImg: draw(icon.mdiEmoticonExcited, 48, orange),
  getShareColorIcon: draw(icon.mdiShareVariant, 24, blue),
  getShareIcon: draw(icon.mdiShareVariant, 20),
  getSortAscending: draw(icon.mdiSortAscending, 24),
  getSortDescending: draw(icon.mdiSortDescending, 24),
  getZIPLogo: draw(icon.mdiFolderZipOutline, 48),
  groupActive: draw(group, 50, orange),
  groupActiveBlue: draw(group, 50, blue),
  groupInActive: draw(group, 21, grey),
  modifyIcon: draw(icon.mdiPencil, 225),
  newCircle: draw(icon.mdiAccountMultiplePlus, 48),
  searchFilterImage: draw(icon.mdiMagnify, 22),
  selectIcon: { path: icon.mdiCheckCircle, width: 121, colour: green, type: 'image/jpeg' },
  settingActive: draw(setting, 50, orange),
  settingActiveBlue: draw(setting, 50, blue),
  settingInActive: draw(setting, 50, grey),
  trashIcon: draw(icon.mdiTrashCan, 204),
  userActive: draw(icon.mdiAccount, 50, orange),
  userActiveBlue: draw(icon.mdiAccount, 28, blue),
  userImage: user,
  viewIcon: draw(icon.mdiEye, 256),
});
