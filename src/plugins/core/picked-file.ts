import { getRandomNumber } from '../../base/index.ts';
import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import type { LibraryEntry } from '../../contract/index.ts';
import { contentTypeOf, extensionOf, type ContentType } from './content-types.ts';

/** A file to add to a record: chosen in the page, stored on the device, or a document that the suite already has. */
export class PickedFile {
  /** Id of the file on this device. By it, the server recognises a file that is sent again. */
  readonly id = getRandomNumber().toString(36);
  private previewUrl = '';

  private constructor(
    readonly name: string,
    readonly size: number,
    readonly lastModified: number,
    private readonly content: Blob | (() => Promise<Blob>) | null,
    /** Path on the device; empty for a file that was chosen in the page. */
    readonly path: string,
    /** Whether the file is a photo taken for this record. It is removed from the device after it was added. */
    readonly isTemporary: boolean,
    /** Id of a document that the suite already has; empty for other files. Only a link to it is sent. */
    readonly docId = '',
  ) {}

  static fromPage(file: File): PickedFile {
    return new PickedFile(file.name, file.size, file.lastModified, file, '', false);
  }

  /**
   * Creates a file for content that the page has made. The constructor `File` is no help there: a shell's file service
   * replaces it by one of its own.
   */
  static fromContent(content: Blob, name: string): PickedFile {
    return new PickedFile(name, content.size, Date.now(), content, '', false);
  }

  /** Creates a file for a document of the content library. Its content is read only when it is shown. */
  static fromLibrary({ docId, name, size }: LibraryEntry, read: () => Promise<Blob>): PickedFile {
    return new PickedFile(name, size, 0, read, '', false, docId);
  }

  /** Creates a file for an address from a camera or picker, or for a file that the app stores under another name. */
  static async fromDevice(path: string, { isTemporary = false, name = '' } = {}): Promise<PickedFile> {
    const info = await nativeShell.files.info(path);
    if (!info) throw new Error(`${name || 'The file'} is not on the device any more.`);
    return new PickedFile(name || info.name, info.size, info.lastModified, null, path, isTemporary);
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
    const pageContent = typeof this.content === 'function' ? await this.content() : this.content;
    const content = pageContent ?? (await nativeShell.files.read(this.path));
    if (!content) throw new Error(`${this.name} is not on the device any more.`);
    return content;
  }

  /** Returns a file with the same name and another content. */
  withContent(content: Blob): PickedFile {
    return PickedFile.fromContent(content, this.name);
  }

  /** Returns an address that shows the picture, until `releasePreview` is called. */
  async findPreviewUrl(): Promise<string> {
    return (this.previewUrl ||= URL.createObjectURL(await this.read()));
  }

  /** Frees the memory of the preview. */
  releasePreview(): void {
    URL.revokeObjectURL(this.previewUrl);
    this.previewUrl = '';
  }

  async removeFromDevice(): Promise<void> {
    if (this.isTemporary) await nativeShell.files.remove(this.path);
  }
}

/** Pictures and files from the device's own camera and pickers; an empty list when the user leaves them. */
export const deviceSources = {
  async camera(takePhoto: () => Promise<string>): Promise<PickedFile[]> {
    const address = await takePhoto();
    return address ? [await PickedFile.fromDevice(address, { isTemporary: true })] : [];
  },
  gallery: async (maximum = 5) =>
    Promise.all((await DeviceFileUtil._multipleImageSelect(maximum)).map((path) => PickedFile.fromDevice(path))),
  files: async () => Promise.all((await DeviceFileUtil.pickDocument()).map((path) => PickedFile.fromDevice(path))),
};
