/*
 * Serves the assistant: a request for an intent is answered with a greeting, the result of a skill
 * or a reply to a typed sentence, and JSON data models are handed out beside it. The list of
 * skills feeds both the catalogue and the dispatch in `answer`, so the two can't drift apart.
 */
import { mdiCreation } from '@mdi/js';
import {
  intentCatalogue,
  intentService,
  type IntentAnswer,
  type IntentCatalogue,
  type IntentRequest,
  type IntentResponse,
} from '../../src/contract/index.ts';
import { executeIntent, greetingFor, skills, answerSentence, valueModels } from '../company/assistant.ts';
import { drawPicture } from '../company/pictures.ts';
import type { Conversation, SessionCall } from '../suite.ts';

const json = (value: unknown) => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

const dataModel = (name: string) => `resource/DataModels/${name}.json`;

function answer({ suite: { company }, session: { user } }: SessionCall, request: IntentRequest) {
  const { VXQ_INTENT_ID, INPUT_TEXT = '', identity } = request;
  const respond = (response: Omit<IntentResponse, 'identity'>) =>
    json({ Response: { identity, ...response } } satisfies IntentAnswer);
  if (VXQ_INTENT_ID === 'WELCOME') return respond(greetingFor(user));
  const skill = skills.find(({ intent }) => intent.VXQ_INTENT_ID === VXQ_INTENT_ID);
  // An unknown intent and a skill without an `answer` of its own both end here, where the typed
  // text is answered instead. A request without INPUT_TEXT counts as an empty sentence.
  if (!skill?.answer) return respond(answerSentence(String(INPUT_TEXT), company, user));
  // Skills receive each field of the request as text, so 3 arrives as `3` and null as `null`.
  const values = Object.fromEntries(Object.entries(request).map(([name, value]) => [name, String(value)]));
  return respond(executeIntent(skill, { company, user, values, identity }));
}

export const conversations: Conversation[] = [
  {
    path: intentService.replace('/tarvex/', ''),
    answer(call) {
      const request = JSON.parse(call.get('INTENT_PARAM')) as IntentRequest;
      return answer(call, request);
    },
  },
  {
    path: dataModel(intentCatalogue),
    answer: ({ suite: { company }, session: { user } }) =>
      json({
        INTENTS: skills.map(({ intent }) => intent),
        ASSISTANT_PREF_TYPE: company.preferences.get(`${user.code} vxq_intent.ASSISTANT_PREF_TYPE`) ?? '',
      } satisfies IntentCatalogue),
  },
  ...Object.entries(valueModels).map(([name, { head = {}, rows }]): Conversation => ({
    path: dataModel(name),
    // The values start at index 2, after an empty object and a row that carries the name of the
    // model.
    answer: ({ suite: { company }, session: { user } }) =>
      json({ DETAILS: [{}, { ...head, DATAMODEL_NAME: name }, ...rows(company, user)] }),
  })),
  {
    path: 'angplugin/assets/images/powered_by.png',
    answer: () => ({ type: 'image/svg+xml', body: drawPicture(mdiCreation) }),
  },
];
