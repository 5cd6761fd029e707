import type { Surroundings } from '../../plugins/core/index.ts';
import { VeltoUsagePlugin as EngineUsage, type UsageSettings } from '../../plugins/usage/index.ts';
import { userPictureAddress } from './requests.ts';

/** Shows which users have viewed one document, and for how long. */
export class VeltoUsagePlugin extends EngineUsage {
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
  /** Does nothing: the popup is disposed when the user closes it. */
  override dispose(): void {}
}
