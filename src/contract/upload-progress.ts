import { Events, perSession } from '../base/index.ts';

/**
 * The upload of a file to the suite. The document engine notes its uploads here, and a component of the bundle lists
 * them.
 */
export interface Upload {
  id: string;
  name: string;
  /** In megabytes, with two decimals. */
  size: string;
  type: string;
  /** In whole percent. */
  completed: number;
  uploadingAborted: 0 | 1;
  uploadSuccessful: 0 | 1;
  /** Why it has failed, in words for the user. */
  error?: string;
}
/** Uploads under the name of their object. */
export interface UploadCategory {
  catagory: string; // the suite's own spelling
  uploadings: Upload[];
  /** 0: the list of uploads leaves the category out. */
  show: 0 | 1;
}

/** "progress" is emitted when the list has changed, "abort" when the user cancels an upload. */
export const uploadNews = new Events<{ progress: void; abort: { id: string } }>();

const categories = perSession(() => new Map<string, UploadCategory>());

/** Uploads of this session, for as long as the page lives. */
export const listUploads = (): UploadCategory[] => [...categories().values()];

/** Adds an upload to the list, or changes it there. */
export function updateUpload(catagory: string, change: Pick<Upload, 'id'> & Partial<Upload>): void {
  const uploadings = categories().get(catagory)?.uploadings ?? [];
  const earlier = uploadings.find(({ id }) => id === change.id);
  const blank = { name: '', size: '0.00', type: '', completed: 0, uploadingAborted: 0, uploadSuccessful: 0 } as const;
  const upload: Upload = { ...blank, ...earlier, ...change };
  categories().set(catagory, {
    catagory,
    uploadings: earlier ? uploadings.map((one) => (one === earlier ? upload : one)) : [...uploadings, upload],
    show: 1,
  });
  uploadNews.emit('progress', undefined);
}
