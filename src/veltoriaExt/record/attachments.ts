import { equalsIgnoreCase, messageOf, writeLog } from '../../base/index.ts';
import { hasNativeShell, nativeShell } from '../../bridges/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import { h, type Panel, type Widget } from '../../kit/index.ts';
import { AttachmentsPlugin as AppAttachmentsPlugin } from '../../plugins/attachments/index.ts';
import type { DoneEvent, PluginOptions } from '../../plugins/core/index.ts';
import { ContentPlugin, RecordDocuments } from '../../plugins/documents/index.ts';
import { ContentCache } from '../host/index.ts';
import { addModuleClass } from '../look/index.ts';

/** A page's functions for a result or an error. */
export interface PageCallback {
  success?: (result: unknown) => void;
  failure?: (reason: string) => void;
}

/** Data for the page about a picture that the user has replaced or deleted. */
type ChangedPicture = Record<'ACTION' | 'DOC_ID', string> &
  Partial<Record<'DOC_TYPE' | 'FILE_TYPE' | 'FILE_NAME', string>>;

/** One picture of a record, which can be replaced by another one of its document type. */
class EditedPicture extends RecordDocuments {
  constructor(
    options: PluginOptions,
    private readonly findDocType: () => Promise<string>,
  ) {
    // The flag: `finishPictureChange` removes the old picture from the server.
    super(options, true);
  }

  override async load(): Promise<void> {
    const docType = await this.findDocType();
    this.documents = this.documents.map((entry) => ({ ...entry, docType }));
    await super.load();
  }
}

/** Shows the documents of one record on a page outside the app. */
export class AttachmentsPlugin extends AppAttachmentsPlugin {
  /** Hidden field with the ids of all documents, for forms of the page. Its element id is the record's id. */
  private readonly ids = h('input', { type: 'hidden' });

  protected override createRoot(): Panel {
    return addModuleClass(super.createRoot());
  }

  /** Shows all documents, even if the page has set `ENABLE_SINGLE_IMAGE`. Screens that change documents need that. */
  private showAll(): void {
    if (!this.options.VIEW_ONLY) this.options = { ...this.options, ENABLE_SINGLE_IMAGE: false };
  }
  override getAddUI(): Widget {
    this.showAll();
    return super.getAddUI();
  }
  override getEditUI(): Widget {
    this.showAll();
    return super.getEditUI();
  }

  protected override draw(): void {
    super.draw();
    if (this.options.LAYOUT === 'FULLVIEW') return;
    this.ids.id = this.documents.record.refId;
    this.ids.value = this.documents.documents.map(({ id }) => id).join(',');
    this.root.element.append(this.ids);
  }

  protected override pageDataOf(event: DoneEvent): Record<string, string | null> {
    const isThumbnail = this.options.LAYOUT !== 'FULLVIEW';
    return isThumbnail && event.action === 'DELETE'
      ? { DOC_ID: event.docId, ACTION: 'REMOVE' }
      : super.pageDataOf(event);
  }

  /**
   * Offers a document to the device that is connected by Bluetooth, until the user closes the popup. If that device
   * answers "OpenFile", the document opens here too.
   */
  protected override async offerToDevice(entry: DocumentEntry, popup: Widget): Promise<string> {
    if (this.options.IS_HOSTED_MODE) return '';
    popup.onDispose(() => {
      if (hasNativeShell())
        nativeShell.exec('VideoPlayer', 'disconnect', [null]).catch((error) => writeLog(messageOf(error)));
    });
    const answer = await super.offerToDevice(entry, popup);
    if (equalsIgnoreCase(answer, 'OpenFile') && !popup.disposed) await this.content.openShown();
    return answer;
  }

  /**
   * Creates an image element. A click opens the picture; in the mode "EDIT" the user can replace and delete it there.
   */
  override createImageElement(
    docId: string,
    fileType: string,
    fileName = '',
    mode = 'VIEW',
    callback: PageCallback = {},
  ): HTMLImageElement {
    const image = super.createImageElement(docId, fileType);
    const { OBJ_NAME, REF_SERIES, REF_ID, HOST_URL } = this.options;
    const record: PluginOptions = {
      OBJ_NAME,
      REF_SERIES,
      REF_ID,
      HOST_URL,
      IS_HOSTED_MODE: true,
      CONTENT_TYPE: ['IMAGE'],
    };
    image.addEventListener('click', () => {
      const plugin = new ContentPlugin({ isRemovedByHost: true });
      const options = { ...record, CONTENTS: [{ ID: docId, NAME: fileName || `${docId}.${fileType}` }] };
      plugin.init(options);
      plugin.setPluginData({ docId, fileName, fileExt: fileType, fileUrl: image.src });
      if (mode !== 'EDIT') return void plugin.getViewUI();
      plugin.share(new EditedPicture(options, () => this.findDocType(docId)));
      plugin.addHandler({ onDone: (event) => void this.finishPictureChange(docId, event, callback) });
      plugin.getEditUI();
    });
    return image;
  }

  /** Finds the type of a document. The page may have made its picture without loading the record's list. */
  private async findDocType(docId: string): Promise<string> {
    const isSame = ({ id }: DocumentEntry) => id === docId;
    const listed = this.documents.documents.find(isSame);
    if (listed) return listed.docType;
    const record = new RecordDocuments(this.options);
    await record.load();
    return record.documents.find(isSame)?.docType ?? this.options.DOC_TYPE ?? '';
  }

  /** Removes a replaced or deleted picture from the server, and reports the change to the page. */
  private async finishPictureChange(
    docId: string,
    event: DoneEvent,
    { success, failure }: PageCallback,
  ): Promise<void> {
    const { action } = event;
    if (action !== 'REPLACE' && action !== 'DELETE') return;
    try {
      await this.documents.removeFromServer(docId);
    } catch (error) {
      return failure?.(messageOf(error));
    }
    const { docId: newId, docType, fileType, fileName } = event;
    const change: ChangedPicture =
      action === 'DELETE'
        ? { ACTION: action, DOC_ID: docId }
        : { ACTION: action, DOC_ID: newId, DOC_TYPE: docType, FILE_TYPE: fileType, FILE_NAME: fileName };
    success?.(change);
  }

  /**
   * Creates an image element for an address. With image caching, the device stores the picture when it is first shown.
   */
  getCachedImage(address: string): HTMLImageElement {
    const image = h('img', { alt: '' });
    const cache = this.options.ENABLE_IMAGE_CACHING
      ? ContentCache.getInstance(this.options.IS_HOSTED_MODE ?? false)
      : null;
    if (!cache) image.src = address;
    else
      void this.showCached(image, address, cache).catch((error) => {
        writeLog(`AttachmentsPlugin :: downloadAndLoadImage : ${messageOf(error)}`);
        image.src = address;
      });
    return image;
  }

  private async showCached(image: HTMLImageElement, address: string, cache: ContentCache): Promise<void> {
    const cached = await cache.requestFile(address);
    const content = cached ?? (await this.fetchPicture(address));
    image.src = URL.createObjectURL(content);
    // The picture is shown before the copy is stored, so that the user does not wait for that.
    await image.decode().finally(() => URL.revokeObjectURL(image.src));
    const { objName, refSeries, refId } = this.documents.record;
    const name = `${address.slice(address.lastIndexOf('/') + 1)}.jpeg`;
    if (!cached) await cache.cacheDocument(content, address, name, { objName, refSeries, refId, docType: '' });
  }

  private async fetchPicture(address: string): Promise<Blob> {
    const response = await fetch(address, { credentials: 'include' });
    const content = await response.blob();
    if (!response.ok || !content.type.startsWith('image/')) throw new Error('Fail to download image.');
    return content;
  }
}
