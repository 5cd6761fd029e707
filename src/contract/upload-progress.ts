import { Events, perSession } from '../base/index.ts';

/** A file on its way to the suite, as the uploader tells of it. */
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
  show: 0 | 1;
}

/** "progress" tells that the list has changed, "abort" that the user wants one upload to end. */
export const uploadNews = new Events<{ progress: void; abort: { id: string } }>();

const categories = perSession(() => new Map<string, UploadCategory>());

/** Uploads of this session, for as long as the page lives. */
export const listUploads = (): UploadCategory[] => [...categories().values()];

/** Takes an uploader's message: each is about one file. */
export function tellUpload(catagory: string, change: Pick<Upload, 'id'> & Partial<Upload>): void {
  const uploadings = categories().get(catagory)?.uploadings ?? [];
  const known = uploadings.find(({ id }) => id === change.id);
  const blank = { name: '', size: '0.00', type: '', completed: 0, uploadingAborted: 0, uploadSuccessful: 0 } as const;
  const upload: Upload = { ...blank, ...known, ...change };
  categories().set(catagory, {
    catagory,
    uploadings: known ? uploadings.map((one) => (one === known ? upload : one)) : [...uploadings, upload],
    show: 1,
  });
  uploadNews.emit('progress', undefined);
}
