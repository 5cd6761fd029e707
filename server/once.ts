import type { Company } from './company/index.ts';
import type { Call, Reply, Session } from './suite.ts';

interface Taken {
  content: string;
  reply: Reply;
}
const taken = new WeakMap<Company, Map<string, Taken>>();

/**
 * Carries out a save that has a reference (`randomStr`). The same one that comes again, since its answer was lost, gets
 * the first answer. One whose content has changed since is carried out with the first answer as `before`: it changes
 * what that one has made. Refuse before you call this: a refusal is no answer to be given again.
 */
export function answerOnce(call: Call & { session: Session }, save: (before?: Reply) => Reply): Reply {
  const { suite, session, path, parameters, body, files } = call;
  const reference = call.get('randomStr');
  if (!reference) return save();
  const answers = taken.get(suite.company) ?? new Map<string, Taken>();
  taken.set(suite.company, answers);
  const key = [session.user.code, path, reference].join('/');
  // Time and place differ between repeated requests, so they do not count as content.
  const told = [...parameters].filter(
    ([name]) => !/^(dummyInt|DEVICEUUID|CURRENT_GEO_POS.*|GEOPOS_ACCURACY)$/.test(name),
  );
  const content = JSON.stringify([told, body, files.map(({ name, size }) => [name, size])]);
  const before = answers.get(key);
  if (before?.content === content) return before.reply;
  const reply = save(before?.reply);
  answers.set(key, { content, reply });
  return reply;
}
