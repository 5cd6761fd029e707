/*
 * Drives the social screens, their data classes and their text formats against a company server
 * that runs beside them, whose state the tests read and change directly. Most screen tests open a
 * screen, press buttons by name and wait until the page or the server shows the result. Failures
 * are arranged through the suite just before the step they should hit, so that opening the screen
 * still works. Each test starts with a session of MAYA; screens and dialogs are removed afterwards
 * because the document is shared.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { documentsOf } from '../../server/company/documents.ts';
import { socialOf } from '../../server/company/social.ts';
import type { TestSuite } from '../../server/for-tests.ts';
import { holdRequests } from '../../test/answers.ts';
import { expectFreshStartToShowTheSame, signIn, startSession } from '../../test/session.ts';
import { openScreen, screenRegistry, VeltoGlobal } from '../base/index.ts';
import {
  MenuEntry,
  readCommentText,
  readEntities,
  readNewsGroup,
  readRecipients,
  writeCommentText,
  writeEntities,
  writePostNews,
  writeRecipients,
  type CollabPost,
} from '../contract/index.ts';
import { DialogPopup, VeltoAlertBox } from '../kit/index.ts';
import { defineDrafts, loadDrafts } from '../offline/index.ts';
import { hostPlugins } from '../plugins/core/surroundings.ts';
import { appSurroundings } from '../plugins/host/surroundings.ts';
import { findWords } from './annotations/marks.ts';
import { contribute } from './contribution.ts';
import { Discussion } from './data/discussion.ts';
import { CommentsPlugin, ofPost } from './discussion/comments.ts';
import { mayPost } from './data/groups.ts';
import { transactionId } from './discussion/record-comments.ts';

contribute();
hostPlugins(() => appSurroundings);
let suite: TestSuite;
// Later helpers read this variable when they are called, so they see the session of the current
// test.
beforeEach(() => {
  suite = startSession('MAYA');
});
// The screen is closed before the registry forgets it. Dialogs are removed separately, since a
// test may end with one still open.
afterEach(() => {
  (VeltoGlobal.getInstance().currentScreen as { close?: () => void } | null)?.close?.();
  screenRegistry.clear();
  document.querySelectorAll('dialog').forEach((dialog) => dialog.remove());
});

/**
 * Hidden elements do not count, so a screen that stays in the document behind the current one
 * cannot satisfy an expectation.
 */
const shown = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility());
/**
 * Takes the last visible match, which prefers a popup that stands later in the document. Without a
 * match the result is undefined in spite of the type, and several tests expect just that.
 */
const find = <E extends HTMLElement>(selector: string) => shown(selector).at(-1) as E;
/**
 * The label for screen readers goes before the text. Buttons in an inert part are skipped, as a
 * user could not press them either.
 */
const named = (name: string) => (button: HTMLElement) =>
  (button.ariaLabel ?? button.textContent).trim() === name && !button.closest('[inert]');
/**
 * Throws when there is no such button. Inside vi.waitFor this means that the press is tried again
 * until the button has appeared.
 */
const press = (name: string, within = 'body') => shown(`${within} button`).findLast(named(name))!.click();
const texts = (selector: string) => shown(selector).map((element) => element.textContent);
/**
 * Waits for the first post, because many tests go on with article:first-child at once.
 */
const openGroup = async (group = 'G1') => {
  await openScreen('social', 'Social', { group, documentIds: [], fileNames: [] });
  await vi.waitFor(() => expect(shown('article').length).toBeGreaterThan(0));
};
/**
 * Sets the value without an input event, so code that listens for typing does not run.
 * requestSubmit, unlike submit, fires the submit event that the form handlers need.
 */
const write = (selector: string, text: string) => {
  const box = find<HTMLTextAreaElement>(selector);
  box.value = text;
  box.form!.requestSubmit();
};
const post = (text: string) => write('.post-descr-area', text);
/**
 * The first message on the page is the newest; without posts this is undefined.
 */
const newest = () => texts('.post-message')[0];
/** Lets the user answer the next question with no, and all others with yes. */
const refuseOnce = () =>
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true).mockResolvedValueOnce(false);

test('a post is deleted with the last of its documents', async () => {
  const { addPost } = await import('../../server/company/social.ts');
  const { postId } = addPost(suite.company, { groupId: 'G1', owner: 'MAYA', message: 'Two lists', date: Date.now() });
  // This is the server's own list, so the push below makes the documents exist for the app.
  const { documents } = documentsOf(suite.company);
  const [sample] = documents;
  for (const id of ['L1', 'L2'])
    documents.push({ ...sample!, entry: { ...sample!.entry, id }, recordPaths: [`colab_post_gwt/${postId}~G1`] });
  const confirm = refuseOnce();
  await openGroup();
  // The first press meets the refusal. The count at the end covers both presses, so it also proves
  // that the refused one sent no deletion.
  press('Delete post', 'article:first-child');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  press('Delete post', 'article:first-child');
  const deletions = () => suite.requests.filter(({ body }) => body.includes('DELETE_COLLAB_POST'));
  await vi.waitFor(() => expect(deletions()[0]?.body).toContain('DOC_ID=L2'));
  // One request for two documents: the post goes along with L2, the last of them, and not once
  // more with L1.
  expect(deletions()).toHaveLength(1);
});

test('what a colleague posts is pushed to the open group; a comment and a reaction reach him', async () => {
  await openGroup();
  const omar = suite.company.users.find(({ code }) => code === 'OMAR')!;
  const { addPost: keepPost, postWithComments: tellPost } = await import('../../server/company/social.ts');
  // Markup, an ampersand, quotes and a word that looks like a separator must all arrive as plain
  // text.
  const message = 'New <b>prices</b> ~SEP~ & "terms"';
  const savedPost = keepPost(suite.company, { groupId: 'G1', owner: omar.code, message, date: Date.now() });
  // The push is repeated until the post shows, because the page may not be listening yet at the
  // first attempt. The same post may therefore arrive more than once.
  await vi.waitFor(() => {
    suite.push('MAYA', 'GROUP_POST', writePostNews(tellPost(suite.company, savedPost)));
    expect(newest()).toBe(message);
  });
  press('Comment', 'article:first-child');
  write('.comments-compose-box textarea', 'Fine <i>by me</i> & all');
  await vi.waitFor(() => expect(texts('article:first-child .comment-text')).toEqual(['Fine <i>by me</i> & all']));
  const like = find('article:first-child .Velto-ImgLabelFlwpnl');
  // Two quick clicks must end as one reaction, both in the count on the page and in the server's
  // list.
  like.click();
  like.click();
  await vi.waitFor(() => expect(texts('article:first-child .Velto-totalCountLabel')).toEqual(['1']));
  expect(socialOf(suite.company).reactions.filter(({ postId }) => postId === savedPost.postId)).toMatchObject([
    { userId: 'MAYA', id: '1' },
  ]);
});

test('new posts leave the box in its place in which the user writes a comment', async () => {
  await openGroup();
  press('Comment', 'article:first-child');
  // The same element is measured throughout. If the list rendered its box anew, this one would be
  // detached and report 0 as its top.
  const box = find('.comments-compose-box textarea');
  box.focus();
  const place = box.getBoundingClientRect().top;
  const { addPost: keepPost, postWithComments: tellPost } = await import('../../server/company/social.ts');
  for (const message of ['Meanwhile', 'Again', 'Once more']) {
    const savedPost = keepPost(suite.company, { groupId: 'G1', owner: 'OMAR', message, date: Date.now() });
    await vi.waitFor(() => {
      suite.push('MAYA', 'GROUP_POST', writePostNews(tellPost(suite.company, savedPost)));
      expect(newest()).toBe(message);
    });
    // The browser moves the page after it has painted.
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done, 50)));
    // Less than two pixels allows for rounding; a post that pushed the box down would move it much
    // further.
    expect(Math.abs(box.getBoundingClientRect().top - place)).toBeLessThan(2);
  }
});

test('a post that comes without its reactions and comments asks for them when it is seen', async () => {
  // The real method is taken before the spy replaces it, and is called with the suite as its
  // receiver. Calling suite.answer inside the mock would call the mock again.
  const { answer } = suite;
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const reply = await answer.call(suite, request);
    if (!request.url.includes('CollabGetGroupPosts')) return reply;
    const answered = JSON.parse(String(reply.body)) as { POSTS: Partial<CollabPost>[] };
    // The fields are removed rather than emptied: an empty list would say that there are no
    // reactions, a missing one that they are not known.
    for (const one of answered.POSTS) delete one.reactions;
    for (const one of answered.POSTS) delete one.comments;
    return { ...reply, body: JSON.stringify(answered) };
  });
  await openGroup();
  // The list came without comments, so what shows here must have been asked for separately.
  await vi.waitFor(() => expect(shown('.comment-text').length).toBeGreaterThan(0));
  await vi.waitFor(() => expect(shown('.Velto-totalCountLabel').length).toBeGreaterThan(0));
});

test('Refresh brings new comments on older posts, and takes deleted ones away', async () => {
  const { addComment, socialOf: social } = await import('../../server/company/social.ts');
  const discussion = new Discussion('G1', false);
  await discussion.refresh();
  // Loads a second page, so that the posts changed below lie beyond what the first request
  // brought.
  await discussion.loadOlder();
  const { length } = discussion.posts;
  // The two oldest posts that are loaded: the second to last will be deleted, the last gets a
  // comment.
  const [gone, commented] = discussion.posts.slice(-2);
  addComment(suite.company, 'OMAR', commented!.postId, 'Late, but true');
  const company = social(suite.company);
  company.posts = company.posts.filter(({ postId }) => postId !== gone!.postId);
  await discussion.refreshAll();
  expect(discussion.posts.find(({ postId }) => postId === gone!.postId)).toBeUndefined();
  // One post is gone, so length - 1 is the least that must remain. More is allowed, as the refresh
  // may bring further posts.
  expect(discussion.posts.length).toBeGreaterThanOrEqual(length - 1);
  const { comments } = discussion.posts.find(({ postId }) => postId === commented!.postId)!;
  // The new comment is expected in the first place of the list.
  expect(comments!.CMTS[0]!.TX).toBe('Late, but true');
});

// The last column lists what must show once the answer is there. An empty third column means that
// nothing more is typed after the screen was opened again.
test.each([
  ['as it is', 'Seen', '', ['Seen']],
  ['changed since', 'Seen', 'Seen, and liked', ['Seen']],
])(
  'a comment whose answer comes after its screen was opened anew leaves its box: %s',
  async (_, sent, later, comments) => {
    await openGroup('G1');
    press('Comment', 'article:first-child');
    const box = () => find<HTMLTextAreaElement>('.comments-compose-box textarea');
    // Unlike write(), this sends an input event, so that the text is kept as a draft and can be
    // found by the next screen.
    const type = (text: string) => {
      box().value = text;
      box().dispatchEvent(new Event('input'));
    };
    type(sent);
    // Holds the comment's request back until letThrough() is called, which leaves time to close
    // the screen and open it again.
    const letThrough = holdRequests(suite, 'MAKE_COMMENT');
    box().form!.requestSubmit();
    (VeltoGlobal.getInstance().currentScreen as { close(): void }).close();
    await openGroup('G1');
    // The comment is still on its way, so the new screen must show its text and not an empty box.
    expect(box().value).toBe(sent);
    if (later) type(later);
    letThrough();
    await vi.waitFor(() =>
      expect(texts('article:first-child .comment-text')).toEqual(expect.arrayContaining(comments)),
    );
    // If the box still holds what was sent, it disappears with the answer. If the user has typed
    // on, it stays with the newer text.
    if (!later) return expect(shown('.comments-compose-box')).toEqual([]);
    expect(box().value).toBe(later);
    // The kept text can be sent as a comment of its own, and both are there in the end.
    box().form!.requestSubmit();
    await vi.waitFor(() =>
      expect(texts('article:first-child .comment-text')).toEqual(expect.arrayContaining([sent, later])),
    );
  },
);

test('replies that come in one list with comments stand under theirs', () => {
  const thread = new CommentsPlugin(ofPost('P1'));
  onTestFinished(() => thread.dispose());
  // Builds a comment from its id, the id of its parent and its count of replies. The id is also
  // the text, so the expectations below can name comments by id.
  const say = (CI: string, PI: string, RC = 0) => ({ CI, PI, RC, TX: CI, TS: 0, OI: 'OMAR', ON: 'Omar' });
  // R2 comes before its parent R1, so placing cannot rely on the order of the list. The parent of
  // X is neither the post nor in the list, and X must not show.
  thread.addComments({
    CMTS: [say('C2', 'P1'), say('C1', 'P1', 3), say('R2', 'R1'), say('R1', 'C1'), say('X', 'elsewhere')],
  });
  const textsIn = (selector: string) => [...thread.element.querySelectorAll(selector)].map((one) => one.textContent);
  expect(textsIn('.comment-text')).toEqual(['C2', 'C1', 'R2', 'R1']);
  expect(textsIn('.comment-data .comment-text')).toHaveLength(4);
  // A reply to a reply stands on the last level, too.
  expect(textsIn('.comment-data .comment-data .comment-text')).toEqual(['R2', 'R1']);
  // The label follows the count that C1 came with, 3, and not the two replies that are in the
  // list.
  expect(textsIn('.comments-show-all:not([hidden])')).toEqual(['3 Replies']);
});

test.each([
  ['a server that fails', () => suite.try('status500', { match: 'SAVE_POST' }), 'Good morning', 'has not answered'],
  ['a web page', () => suite.try('page', { match: 'SAVE_POST' }), 'Good morning', 'has not made this change'],
  ['no network', () => (suite.network = false), 'Good morning', 'may have arrived'],
  ['a text that is too long', () => {}, 'x'.repeat(501), 'Post size is above the limit 500 characters'],
  ['nothing written', () => {}, '  ', 'Post can not be blank'],
])('a post stays in its box: %s', async (_, prepare, text, words) => {
  await openGroup();
  const before = socialOf(suite.company).posts.length;
  // The failure is arranged only now, after the group has loaded, so that it hits nothing but the
  // saving.
  prepare();
  post(text);
  await vi.waitFor(() => expect(find('.soc-discussion-panel .write-fault').textContent).toMatch(words));
  // The box must hold exactly what was typed. The two blanks of the last case show that it is not
  // replaced by a trimmed text.
  expect(find<HTMLTextAreaElement>('.post-descr-area').value).toBe(text);
  // No case may leave a post on the server, even where the message only says that it may have
  // arrived.
  expect(socialOf(suite.company).posts.length).toBe(before);
});

test.each([
  ['a post', 'SAVE_POST', '.soc-discussion-panel', '.post-message', /GET_POSTS_BETWEEN/],
  [
    'a comment',
    'MAKE_COMMENT',
    'article:first-child .comments-compose-box',
    'article:first-child .comment-text',
    /GET_COMMENTS/,
  ],
])('%s whose answer gets lost is there once', async (_, action, box, rows, look) => {
  await openGroup();
  // The box for posts is there from the start, while the one for comments must be opened and goes
  // away after each success.
  const open = () => action === 'MAKE_COMMENT' && press('Comment', 'article:first-child');
  const countSent = () => suite.requests.filter(({ body }) => body.includes(action)).length;
  // A box that has disappeared counts as empty, which is what happens to the one for comments.
  const isEmpty = () => expect(find<HTMLTextAreaElement>(`${box} textarea`)?.value ?? '').toBe('');
  open();
  // The server keeps the text but its answer does not arrive. Here the app can look for the text
  // and find it, so the user sees no failure.
  suite.try('lost', { match: action });
  write(`${box} textarea`, 'Once');
  await vi.waitFor(isEmpty);
  await vi.waitFor(() => expect(texts(rows)[0]).toBe('Once'));

  // The network is gone when the app looks for it, and is there again when the user tries again.
  open();
  suite.try('lost', { match: action });
  // The real fetch is kept before the spy replaces it, so that other requests still go through.
  const fetchNow = globalThis.fetch;
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) => {
    // Address and body are joined, because the words that tell which request it is may stand in
    // either.
    const request = `${input instanceof Request ? input.url : String(input)} ${typeof init?.body === 'string' ? init.body : ''}`;
    return look.test(request) ? Promise.reject(new TypeError('No network')) : fetchNow(input, init);
  });
  write(`${box} textarea`, 'Twice');
  await vi.waitFor(() => expect(find(`${box} .write-fault`).textContent).toContain('may have arrived'));
  fetching.mockRestore();
  // With the network back, the same text is sent off again, and the app finds that the first
  // attempt had arrived.
  write(`${box} textarea`, 'Twice');
  await vi.waitFor(isEmpty);
  await vi.waitFor(() => expect(texts(rows)[0]).toBe('Twice'));
  // Two texts and two requests: neither the search after "Once" nor the retry of "Twice" has sent
  // anything a second time.
  expect(countSent()).toBe(2);
  await expectFreshStartToShowTheSame(suite, openGroup, () => texts(rows).slice(0, 2));
});

test('whoever leaves while a post is on its way finds an empty box later', async () => {
  await openGroup();
  find<HTMLTextAreaElement>('.post-descr-area').value = 'Slow';
  find('.post-descr-area').dispatchEvent(new Event('input'));
  // The real method is kept and later called with the instance that the mock received. That is why
  // the mock is a function and not an arrow function.
  const { save } = Discussion.prototype;
  let goOn = () => {};
  const isBack = new Promise<void>((done) => (goOn = done));
  vi.spyOn(Discussion.prototype, 'save').mockImplementation(async function (this: Discussion, ...post) {
    await isBack;
    await save.apply(this, post);
  });
  find<HTMLTextAreaElement>('.post-descr-area').form!.requestSubmit();
  press('Back');
  await openGroup();
  // While the post is on its way its text is still a draft, so that it would not be lost if the
  // saving failed.
  expect(find<HTMLTextAreaElement>('.post-descr-area').value).toBe('Slow');
  goOn();
  await vi.waitFor(() => expect(newest()).toBe('Slow'));
  // The answer belongs to the screen that was left, yet it must empty the box of the one that is
  // open now.
  await vi.waitFor(() => expect(find<HTMLTextAreaElement>('.post-descr-area').value).toBe(''));
});

test('drafts are there after the app was killed, for their writer only', async () => {
  const drafts = defineDrafts<string>('TRIAL');
  drafts().set('G1', 'Half');
  drafts().set('G2', 'Sent');
  // The second text for the same subject replaces the first, and the later steps expect only this
  // one.
  drafts().set('G1', 'Half a sentence');
  drafts().delete('G2');
  // Defining the drafts anew and loading them stands for a restart: the result comes from what is
  // stored, not from the object above. Storing takes time, so the callers repeat this until it
  // fits.
  const afterRestart = async () => {
    const trialDrafts = defineDrafts<string>('TRIAL');
    await loadDrafts();
    return [trialDrafts().get('G1'), trialDrafts().get('G2')];
  };
  await vi.waitFor(async () => expect(await afterRestart()).toEqual(['Half a sentence', undefined]));
  // A second tab has read the drafts before the first one sends them.
  const inOtherTab = defineDrafts<string>('TRIAL');
  await loadDrafts();
  // The deletion must reach both the storage and the copy that the other reader has already
  // loaded.
  drafts().delete('G1');
  await vi.waitFor(async () => expect(await afterRestart()).toEqual([undefined, undefined]));
  expect(inOtherTab().subjects).toEqual([]);
  // A subject whose draft was deleted can be used again.
  drafts().set('G1', 'Mine');
  await vi.waitFor(async () => expect(await afterRestart()).toEqual(['Mine', undefined]));
  // The device is full at the moment at which the draft is sent.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('No room', 'QuotaExceededError');
  });
  // The first write of this deletion fails, and the draft must be gone after a restart all the
  // same. Otherwise a text that was already sent would come back.
  drafts().delete('G1');
  await vi.waitFor(() => expect(put).toHaveBeenCalled());
  await vi.waitFor(async () => expect(await afterRestart()).toEqual([undefined, undefined]));
  drafts().set('G1', 'Mine');
  await vi.waitFor(async () => expect(await afterRestart()).toEqual(['Mine', undefined]));
  signIn(suite, 'OMAR');
  // MAYA's last draft is still stored at this point, so nothing but the change of user can hide
  // it.
  expect(await afterRestart()).toEqual([undefined, undefined]);
});

test('documents that were added without a network go out with their post', async () => {
  const names = ['prices.pdf', 'terms.pdf', 'all-shelves.pdf'];
  await openGroup();
  await vi.waitFor(() => press('Add new attachment.'));
  // From here on the app takes itself to be offline, so the three files wait on the device and get
  // their marks.
  VeltoGlobal.getInstance().offline = true;
  const dataTransfer = new DataTransfer();
  for (const name of names) dataTransfer.items.add(new File(['1'], name));
  // Until the page for adding files is visible, find() gives undefined and the call throws, so
  // waitFor tries again.
  await vi.waitFor(() => find('.addPage').dispatchEvent(new DragEvent('drop', { dataTransfer })));
  await vi.waitFor(() => expect(find('.addPage').textContent).toContain('prices.pdf'));
  press('Done');
  await vi.waitFor(() => expect(shown('.waitingMark').length).toBe(3));
  const { scrollWidth, clientWidth } = document.getElementById('MobileContents')!;
  // Equal widths mean that the row of three files does not make the page scroll sideways.
  expect(scrollWidth).toBe(clientWidth);
  VeltoGlobal.getInstance().offline = false;
  post('The new prices');
  // The order in which the files were added must survive the sending.
  await vi.waitFor(() => expect(texts('article:first-child .attachedFile')).toEqual(names));
  expect(newest()).toBe('The new prices');
  // The post has taken the files with it, so none may be left at the box for the next one.
  expect(shown('.soc-discussion-panel .attachedFile')).toEqual([]);
});

test('older posts follow without gaps or doubles, also when new ones have come meanwhile', async () => {
  const discussion = new Discussion('G1', false);
  await discussion.refresh();
  const { addPost: keepPost } = await import('../../server/company/social.ts');
  const addNews = (count: number) => {
    for (let number = 1; number <= count; number++)
      keepPost(suite.company, { groupId: 'G1', owner: 'OMAR', message: `News ${number}`, date: Date.now() });
  };
  // More have come than the user's Refresh asks for.
  addNews(12);
  await discussion.refreshAll();
  // One more post arrives between the refresh and the older pages. Pages counted from the newest
  // post would now shift by one and repeat a row.
  addNews(1);
  while (discussion.hasMore) await discussion.loadOlder();
  await discussion.refresh();
  const all = socialOf(suite.company).posts.filter(({ groupId }) => groupId === 'G1');
  // The server keeps the oldest post first, the discussion the newest. Comparing the full lists
  // finds gaps, doubles and wrong order at once.
  expect(discussion.posts.map(({ postId }) => postId)).toEqual(all.map(({ postId }) => postId).reverse());
});

test('whoever has reached the end while news were on their way gets the next posts all the same', async () => {
  await openGroup();
  // Keeps the refresh busy for 300 milliseconds, so that the scrolling below happens while it is
  // still running.
  suite.try('delay', { match: 'GET_NEW_POSTS', milliseconds: 300 });
  press('Refresh');
  // The browser limits the value to the real end of the page.
  document.getElementById('MobileContents')!.scrollTop = 100_000;
  // More than the ten posts of the first load shows that reaching the end was not forgotten when
  // the refresh was done.
  await vi.waitFor(() => expect(shown('article').length).toBeGreaterThan(10));
});

test('without a network the posts are as they were last seen', async () => {
  // This first discussion leaves its posts on the device; the second one below starts empty and
  // can only get them from there.
  await new Discussion('G1', false).refresh();
  suite.network = false;
  const discussion = new Discussion('G1', false);
  await discussion.refresh();
  // The old posts must be marked as such, so that the reader can be told that they may be out of
  // date.
  expect(discussion.answer.isOffline).toBe(true);
  expect(discussion.posts.length).toBe(10);
});

test("a colleague's space is read and answered; one's own stays one's own", async () => {
  await openScreen('social', 'Social');
  press('My Circle');
  await vi.waitFor(() => expect(shown('.people-rows button').length).toBe(3));
  find('.people-rows li:first-child button').click();
  await vi.waitFor(() => press('View'));
  await vi.waitFor(() => expect(newest()).toContain('north region'));
  // A colleague's space has no box for posts, while the user's own space further down has one.
  expect(find('.post-descr-area')).toBeUndefined();
  await openScreen('social', 'Social', { group: 'MySpace', documentIds: [], fileNames: [] });
  await vi.waitFor(() => expect(newest()).toContain('spring fair'));
  expect(find('.post-descr-area')).toBeDefined();
});

test('whoever comes back from a group finds the keys on its row', async () => {
  await openScreen('social', 'Social');
  press('My Groups');
  await vi.waitFor(() => expect(shown('.people-rows button').length).toBe(3));
  // The second row is used, since a screen that simply focused the first one would pass otherwise.
  const row = shown('.people-rows button')[1]!;
  row.focus();
  row.click();
  press('Back');
  // The groups are loaded again.
  expect(find('.titleLabel').classList).toContain('busy');
  await vi.waitFor(() => expect(find('.titleLabel').classList).not.toContain('busy'));
  // It must be the very same element: the reload may not replace the row, or the focus would be
  // lost with it.
  expect(document.activeElement).toBe(row);
});

test("an answer in a colleague's space leads its reader there", async () => {
  const { addPost: keepPost } = await import('../../server/company/social.ts');
  // A space is addressed by the code of its owner, so this post stands in OMAR's space.
  keepPost(suite.company, { groupId: 'OMAR', owner: 'MAYA', message: 'The leaflet', date: Date.now() });
  signIn(suite, 'OMAR');
  await openScreen('social', 'Social', { group: 'MySpace', documentIds: [], fileNames: [] });
  await vi.waitFor(() => expect(newest()).toBe('The leaflet'));
  press('Comment', 'article:first-child');
  write('.comments-compose-box textarea', 'Thanks');
  await vi.waitFor(() => expect(texts('.comment-text')).toContain('Thanks'));
  signIn(suite, 'MAYA');
  const notification = socialOf(suite.company).notifications.findLast(({ to }) => to === 'MAYA')!;
  // The first four characters of the redirect are a prefix, as in "SOC.MySpace"; what follows
  // names the space to open.
  await openScreen('social', 'Social', { group: notification.redirect.slice(4), documentIds: [], fileNames: [] });
  await vi.waitFor(() => expect(texts('.discussion-title')).toEqual(['Omar Haddad']));
  await vi.waitFor(() => expect(texts('.comment-text')).toContain('Thanks'));
});

test('a group is made with its members, changed and left', async () => {
  await openScreen('social', 'Social');
  press('My Groups');
  press('New group');
  await vi.waitFor(() => expect(find('.people-editor')).toBeDefined());
  press('Done');
  await vi.waitFor(() => expect(find('.people-editor > .write-fault').textContent).toContain('should not be empty'));
  // Contains characters that are special in markup, and the sequence that ends a CDATA section.
  // The name must come back unchanged.
  const name = 'A & B <c>, "d" ]]>';
  find<HTMLInputElement>('.people-field input').value = name;
  suite.try('errors', { match: 'CREATE_GROUP' });
  press('Done');
  await vi.waitFor(() => expect(find('.people-editor > .write-fault').textContent).not.toContain('empty'));
  // After a refusal by the server the entries are still there for another attempt.
  expect(find<HTMLInputElement>('.people-field input').value).toBe(name);
  // Cancel asks before it drops the entries.
  find('.people-field input').dispatchEvent(new Event('input', { bubbles: true }));
  press('Cancel');
  // The button of the question has the same name as the one in the editor, so the press is limited
  // to the question's box.
  await vi.waitFor(() => press('Cancel', '#customAlertBox'));
  await vi.waitFor(() => expect(find('#customAlertBox')).toBeUndefined());
  press('Done');
  await vi.waitFor(() => expect(texts('.people-rows b')).toContain(name));
  // The attempt that failed before must not have left a second group of this name.
  expect(texts('.people-rows b').filter((text) => text === name)).toHaveLength(1);
  const group = socialOf(suite.company).groups.at(-1)!;
  expect(group).toMatchObject({ groupName: name, groupOwner: 'MAYA', postAllowTo: 'A', isAttachMandatory: 'N' });

  shown('.people-rows button')[0]!.click();
  const confirm = refuseOnce();
  // The user has left, although the answer gets lost.
  suite.try('lost', { match: 'UPDATE_GROUP' });
  await vi.waitFor(() => press('Leave group'));
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  // Long enough for a request.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The user has refused, so the button must still be there after the pause.
  expect(find('[aria-label="Leave group"], [title="Leave group"]')).toBeDefined();
  press('Leave group');
  await vi.waitFor(() => expect(texts('.people-rows b')).not.toContain('Field Sales North'));
  const openGroups = async () => {
    await openScreen('social', 'Social');
    press('My Groups');
  };
  // The group must also be missing when the app starts anew, so its removal is not just a change
  // on the page.
  await expectFreshStartToShowTheSame(suite, openGroups, () => texts('.people-rows b'));
  // G1 is the group that was left, and a link to it now ends in a message.
  await openScreen('social', 'Social', { group: 'G1', documentIds: [], fileNames: [] });
  expect(window.alert).toHaveBeenCalledWith('You do not belong to the group that this led to.');
});

test('a new group whose answer gets lost is there, with its members', async () => {
  await openScreen('social', 'Social');
  press('My Groups');
  press('New group');
  await vi.waitFor(() => expect(find('.people-editor')).toBeDefined());
  find<HTMLInputElement>('.people-field input').value = 'Harbour';
  press('Members', '.people-editor-tabs');
  const search = find<HTMLInputElement>('.people-editor .people-search input');
  search.focus();
  // Typing the start of a name brings suggestions; the member is added only by clicking one of
  // them.
  search.value = 'Tes';
  search.dispatchEvent(new Event('input'));
  await vi.waitFor(() => find('.people-editor [role=option]').click());
  suite.try('half', { match: 'CREATE_GROUP' });
  press('Done');
  await vi.waitFor(() => expect(find('.people-editor')).toBeUndefined());
  const groups = socialOf(suite.company).groups.filter(({ groupName }) => groupName === 'Harbour');
  // The nested list checks two things at once: there is exactly one such group, and it has its
  // maker and the chosen member.
  expect(groups.map(({ members }) => members.map(({ id }) => id))).toEqual([['MAYA', 'TESS']]);
});

test('an older group of the same name does not count as the new one that has not arrived', async () => {
  // This is the server's own list, so its length at the end shows whether anything was added.
  const { groups } = socialOf(suite.company);
  const before = groups.length;
  await openScreen('social', 'Social');
  press('My Groups');
  // Waits until the page has the existing groups, for the app can tell an old group from a new one
  // only if it knows those from before.
  await vi.waitFor(() => expect(texts('.people-rows b')).toContain(groups[0]!.groupName));
  press('New group');
  await vi.waitFor(() => expect(find('.people-editor')).toBeDefined());
  find<HTMLInputElement>('.people-field input').value = groups[0]!.groupName;
  // The answer is a web page, so it does not say whether the group was made. A search by name
  // alone would find the older group and report success.
  suite.try('page', { match: 'CREATE_GROUP' });
  press('Done');
  await vi.waitFor(() => expect(find('.people-editor').textContent).toContain('has not made this change'));
  expect(groups.length).toBe(before);
});

test('a new group that is not saved is there again after another sign-in, until the user drops it', async () => {
  // Opens the editor for a new group and returns its two fields, name and description, in this
  // order.
  const begin = async () => {
    await openScreen('social', 'Social');
    press('My Groups');
    press('New group');
    await vi.waitFor(() => expect(find('.people-editor')).toBeDefined());
    return ['.people-field input', '.people-field textarea'].map((field) => find<HTMLInputElement>(field));
  };
  // Hides the helper of the same name within this test.
  const texts = ['Harbour', 'Who meets at the harbour'];
  for (const [index, field] of (await begin()).entries()) {
    field.value = texts[index]!;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
  // Taking the element away without Cancel or Done stands for an app that was killed: no code for
  // closing runs, and the draft stays.
  find('.people-editor').remove();
  signIn(suite, 'MAYA');
  expect((await begin()).map(({ value }) => value)).toEqual(texts);
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  press('Cancel');
  await vi.waitFor(() => expect(find('.people-editor')).toBeUndefined());
  // Cancel with a confirmed question drops the draft, so the next new group starts empty.
  expect((await begin()).map(({ value }) => value)).toEqual(['', '']);
  press('Cancel');
});

test('unsaved changes to a group are there again after a kill, beside what has changed on the server since', async () => {
  // The server's own object, so the changes further down act like those of another user.
  const group = socialOf(suite.company).groups.find(({ groupId }) => groupId === 'G3')!;
  const edit = async () => {
    await openScreen('social', 'Social', { group: 'G3', documentIds: [], fileNames: [] });
    await vi.waitFor(() => press('Edit group'));
    await vi.waitFor(() => expect(find('.people-editor')).toBeDefined());
  };
  await edit();
  const description = find<HTMLTextAreaElement>('.people-field textarea');
  description.value = 'Ask Omar first';
  description.dispatchEvent(new Event('input', { bubbles: true }));
  press('Members');
  press('Remove Leon Brandt');
  find('.people-editor').remove();

  // Name and members change on the server while the draft, which knows the old ones, waits on the
  // device.
  group.groupName = 'Questions';
  group.members.push({ id: 'TESS', name: 'Tess', kind: 'U', accepted: true });
  await edit();
  // The user had not touched the name, so the editor must show the server's new one and not the
  // one from the time of the draft.
  expect(find<HTMLInputElement>('.people-field input').value).toBe('Questions');
  press('Done');
  await vi.waitFor(() => expect(group.description).toBe('Ask Omar first'));
  // Both sides are kept: the new name and Tess from the server, the description and the removal of
  // Leon from the draft.
  expect([group.groupName, group.members.map(({ id }) => id)]).toEqual(['Questions', ['MAYA', 'OMAR', 'TESS']]);
  await vi.waitFor(() => expect(find('.people-editor')).toBeUndefined());
});

test('a record is shared to a user and a group, once, and the user is told', async () => {
  const { shareRecord } = await import('./share/index.ts');
  await shareRecord({ objName: 'sales_order', key: 'SO-1140' });
  await vi.waitFor(() => expect(shown('.share-files .attachedFile').length).toBeGreaterThan(3));
  // No recipient is chosen yet, so the popup must refuse and stay open.
  press('Share');
  await vi.waitFor(() => expect(find('.share-fault').textContent).toContain('Please choose'));
  for (const [typed, suggestion] of [
    ['om', 'Omar Haddad'],
    ['product', 'Product Questions'],
  ] as const) {
    const search = find<HTMLInputElement>('.sharePopupPnl input');
    search.focus();
    search.value = typed;
    search.dispatchEvent(new Event('input'));
    await vi.waitFor(() =>
      shown('.sharePopupPnl [role=option]')
        .find((one) => one.textContent.includes(suggestion))!
        .click(),
    );
  }
  // The input events of the search have cleared the earlier message.
  expect(texts('.share-fault').join('')).toBe('');
  const search = find<HTMLInputElement>('.sharePopupPnl input');
  // The name is typed but not picked. Sharing must stop and name it, instead of leaving that
  // person out.
  search.value = 'tess';
  press('Share');
  await vi.waitFor(() => expect(find('.share-fault').textContent).toContain('"tess"'));
  search.value = '';
  // The session ends here. What was entered is there when the user shares the record again.
  const text = find<HTMLTextAreaElement>('.sharePopupPnl textarea');
  text.value = 'Look at this';
  text.dispatchEvent(new Event('input', { bubbles: true }));
  // Closes the popup without Cancel, so the draft stays. Text, recipients and reference are all
  // found again below.
  DialogPopup.hideAll();
  expect(find('.sharePopupPnl')).toBeUndefined();
  // The record still has the same documents, so the content is the same and leads to the same
  // draft.
  await shareRecord({ objName: 'sales_order', key: 'SO-1140' });
  suite.try('half', { match: 'action=Share' });
  press('Share');
  await vi.waitFor(() => expect(find('.share-fault').textContent).toContain('only a part'));
  // The second attempt goes out with the reference of the first, by which the server can tell what
  // it has already done.
  press('Share');
  await vi.waitFor(() => expect(find('.sharePopupPnl')).toBeUndefined());
  const { posts, notifications } = socialOf(suite.company);
  expect(posts.slice(-2)).toMatchObject([
    { groupId: 'G3', message: 'Look at this' },
    { groupId: 'OMAR', message: 'Look at this' },
  ]);
  // The redirect names the space as its reader sees it: to OMAR his own space is MySpace, not
  // OMAR.
  expect(notifications.at(-1)).toMatchObject({ to: 'OMAR', redirect: 'SOC.MySpace' });
});

test("people leave the user's circle when he confirms it", async () => {
  await openScreen('social', 'Social');
  press('My Circle');
  const names = () => texts('.people-rows b');
  await vi.waitFor(() => expect(names().length).toBeGreaterThan(1));
  // The first person is the one to be removed; the others must stay in the same order.
  const [first, ...others] = names();
  const confirm = refuseOnce();
  find('.people-rows li:first-child button').click();
  press('Delete');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  // After the refusal the full list is still there.
  expect(names()).toEqual([first, ...others]);
  press('Delete');
  await vi.waitFor(() => expect(names()).toEqual(others));
});

test('notifications stay until the server knows that they are cleared', async () => {
  await openScreen('notificationLog', MenuEntry.of({ title: 'Notifications', objName: 'log', objType: 'N' }));
  await vi.waitFor(() => expect(shown('.notifications li').length).toBe(3));
  suite.try('status500', { match: 'UPDATE_NOTIFICATION' });
  find('.clearImg').click();
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalled());
  // The change has failed on the server, so the message may not vanish from the list.
  expect(shown('.notifications li').length).toBe(3);
  // If the server sends the same messages again, the list does not change.
  const loads = () => suite.requests.filter(({ url }) => url.includes('GET_NOTIFICATION_LOG')).length;
  // Entering the screen again loads the list a second time, hence the two loads that are awaited
  // next.
  VeltoGlobal.getInstance().currentScreen!.enter();
  await vi.waitFor(() => expect(loads()).toBe(2));
  find('.clearImg').click();
  await vi.waitFor(() => expect(shown('.notifications li').length).toBe(2));
  // The focus moves to the next message.
  await vi.waitFor(() => expect(document.activeElement).toBe(find('.clearImg')));
  const confirm = refuseOnce();
  press('Clear All');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  // The refused question leaves both messages in place; only the second press clears them.
  expect(shown('.notifications li').length).toBe(2);
  press('Clear All');
  await vi.waitFor(() => expect(shown('.notifications li').length).toBe(0));
  // Another user of the device sees only his own messages.
  signIn(suite, 'TESS', 'ESS');
  await openScreen('notificationLog', MenuEntry.of({ title: 'Notifications', objName: 'log', objType: 'N' }));
  await vi.waitFor(() => expect(texts('.answer-note')).toContain('No notification'));
});

// The user is MAYA. A admits her though she is neither owner nor moderator, O asks for the owner
// and M for the moderator. Blanks around a code do not matter, and an unknown letter admits
// nobody, not even the owner.
test.each([
  ['A', 'OMAR', 'OMAR', true],
  ['O', 'MAYA', 'OMAR', true],
  ['O', 'OMAR', 'MAYA', false],
  ['M', 'MAYA', 'OMAR', false],
  ['M', 'OMAR', ' MAYA ', true],
  ['X', 'MAYA', 'MAYA', false],
])('who may post: %s, owner %s, moderator %s', (postAllowTo, groupOwner, groupModerator, expected) => {
  // A copy, so that the server's group keeps its own values.
  const group = { ...socialOf(suite.company).groups[0]!, postAllowTo, groupOwner, groupModerator };
  expect(mayPost(group)).toBe(expected);
  // An inactive group takes no posts, whatever the other fields say.
  expect(mayPost({ ...group, groupStatus: 'Inactive' })).toBe(false);
});

test('a transaction is named as the pages of the suite know it', () => {
  // A single part loses its trailing colon. With several parts the blanks go, the date turns into
  // year, month and day, and "~" joins them, while the hyphens in the last part stay.
  expect(transactionId('SO-1140:')).toBe('SO-1140');
  expect(transactionId('V1: 01-Jan-2027 :a-b-c')).toBe('V1~2027-01-01~a-b-c');
});

test('texts survive their way', () => {
  // Includes text that already looks escaped: "&amp;" must come back as it is and not as a bare
  // ampersand.
  const text = `5 < 6 && "7" > '8' &amp; &#39;`;
  expect(readCommentText(writeCommentText(text))).toBe(text);
  // The names contain commas, a tilde, quotes and an underscore, which could be taken for
  // separators.
  const people = [
    { name: 'Berg, Nils ~ "N"', id: 'NILS', kind: 'U' as const },
    { name: 'A_B, C', id: 'G_1', kind: 'G' as const },
  ];
  // Only id and kind are read back from the recipients; the names are not part of the result.
  expect(readRecipients(writeRecipients(people))).toEqual(['NILS~U', 'G_1~G']);
  const renamed = { ...people[0]!, name: 'Nils <Berg>' };
  // Where an id occurs twice, the later entry wins but stands in the place of the first.
  expect(readEntities(writeEntities([...people, renamed]))).toEqual([renamed, people[1]]);
  // An answer that is no news must fail loudly, or a web page would pass for a group without news.
  expect(() => readNewsGroup('<html>')).toThrow();
});

// A mark keeps its words and where they began. In the third case "one" stands at 0 and at 6; from
// 7 the second is nearer, so the result is 6. Words that are gone give null, because 0 is a valid
// place.
test.each([
  ['in its old place', 'one two one', { quote: 'one', start: 8 }, 8],
  ['moved', 'zero one two', { quote: 'two', start: 4 }, 9],
  ['the nearest of several', 'one x one', { quote: 'one', start: 7 }, 6],
  ['gone', 'nothing', { quote: 'one', start: 0 }, null],
])('a mark finds its words: %s', (_, text, mark, expected) => expect(findWords(text, mark)).toBe(expected));

test('presentations come to the device one after the other; after a failure the rest is offered again', async () => {
  // Stands for the storage of the device, with full paths as keys.
  const files = new Map<string, unknown>();
  // The replies of the device by the name of the action. An action that is not listed is answered
  // with null.
  const answers: Record<string, (args: unknown[]) => unknown> = {
    folder: () => 'file:///data/app/',
    write: ([path, content]) => void files.set(`file:///data/app/${String(path)}`, content),
    info: ([path]) => (files.has(String(path)) ? {} : null),
  };
  const exec = (done: (value: unknown) => void, _: unknown, __: string, action: string, args: unknown[]) =>
    done(answers[action]?.(args) ?? null);
  const page = window as { cordova?: object };
  page.cordova = { exec };
  // A real shell also sends this event to late listeners.
  const ready = setInterval(() => document.dispatchEvent(new Event('deviceready')), 50);
  // The bridge hangs on the window, which the tests share, so it has to go even if this test
  // fails.
  onTestFinished(() => {
    clearInterval(ready);
    delete page.cordova;
  });

  await openScreen('social', 'Social');
  await vi.waitFor(() => expect(texts('.downloadInfoLabel')).toEqual(['New contents available']));
  // The request for the PDF fails, so one presentation is missing after the first round.
  suite.try('status500', { match: 'DOC_TYPE=pdf' });
  find('.downloadImg').click();
  await vi.waitFor(() => expect(find('.downloadImg')).toBeDefined());
  expect(find('.downloadInfoLabel').textContent).toContain('not answered');
  const { documentsOf } = await import('../../server/company/documents.ts');
  const shared = documentsOf(suite.company).documents.filter(({ entry }) => entry.docType === 'Presentation');
  // Pictures of posts are kept as well.
  const isShared = (path: string) => shared.some(({ entry }) => path.includes(`/_${entry.id}`));
  // Counts only files whose path contains the id of a presentation, so that other stored files do
  // not disturb the numbers.
  const sharedFiles = () => [...files.keys()].filter(isShared).length;
  // All but one are stored: what had arrived is kept in spite of the failure.
  expect(sharedFiles()).toBe(shared.length - 1);
  find('.downloadImg').click();
  await vi.waitFor(() => expect(texts('.downloadInfoLabel')).toEqual(['Contents download completed.']));
  // The second round brings the missing one, and each presentation is there exactly once.
  expect(sharedFiles()).toBe(shared.length);
});
