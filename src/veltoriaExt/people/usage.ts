import type { PluginOptions, Surroundings } from '../../plugins/core/index.ts';
import { VeltoUsagePlugin as AppUsagePlugin, type UsageSettings } from '../../plugins/usage/index.ts';
import { userPictureAddress } from './requests.ts';

/** Shows on a page outside the app which users have viewed a document, and for how long. */
export class VeltoUsagePlugin extends AppUsagePlugin {
  private options: PluginOptions = {};

  override init(options: PluginOptions): void {
    this.options = { ...this.options, ...options };
    super.init(this.options);
  }
  protected override get question(): Record<string, string> {
    return { ACTION: 'GET_DOC_USAGE', DOC_ID: this.docIds };
  }
  protected override settingsFor(surroundings: Surroundings): UsageSettings {
    return { title: 'View Content Usage', pictureOf: (userId) => userPictureAddress(userId, surroundings) };
  }
  override getEditUI(): null {
    return null;
  }
  override getViewUI(): null {
    return null;
  }
  /** Leaves the popup open, even when the page no longer needs the plugin. It is disposed when the user closes it. */
  override dispose(): void {}
}
