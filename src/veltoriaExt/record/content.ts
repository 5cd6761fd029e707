import { h, type Widget } from '../../kit/index.ts';
import {
  contentTypeOf,
  extensionOf,
  type DoneEvent,
  type PluginData,
  type PluginOptions,
} from '../../plugins/core/index.ts';
import { ContentPlugin as AppContentPlugin, RecordDocuments } from '../../plugins/documents/index.ts';
import { addModuleClass } from '../look/index.ts';

/**
 * Functions that create a popup again, by popup. A popup cannot be shown again, because it is disposed when it hides.
 */
const creators = new WeakMap<Widget, () => Widget>();

/** Creates a popup again that was closed. Returns null if it is not a popup of `ContentPlugin`. */
export const recreatePopup = (popup: Widget): Widget | null => creators.get(popup)?.() ?? null;

/**
 * The popup of a record's documents on a page outside the app. The page shows the popup itself. Documents that the user
 * deletes are reported to the page, which must remove them from the server.
 */
export class ContentPlugin extends AppContentPlugin {
  /** The document that the page shows by its address, instead of those of the record. */
  private addressed: RecordDocuments | null = null;

  constructor() {
    super({ isShownByHost: true, isRemovedByHost: true });
  }

  /**
   * Puts the documents of `CONTENTS` into the order in which a JavaScript object has them as keys: ids that are whole
   * numbers come first, in ascending order. Pages expect this order.
   */
  override init(options: PluginOptions): void {
    const { CONTENTS: contents } = options;
    const byId = contents && Object.fromEntries(contents.map((entry) => [entry.ID, entry]));
    super.init(byId ? { ...options, CONTENTS: Object.values(byId) } : options);
  }

  protected override get documents(): RecordDocuments {
    return this.addressed ?? super.documents;
  }

  /** Uses the address that the page has set, unless the user can swipe from the document to others of the record. */
  private findAddressed(): RecordDocuments | null {
    const { fileUrl = '', docId = '', fileName = '', fileExt = extensionOf(fileName) } = this.data;
    const canSwipe = this.canSwipe && (!this.options.IS_HOSTED_MODE || contentTypeOf(fileExt) === 'IMAGE');
    // An address that begins with "javascript:" would run as code of the page.
    const isCode = h('a', { href: fileUrl }).protocol === 'javascript:';
    if (!fileUrl || canSwipe || isCode) return null;
    const documents = new RecordDocuments({ ...this.options, CONTENTS: [{ ID: docId, NAME: fileName }] }, true);
    const docType = this.data.docType?.trim() || this.options.DOC_TYPE || '';
    documents.documents = documents.documents.map((entry) => ({ ...entry, fileType: fileExt, docType }));
    documents.addresses.set(docId, fileUrl);
    return documents;
  }

  private createPopup(create: () => Widget): Widget {
    const popup = addModuleClass(create());
    creators.set(popup, () => this.createPopup(create));
    return popup;
  }

  override getAddUI(): Widget {
    return this.createPopup(() => {
      this.addressed = null;
      return super.getAddUI();
    });
  }
  override getEditUI(): Widget {
    return this.createPopup(() => {
      this.addressed = this.findAddressed();
      return super.getEditUI();
    });
  }
  override getViewUI(): Widget {
    return this.createPopup(() => {
      this.addressed = this.findAddressed();
      return super.getViewUI();
    });
  }

  /** Sets the data from a `Map`, in which ids may be numbers. A plain object of the page is ignored. */
  override setPluginData(data: PluginData | Map<string, unknown>): void {
    if (!(data instanceof Map)) return;
    const texts = [...data].map(([name, value]) => [name, typeof value === 'number' ? String(value) : value] as const);
    super.setPluginData(Object.fromEntries(texts) as PluginData);
  }

  protected override pageDataOf(event: DoneEvent): Record<string, string | null> {
    const data = super.pageDataOf(event);
    if (event.action === 'DELETE') return { ...data, FILE_URL: null, FILE_NAME: null, FILE_TYPE: null };
    if (!this.options.IS_PROFILE_IMAGE) return data;
    const name = `images/userImages/${encodeURIComponent(this.surroundings.userId())}.png`;
    const address = this.surroundings.addressOf(name, { time: Date.now() });
    return { FILE_URL: address, DOC_ID: null, DOC_TYPE: null, FILE_NAME: null, FILE_TYPE: null };
  }
}
