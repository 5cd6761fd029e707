import type { Widget } from '../../kit/index.ts';
import type { DoneEvent, PluginData, PluginOptions } from '../../plugins/core/index.ts';
import { ContentPlugin as EngineContent } from '../../plugins/documents/index.ts';
import { mark } from '../look/index.ts';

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
export class ContentPlugin extends EngineContent {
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

  private createPopup(create: () => Widget): Widget {
    const popup = mark(create());
    creators.set(popup, () => this.createPopup(create));
    return popup;
  }

  override getAddUI(): Widget {
    return this.createPopup(() => super.getAddUI());
  }
  override getEditUI(): Widget {
    return this.createPopup(() => super.getEditUI());
  }
  override getViewUI(): Widget {
    return this.createPopup(() => super.getViewUI());
  }

  /** Sets the data from a `Map`. A plain object of the page is ignored. */
  override setPluginData(data: PluginData | Map<string, unknown>): void {
    if (data instanceof Map) super.setPluginData(Object.fromEntries(data));
  }

  protected override pageDataOf(event: DoneEvent): Record<string, string | null> {
    const data = super.pageDataOf(event);
    if (event.action === 'DELETE') return { ...data, FILE_URL: null, FILE_NAME: null, FILE_TYPE: null };
    if (!this.options.IS_PROFILE_IMAGE) return data;
    const { ACTION: _, ...rest } = data;
    const name = `images/userImages/${encodeURIComponent(this.surroundings.userId())}.png`;
    return { ...rest, FILE_URL: this.surroundings.addressOf(name, { time: Date.now() }) };
  }
}
