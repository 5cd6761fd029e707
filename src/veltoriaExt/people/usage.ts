import type { Surroundings } from '../../plugins/core/index.ts';
import { VeltoUsagePlugin as EngineUsage } from '../../plugins/usage/index.ts';
import { userPictureAddress } from './requests.ts';

/** Shows who has looked at one document, and for how long. */
export class VeltoUsagePlugin extends EngineUsage {
  protected override get question(): Record<string, string> {
    return { ACTION: 'GET_DOC_USAGE', DOC_ID: this.docIds };
  }
  protected override pictureOf = (userId: string, surroundings: Surroundings): string =>
    userPictureAddress(userId, surroundings);
}
