import { cameraFunctions, hasNativeShell, nativeShell } from '../../bridges/index.ts';
import {
  contentTypeText,
  deviceSources,
  fileTypesOf,
  PickedFile,
  type ContentType,
  type PluginOptions,
} from '../core/index.ts';

/** A button by which the user chooses files: from the camera, the gallery or the device's files. */
export interface Source {
  /** "camera", "gallery", or the content type that it gives. */
  name: string;
  caption: string;
  /** Lets the user choose files. `cameraText` is the description that the assistant's camera gives of its picture. */
  pick(): Promise<{ files: PickedFile[]; cameraText?: string }>;
}

const longestName = 60;

const takePhoto = () =>
  new Promise<string>((resolve, reject) =>
    cameraFunctions.getPhotoFromCamera(
      (address) => resolve(String(address ?? '')),
      (reason) => reject(new Error(String(reason ?? 'The camera gives no picture.'))),
    ),
  );

/** Whether the camera reports that the user has left it without a picture, or may not use it. */
const isCancelled = (error: unknown) => /cancel|no image|has no access to assets/i.test(String(error));

const camera: Source = {
  name: 'camera',
  caption: 'Camera',
  async pick() {
    const files = await deviceSources.camera(takePhoto).catch((error) => {
      if (isCancelled(error)) return [];
      throw error;
    });
    const [file] = files;
    if (file && file.name.length > longestName)
      throw new Error(
        `File name should not be greater than ${longestName} characters.\nFile name : ${file.name}\nLength : ${file.name.length}`,
      );
    return { files };
  },
};

const gallery: Source = {
  name: 'gallery',
  caption: 'Gallery',
  pick: async () => ({ files: await deviceSources.gallery() }),
};

interface SensedPhoto {
  PHOTO_URL?: string;
  PHOTO_DESCR?: string;
}

/** The assistant's camera, which describes its pictures. */
const senseCamera: Source = {
  name: 'sensecamera',
  caption: 'Sense camera',
  async pick() {
    const answer = await nativeShell.exec<string>('TesselSenseCamera', 'openTesselSenseCamera', []);
    const photos = answer ? (JSON.parse(answer) as SensedPhoto[]) : [];
    if (!photos[0]?.PHOTO_URL) return { files: [] };
    const cameraText = photos
      .map(({ PHOTO_DESCR: words }) => words)
      .filter(Boolean)
      .join(', ');
    return { files: [await PickedFile.fromDevice(photos[0].PHOTO_URL, { isTemporary: true })], cameraText };
  },
};

const extensions = (types: readonly ContentType[]) =>
  types.includes('ANY_TYPE') ? [] : types.flatMap((type) => fileTypesOf(type).map((file) => `.${file.toLowerCase()}`));

/** Lets the user choose files in the browser's own dialog. */
function chooseFiles(types: readonly ContentType[], isMultiple: boolean): Promise<PickedFile[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', id: 'fileInput', title: 'Choose File', accept: extensions(types).join(',') });
  input.multiple = isMultiple;
  return new Promise((resolve) => {
    input.addEventListener('cancel', () => resolve([]));
    input.addEventListener('change', () => resolve([...(input.files ?? [])].map((file) => PickedFile.fromPage(file))));
    input.click();
  });
}

/**
 * Whether documents can be added from the content library. Documents that belong to the library itself cannot, nor can
 * a user's or a record's picture.
 */
export const hasLibrary = ({
  DOC_LINK_OPT: link = '',
  IS_PROFILE_IMAGE: isUserPicture,
  IS_CUSTOM_MENU_IMAGE: isRecordPicture,
}: PluginOptions): boolean =>
  !isUserPicture && !isRecordPicture && !['DOC_CONTENT', 'BOTH'].includes(link.trim().toUpperCase());

/** Sources of files of one content type, or of all allowed ones for "ANY_TYPE". */
export function sourcesOf(
  type: ContentType,
  allowed: readonly ContentType[],
  { IS_HOSTED_MODE: isHosted, HIDE_GALLARY: noGallery, MULTIPLE_FILE_SELECTION: several = true }: PluginOptions,
): Source[] {
  const isAny = type === 'ANY_TYPE';
  const offers = (kind: ContentType) => type === kind || (isAny && allowed.includes(kind));
  const types = isAny ? allowed : [type];
  const typeText = contentTypeText(type);
  const shortCaption = isAny ? 'File' : typeText;
  const files: Source = {
    name: type,
    caption: isHosted ? `Select File (${typeText})` : shortCaption,
    pick: async () => ({
      files: hasNativeShell() && several ? await deviceSources.files() : await chooseFiles(types, several),
    }),
  };
  if (isHosted) return [files];
  // Without any allowed type, files of all types may be chosen.
  const onlyPictures = types.length > 0 && types.every((kind) => kind === 'IMAGE' || kind === 'WRITE');
  return [
    ...(offers('IMAGE') ? [camera, ...(noGallery ? [] : [gallery])] : []),
    ...(type === 'AI_OBJECT' ? [senseCamera] : []),
    ...(onlyPictures ? [] : [files]),
  ];
}
