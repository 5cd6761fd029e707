import type { Widget } from '../../kit/index.ts';
import type { DoneEvent, PluginData } from '../../plugins/core/index.ts';
import { ContentPlugin as EngineContent } from '../../plugins/documents/index.ts';
import { mark } from '../look/index.ts';

/**
 * Documents of a record in a popup that the page shows. Deleted documents stay on the server: the page is told, and
 * decides.
 */
export class ContentPlugin extends EngineContent {
  constructor() {
    super({ isShownByHost: true, isRemovedByHost: true });
  }

  override getAddUI(): Widget {
    return mark(super.getAddUI());
  }
  override getEditUI(): Widget {
    return mark(super.getEditUI());
  }
  override getViewUI(): Widget {
    return mark(super.getViewUI());
  }

  /** Only the plugins' own kind of map counts: a plain object of the page changes nothing. */
  override setPluginData(data: PluginData | Map<string, unknown>): void {
    if (data instanceof Map) super.setPluginData(Object.fromEntries(data));
  }

  protected override newsOf(event: DoneEvent): Record<string, string | null> {
    const news = super.newsOf(event);
    if (event.action === 'DELETE') return { ...news, FILE_URL: null, FILE_NAME: null, FILE_TYPE: null };
    if (!this.options.IS_PROFILE_IMAGE) return news;
    const { ACTION: _, ...rest } = news;
    const name = `images/userImages/${encodeURIComponent(this.surroundings.userId())}.png`;
    return { ...rest, FILE_URL: this.surroundings.addressOf(name, { time: Date.now() }) };
  }
}
