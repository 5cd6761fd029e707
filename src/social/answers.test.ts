/*
 * Puts unusual answers in place of the suite's own and checks that posts, reactions, comments,
 * notifications and circles still end in the right state. `rewriteAnswers` swaps the text that a
 * request gets back, after which the real classes read it and the tests look at their lists,
 * failures or elements. One test calls `readComment` directly, without a request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../server/for-tests.ts';
import { rewriteAnswers } from '../../test/answers.ts';
import { startSession } from '../../test/session.ts';
import { readComment } from '../contract/index.ts';
import { listCircle } from './data/circles.ts';
import { Discussion } from './data/discussion.ts';
import { CommentsPlugin, ofPost } from './discussion/comments.ts';
import { VeltoReactionPlugin } from './discussion/reactions.ts';
import { NotificationLog } from './notifications/log.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startSession('MAYA');
});
afterEach(() => document.body.replaceChildren());

test.each(['', 'Success', '<Root><state>1</state><id>P9</id></Root>'])(
  'a post counts as sent after the answer "%s"',
  async (answer) => {
    // Null leaves the other requests with their own answers, so the list of posts still loads. An
    // empty string is an answer in its own right.
    rewriteAnswers(suite, (_, request) => (request.includes('SAVE_POST') ? answer : null));
    const discussion = new Discussion('G1', false);
    await discussion.save('We meet at nine', 'R1');
    await vi.waitFor(() => expect(discussion.posts[0]?.message).toBe('We meet at nine'));
  },
);

test.each(['', 'Success', '{"result":"success"}'])('a reaction stays after the answer "%s"', async (answer) => {
  const discussion = new Discussion('G1', false);
  await discussion.save('Good news', 'R1');
  // The post must be in the list before the reaction answers are replaced, because the plugin
  // needs its id.
  await discussion.refresh();
  rewriteAnswers(suite, (_, request) => (request.includes('action=REACTION') ? answer : null));
  const reactions = new VeltoReactionPlugin(discussion.posts[0]!.postId);
  document.body.append(reactions.element);
  const button = reactions.element.querySelector<HTMLElement>('.Velto-ImgLabelFlwpnl')!;
  button.click();
  await vi.waitFor(() => expect(reactions.element.querySelector('.Velto-totalCountLabel')?.textContent).toBe('1'));
  expect(button.ariaPressed).toBe('true');
  expect(window.alert).not.toHaveBeenCalled();
});

test('a new comment has its time and id, also when the suite writes them in the other type', () => {
  const comment = { CI: 12, PI: 'P1', TX: 'Fine', TS: '1735689600000', OI: 'MAYA', ON: 'Maya' };
  const answer = `<Root><Description><![CDATA[${JSON.stringify(comment)}]]></Description></Root>`;
  // The match is strict about types: a number 12 for `CI` or a string for `TS` would fail.
  expect(readComment(answer)).toMatchObject({ CI: '12', TS: 1735689600000 });
});

test.each([
  ['no list', '{}', []],
  ['null', '{"RM":null,"CMTS":null}', []],
  ['one comment', '{"CMTS":{"CI":"1","PI":"P1","TX":"Fine","TS":0,"OI":"OMAR","ON":"Omar"}}', ['Fine']],
])('comments come as %s', async (_, answer, texts) => {
  rewriteAnswers(suite, () => answer);
  const comments = new CommentsPlugin(ofPost('P1'));
  await comments.load(2);
  // Comparing the whole list also catches an empty comment drawn for null, or a single object that
  // was not taken as a list of one.
  expect([...comments.element.querySelectorAll('.comment-text')].map(({ textContent }) => textContent)).toEqual(texts);
});

test.each(['', 'false', '<Root></Root>'])('the answer "%s" means that there is no notification', async (answer) => {
  rewriteAnswers(suite, () => answer);
  const log = new NotificationLog('notifications');
  await log.answer.reload();
  // Both are checked, since a failed reload could leave the messages empty too.
  expect([log.answer.failure, log.messages]).toEqual([null, []]);
});

test('the people of a circle show without members, and an empty circle without a list; a refusal is a failure', async () => {
  const people = { CIRCLE: [{ CIRCLE_ID: 'OMAR', CIRCLE_NAME: 'Omar', CIRCLE_TYPE: 'U', CIRCLE_IMAGE: null }] };
  const answers = [people, { CIRCLE: null }, { result: 'error' }, {}].map((answer) => JSON.stringify(answer));
  // Each request takes the next answer, so a reload must send exactly one. A second request would
  // use up an answer and shorten the lists below.
  rewriteAnswers(suite, () => answers.shift()!);
  const circle = listCircle();
  const members = [];
  const failures = [];
  while (answers.length) {
    await circle.reload();
    failures.push(circle.failure !== null);
    members.push(circle.value?.map(({ CIRCLE_ID, MEMBERS }) => [CIRCLE_ID, MEMBERS]));
  }
  // The person has no `MEMBERS` in the answer but gets an empty list. After the refusal the value
  // is still a list, and the last reload clears the failure.
  expect(members).toEqual([[['OMAR', []]], [], [], []]);
  expect(failures).toEqual([false, false, true, false]);
});
