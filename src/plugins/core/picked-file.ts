import { getRandomNumber } from '../../base/index.ts';
import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import type { LibraryEntry } from '../../contract/index.ts';
import { contentTypeOf, extensionOf, type ContentType } from './content-types.ts';

/** A file on its way to a record: one of the page, one that the device holds, or a document that the suite has. */
export class PickedFile {
  /** Id of the file while the device works on it. By it, the server recognises a file that is sent again. */
  readonly id = getRandomNumber().toString(36);
  private preview = '';

  private constructor(
    readonly name: string,
    readonly size: number,
    readonly lastModified: number,
    private readonly content: Blob | (() => Promise<Blob>) | null,
    /** Address on the device; empty for a file of the page. */
    readonly path: string,
    /** Made by the camera for this one purpose: it goes from the device when the server has it. */
    readonly isTemporary: boolean,
    /** Id of a document that the suite has already: only a link to it is sent. */
    readonly docId = '',
  ) {}

  static of(file: File): PickedFile {
    return new PickedFile(file.name, file.size, file.lastModified, file, '', false);
  }

  /** Creates a file for a document of the content library. Its content is read only when it is shown. */
  static stored({ docId, name, size }: LibraryEntry, read: () => Promise<Blob>): PickedFile {
    return new PickedFile(name, size, 0, read, '', false, docId);
  }

  /** Creates a file for an address from a camera or picker, or for a file that the app stores under another name. */
  static async at(path: string, { isTemporary = false, name = '' } = {}): Promise<PickedFile> {
    const about = await nativeShell.files.info(path);
    if (!about) throw new Error(`${name || 'The file'} is not on the device any more.`);
    return new PickedFile(name || about.name, about.size, about.lastModified, null, path, isTemporary);
  }

  get fileType(): string {
    return extensionOf(this.name);
  }
  get contentType(): ContentType | undefined {
    return contentTypeOf(this.fileType);
  }
  get isImage(): boolean {
    return this.contentType === 'IMAGE';
  }

  async read(): Promise<Blob> {
    const known = typeof this.content === 'function' ? await this.content() : this.content;
    const content = known ?? (await nativeShell.files.read(this.path));
    if (!content) throw new Error(`${this.name} is not on the device any more.`);
    return content;
  }

  /** The same file with another content. */
  changedTo(content: Blob): PickedFile {
    return PickedFile.of(new File([content], this.name, { type: content.type }));
  }

  /** Address of a picture, good until the file is let go. */
  async show(): Promise<string> {
    return (this.preview ||= URL.createObjectURL(await this.read()));
  }

  /** Frees the memory of the preview. */
  letGo(): void {
    URL.revokeObjectURL(this.preview);
    this.preview = '';
  }

  async removeFromDevice(): Promise<void> {
    if (this.isTemporary) await nativeShell.files.remove(this.path);
  }
}

/** Pictures and files from the device's own camera and pickers; an empty list when the user leaves them. */
export const deviceSources = {
  async camera(takePhoto: () => Promise<string>): Promise<PickedFile[]> {
    const address = await takePhoto();
    return address ? [await PickedFile.at(address, { isTemporary: true })] : [];
  },
  gallery: async (maximum = 5) =>
    Promise.all((await DeviceFileUtil._multipleImageSelect(maximum)).map((path) => PickedFile.at(path))),
  files: async () => Promise.all((await DeviceFileUtil.pickDocument()).map((path) => PickedFile.at(path))),
};
