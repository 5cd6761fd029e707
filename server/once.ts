import type { Company } from './company/index.ts';
import type { Reply, SessionCall } from './suite.ts';

interface SavedAnswer {
  content: string;
  reply: Reply;
}
const answersByCompany = new WeakMap<Company, Map<string, SavedAnswer>>();

/**
 * Answers a save so that it counts once. A client that did not get the answer sends the save again with the same
 * reference (`randomStr`). If its content is the same, it gets the first answer. If the user has changed something
 * meanwhile, `save` runs again with the first answer as `before`, and must change the record that it has created then.
 *
 * Check for refusals before you call this function. Otherwise a repeated save would get the refusal again.
 */
export function answerOnce(call: SessionCall, save: (before?: Reply) => Reply): Reply {
  const { suite, session, path, parameters, body, files } = call;
  const reference = call.get('randomStr');
  if (!reference) return save();
  const answers = answersByCompany.get(suite.company) ?? new Map<string, SavedAnswer>();
  answersByCompany.set(suite.company, answers);
  const key = [session.user.code, path, reference].join('/');
  // Time and place differ between repeated requests, so they do not count as content.
  const contentParameters = [...parameters].filter(
    ([name]) => !/^(dummyInt|DEVICEUUID|CURRENT_GEO_POS.*|GEOPOS_ACCURACY)$/.test(name),
  );
  const content = JSON.stringify([contentParameters, body, files.map(({ name, size }) => [name, size])]);
  const firstAnswer = answers.get(key);
  if (firstAnswer?.content === content) return firstAnswer.reply;
  const reply = save(firstAnswer?.reply);
  answers.set(key, { content, reply });
  return reply;
}
