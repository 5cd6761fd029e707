import { plainAlert } from '../../base/index.ts';
import { callBridge, type Callback } from './bridge.ts';
import { nativeShell } from './shell.ts';

const sources = { library: 0, camera: 1, album: 2 };

/** Code with which Android's camera service says that the user does not allow it. */
const notAllowed = '20';
const notAllowedText = 'The camera is not allowed. You can allow it in the phone’s settings.';

/** The published camera service takes its options by place: quality, file as result, source, sizes, JPEG, … */
function takePicture(success: Callback, error: Callback, source: number): void {
  const fail = (reason: unknown) => error?.(String(reason) === notAllowed ? notAllowedText : reason);
  callBridge(success, fail, 'Camera', 'takePicture', [75, 1, source, -1, -1, 0, 0, false, false, false, null, 0]);
}

/** Start of the address of a picture that the user has chosen from Android's documents. */
const documentStart = 'content://com.android';

/** Returns the address by which Android's gallery names a picture. The picture's number follows the "%3A". */
export function galleryAddress(uri: string): string {
  if (!uri.startsWith(documentStart)) return uri;
  return `content://media/external/images/media/${uri.split('%3A')[1] ?? ''}`;
}

/** Callbacks of the latest `getPhoto`. They replace those of an earlier call that is still running. */
let photoTaker: { success?: Callback; failure?: Callback } = {};

/** Window functions by which pages take and choose pictures. */
export const cameraFunctions = {
  getPhotoFromCamera: (success: Callback, failure: Callback) => takePicture(success, failure, sources.camera),
  getPhotoFromLibrary: (success: Callback, failure: Callback) => takePicture(success, failure, sources.album),
  /** Lets the user choose a picture, and passes on its address if the device can read the file. */
  getPhoto(success: Callback, failure: Callback): void {
    photoTaker = { success, failure };
    takePicture(
      (value) => {
        const uri = galleryAddress(String(value));
        nativeShell.files.info(uri).then(
          (file) => (file ? photoTaker.success?.(uri) : plainAlert('fail resolve file system')),
          (reason) => photoTaker.failure?.(reason),
        );
      },
      null,
      sources.album,
    );
  },
};
