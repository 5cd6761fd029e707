import { hasNativeShell } from '../../../bridges/index.ts';
import { getHostUrl } from '../../../net/index.ts';
import { invokeDashboardLink } from '../links.ts';
import * as device from './device.ts';
import * as documents from './documents.ts';
import * as formatting from './formatting.ts';
import { requestFunctions, workFunctions } from './requests.ts';
import { processSelection } from './selection.ts';
import { statusFunctions } from './status.ts';
import * as tileTexts from './tile-texts.ts';

/** Functions that components of the bundle, and markup in them, call on the window. */
export const pageFunctions = {
  ...device,
  ...documents,
  ...formatting,
  ...requestFunctions,
  ...statusFunctions,
  ...tileTexts,
  ...workFunctions,
  invokeDashboardLink,
  processSelection,
  // By this function components tell a phone from a browser.
  ...(hasNativeShell() && { _getHostURL: getHostUrl }),
};
