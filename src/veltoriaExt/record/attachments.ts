import { messageOf, writeLog } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { AttachmentsPlugin as EngineAttachments } from '../../plugins/attachments/index.ts';
import type { DoneEvent, PluginOptions } from '../../plugins/core/index.ts';
import { ContentPlugin } from '../../plugins/documents/index.ts';
import { ContentCache } from '../host/index.ts';
import { mark } from '../look/index.ts';

/** Functions of a page that wait for an answer. Each may be missing. */
export interface PageCallback {
  success?: (result: unknown) => void;
  failure?: (reason: string) => void;
}

/** Data for a page about a document that was changed through one of its pictures. */
type PictureNews = Record<'ACTION' | 'DOC_ID', string> &
  Partial<Record<'DOC_TYPE' | 'FILE_TYPE' | 'FILE_NAME', string>>;

/** The documents of one record, on a page that does not belong to the app. */
export class AttachmentsPlugin extends EngineAttachments {
  /** Hidden field with the ids of all documents, for forms of the page. Its element id is the record's id. */
  private readonly ids = h('input', { type: 'hidden' });

  constructor() {
    super();
    mark(this.root);
  }

  /** Screens that change the documents show them all, also where the page wants a single picture. */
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
    this.ids.id = this.documents.place.refId;
    this.ids.value = this.documents.documents.map(({ id }) => id).join(',');
    this.root.element.append(this.ids);
  }

  protected override newsOf(event: DoneEvent): Record<string, string | null> {
    const isThumbnail = this.options.LAYOUT !== 'FULLVIEW';
    return isThumbnail && event.action === 'DELETE' ? { DOC_ID: event.docId, ACTION: 'REMOVE' } : super.newsOf(event);
  }

  /** A picture of the record that opens its document. With "EDIT" it can be replaced and deleted there. */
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
      plugin.init({ ...record, CONTENTS: [{ ID: docId, NAME: fileName || `${docId}.${fileType}` }] });
      plugin.setPluginData({ docId, fileName, fileExt: fileType, fileUrl: image.src });
      if (mode !== 'EDIT') return void plugin.getViewUI();
      plugin.addHandler({ onDone: (event) => void this.follow(docId, event, callback) });
      plugin.getEditUI();
    });
    return image;
  }

  /** Removes the old document of a picture from the server, and tells the page about the new one. */
  private async follow(docId: string, event: DoneEvent, { success, failure }: PageCallback): Promise<void> {
    const { action } = event;
    if (action !== 'REPLACE' && action !== 'DELETE') return;
    try {
      await this.documents.removeFromServer(docId);
    } catch (error) {
      return failure?.(messageOf(error));
    }
    const { docId: newId, docType, fileType, fileName } = event;
    const news: PictureNews =
      action === 'DELETE'
        ? { ACTION: action, DOC_ID: docId }
        : { ACTION: action, DOC_ID: newId, DOC_TYPE: docType, FILE_TYPE: fileType, FILE_NAME: fileName };
    success?.(news);
  }

  /** Creates a picture from an address that the page gives. The device stores it when it is first shown. */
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
    const kept = await cache.requestFile(address);
    const content = kept ?? (await this.fetchPicture(address));
    image.src = URL.createObjectURL(content);
    // Shown first: the user does not wait for the copy.
    await image.decode().finally(() => URL.revokeObjectURL(image.src));
    const { objName, refSeries, refId } = this.documents.place;
    const name = `${address.slice(address.lastIndexOf('/') + 1)}.jpeg`;
    if (!kept) await cache.cacheDocument(content, address, name, { objName, refSeries, refId, docType: '' });
  }

  private async fetchPicture(address: string): Promise<Blob> {
    const response = await fetch(address, { credentials: 'include' });
    const content = await response.blob();
    if (!response.ok || !content.type.startsWith('image/')) throw new Error('Fail to download image.');
    return content;
  }
}

/** Root panels of the page by element: each is made once. */
const rootPanels = new WeakMap<HTMLElement, Widget>();

export function rootPanelOf(element: HTMLElement): Widget {
  const panel = rootPanels.get(element) ?? new Widget(element);
  rootPanels.set(element, panel);
  return panel;
}
