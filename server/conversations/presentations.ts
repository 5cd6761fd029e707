/*
 * Lists the brands that can be presented, and records each presentation as a transaction of the
 * user. The brand's own values are copied into the new row, together with the time and the id of
 * the playing.
 */
import { formatDate } from '../../src/base/index.ts';
import {
  Brand,
  brandServlet,
  detailing,
  errorAnswer,
  playObject,
  playServlet,
  writeRow,
} from '../../src/contract/index.ts';
import { brands } from '../company/brands.ts';
import { saveTransaction } from '../company/index.ts';
import { newRow } from '../company/definitions.ts';
import { datePattern } from '../company/samples.ts';
import type { Conversation } from '../suite.ts';

export const conversations: Conversation[] = [
  { path: brandServlet, answer: () => `<Root>${brands.map((brand) => Brand.write(brand)).join('')}</Root>` },
  {
    // Notes that a brand was presented.
    path: playServlet,
    answer({ suite: { company }, session: { user }, get }) {
      const brand = brands.find(({ brand_doc_id }) => brand_doc_id === get('REF_ID'));
      // A client may still hold a brand that has left the list, so the id is checked before
      // anything is saved.
      if (!brand || get('OBJ_NAME') !== detailing.objName)
        return errorAnswer({ id: 'BRAND', message: 'This brand is no longer presented.', description: get('REF_ID') });
      const played_at = formatDate(new Date(), `${datePattern} HH:mm:ss`);
      const { errors } = saveTransaction(
        company,
        user,
        playObject,
        writeRow(newRow(1, 1, { ...brand, played_at, play_id: get('PLAY_ID') }, [])),
      );
      // Errors from saving go back to the client, which gets `Success` only if there are none.
      return errors.length ? errorAnswer(...errors) : 'Success';
    },
  },
];
