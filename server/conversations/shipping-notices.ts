/*
 * Answers the shipping codes of a notice as JSON, and renews those of one line.
 */
import { newShippingCodesPath, shippingCodesPath } from '../../src/contract/index.ts';
import { codesOf, renewCodes } from '../company/shipping-notices.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

export const conversations: Conversation[] = [
  { path: shippingCodesPath, answer: ({ suite, get }) => json(codesOf(suite.company, get('asnNo'))) },
  {
    path: `${newShippingCodesPath}/`,
    answer({ suite, path }) {
      // The number of a notice may hold a "/".
      const parts = path.slice(newShippingCodesPath.length + 1).split('/');
      // Line and reference are taken from the end, and the rest is the number: "A/1/10/R7" gives
      // line "10", reference "R7" and number "A/1".
      const [line = '', reference = ''] = parts.splice(-2);
      return json(renewCodes(suite.company, parts.join('/'), line, reference));
    },
  },
];
