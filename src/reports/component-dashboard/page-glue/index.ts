import type { PageQuestion } from '../../../contract/index.ts';
import { askSuite, isOffline, SuiteFailure } from '../../../net/index.ts';
import { invokeDashboardLink } from '../links.ts';
import * as device from './device.ts';
import * as documents from './documents.ts';
import * as formatting from './formatting.ts';
import { statusFunctions } from './status.ts';
import * as tileTexts from './tile-texts.ts';

/** What components of the bundle, and markup that they show, call on the window. */
export const pageFunctions = {
  ...device,
  ...documents,
  ...formatting,
  ...statusFunctions,
  ...tileTexts,
  invokeDashboardLink,
  /** Without a network nothing is asked: copies from last time do. */
  async askSuite(question: PageQuestion): Promise<string> {
    if (isOffline()) throw new SuiteFailure('network', { words: 'There is no network now.' });
    return askSuite(question);
  },
};
