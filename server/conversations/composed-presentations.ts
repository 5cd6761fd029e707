/*
 * Lists a user's composed presentations, offers the brands for them and saves new or changed ones.
 * A sent presentation is first checked by `faultOf`, and only one without a fault goes on to
 * `answerOnce` and `savePresentation`. If `answerOnce` hands over an earlier answer, the id in it
 * is passed on to the saving.
 */
import { parseDate } from '../../src/base/index.ts';
import {
  composedPresentationsPath,
  type OfferedBrands,
  type Presentation,
  type PresentationList,
  type SavedPresentation,
} from '../../src/contract/index.ts';
import { offeredBrands, presentationsOf, savePresentation } from '../company/composed-presentations.ts';
import { datePattern } from '../company/samples.ts';
import { answerOnce } from '../once.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (value: PresentationList | OfferedBrands | SavedPresentation) => ({
  type: 'application/json; charset=utf-8',
  body: JSON.stringify(value),
});
/**
 * Reads the id back from an answer that `json` wrote. An answer without a presentation gives an
 * empty id.
 */
const savedIdIn = (reply: Reply): string =>
  (JSON.parse((reply as { body: string }).body) as SavedPresentation).presentation?.presId ?? '';

function faultOf({ presDescr, presFromDate, presToDate }: Presentation): string {
  if (!presDescr?.trim()) return 'A presentation needs a description.';
  // A missing day stays empty, so the period is checked only if both days are given. Beginning and
  // ending on the same day is allowed.
  const [from, to] = [presFromDate, presToDate].map((day) => day && parseDate(day, datePattern).getTime());
  return from && to && from > to ? 'The presentation ends before it begins.' : '';
}

export const conversations: Conversation[] = [
  {
    path: `${composedPresentationsPath}/list`,
    answer: ({ suite, session }) =>
      json({ result: 'success', presentations: presentationsOf(suite.company, session.user) }),
  },
  {
    path: `${composedPresentationsPath}/brands`,
    answer: () => json({ result: 'success', brands: offeredBrands }),
  },
  {
    path: `${composedPresentationsPath}/save`,
    answer(call) {
      const { suite, session, body } = call;
      const sent = JSON.parse(body) as Presentation;
      const message = faultOf(sent);
      // Returns before `answerOnce` is reached, so a refused presentation is not saved.
      if (message) return json({ result: 'failure', message });
      return answerOnce(call, (before) => {
        const presentation = savePresentation(suite.company, session.user, sent, before && savedIdIn(before));
        return json({ result: 'success', presentation });
      });
    },
  },
];
