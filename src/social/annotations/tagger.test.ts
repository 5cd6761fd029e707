/*
 * Drives an `HTMLTagger` as a reader would, by clicks, selections and submitted forms, and checks
 * what the page shows and what the suite has stored. `showText` puts a new tagger on the page;
 * `review`, `mark` and `write` then lead to an open note. Loading, selecting and saving end some
 * time after the event that starts them, so the tests wait for a visible result before they go on.
 * The last test needs no page: it gives `findWords` a table of changed texts.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { socialOf } from '../../../server/company/social.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { signIn, startSession } from '../../../test/session.ts';
import type { TextMark } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { contextOf, findWords, MarkStore } from './marks.ts';
import { HTMLTagger } from './tagger.ts';

const part = { objName: 'sales_order', refSeries: 'SO', refId: 'SO-1140' };
/**
 * The `!` only quiets the type checker: a missing element still comes back as null, which some
 * waits below rely on.
 */
const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;

/**
 * Returns the text node, in whose characters the tests count: 4 to 9 is "gates", 17 to 22 is
 * "depot". A second call in a test acts as leaving the page and coming back. The first tagger is
 * then off the page, but is destroyed only when the test ends.
 */
function showText(): Node {
  const element = h('p', {}, 'The gates of the depot have changed.');
  document.body.replaceChildren(element);
  const tagger = new HTMLTagger({ element, ...part });
  onTestFinished(() => tagger.destroy());
  return element.firstChild!;
}

/** Selects words. Resolves after all listeners have run, also those that wait a moment. */
const select = (text: Node, from: number, to: number) =>
  new Promise<void>((done) => {
    // The 50 ms are far shorter than the tagger's own delay of 400 ms, so a note opened by that
    // delay needs a further wait.
    document.addEventListener('selectionchange', () => setTimeout(done, 50), { once: true });
    getSelection()!.setBaseAndExtent(text, from, text, to);
  });

test('words that a finger has selected get a note, which the next reader finds', async () => {
  const suite = startSession('MAYA');
  const text = showText();
  find('.roundControl').click();
  // The library sets this class, so from here on the annotator exists and can take a selection.
  await vi.waitFor(() => expect(find('.r6o-annotatable')).not.toBeNull());
  // Some phones send only this event, neither when the finger leaves nor when it moves an end of the selection.
  await select(text, 4, 9);
  await vi.waitFor(() => expect(find('.tagger-note').hidden).toBe(false));
  // Moves the end of the mark while its note is open. Saving asks the annotator for the words
  // first, so the longer quote is stored.
  await select(text, 4, 22);
  const box = find<HTMLTextAreaElement>('.tagger-note textarea');
  box.value = 'All <b>three</b>?';
  // A failed save throws before `finish` runs, so the box stays open with its text and can be sent
  // again.
  for (const failure of ['status500', 'no'] as const) {
    suite.try(failure, { match: 'HTMLTagging' });
    box.form!.requestSubmit();
    await vi.waitFor(() => expect(find('.write-fault').textContent).not.toBe(''));
    expect(box.value).toBe('All <b>three</b>?');
  }
  box.form!.requestSubmit();
  await vi.waitFor(() => expect(find('.tagger-note').hidden).toBe(true));
  const mark = { quote: 'gates of the depot', note: 'All <b>three</b>?', userId: 'MAYA' };
  // The outer list has one record and the inner one a single mark, so the two failed attempts have
  // left nothing behind.
  expect([...socialOf(suite.company).annotations.values()]).toMatchObject([[mark]]);

  signIn(suite, 'OMAR');
  showText();
  await vi.waitFor(() => expect(find('.roundControl').textContent).toBe('Review (1)'));
});

/**
 * A click empties the status at once, so an old message cannot end this wait too early. The new
 * one comes after the marks are drawn.
 */
const review = async () => {
  find('.roundControl').click();
  await vi.waitFor(() => expect(find('.tagger-news').textContent).not.toBe(''));
};
/** Marks words and returns the empty box for their note. */
const mark = async (text: Node, [from, to]: [number, number]) => {
  // Selecting by script sends no `selectstart`. Without it the annotator would move the ends of
  // the open mark, as in the first test, and not begin a new one.
  text.parentElement!.dispatchEvent(new Event('selectstart'));
  await select(text, from, to);
  await vi.waitFor(() => expect(find<HTMLTextAreaElement>('.tagger-note textarea')?.value).toBe(''));
  return find<HTMLTextAreaElement>('.tagger-note textarea');
};
/**
 * The `input` event makes the tagger keep the note as a draft. The form comes back unsent, so the
 * caller decides whether to submit it.
 */
const write = async (text: Node, words: [number, number], note: string) => {
  const box = await mark(text, words);
  box.value = note;
  box.dispatchEvent(new Event('input'));
  return box.form!;
};

const marksOf = (suite: TestSuite) => [...socialOf(suite.company).annotations.values()][0]!;

test('a note that is not saved is kept beside others, and when its page is left', async () => {
  const suite = startSession('MAYA');
  const text = showText();
  await review();
  await write(text, [4, 9], 'Which?');
  // Saving this note forgets only its own draft; the one to "gates" stays.
  (await write(text, [17, 22], 'Ours')).requestSubmit();
  await vi.waitFor(() => expect(find('.tagger-note').hidden).toBe(true));
  showText();
  await vi.waitFor(() => expect(find('.tagger-news').textContent).toContain('not saved'));
  await review();
  const box = () => find<HTMLTextAreaElement>('.tagger-note textarea');
  await vi.waitFor(() => expect(box().value).toBe('Which?'));
  box().form!.requestSubmit();
  await vi.waitFor(() => expect(find('.tagger-note').hidden).toBe(true));
  expect(marksOf(suite).map(({ quote, note }) => [quote, note])).toEqual([
    ['depot', 'Ours'],
    ['gates', 'Which?'],
  ]);
  // Deleting asks first.
  const confirm = vi
    .spyOn(VeltoAlertBox.getInstance(), 'showConfirm')
    .mockResolvedValue(true)
    .mockResolvedValueOnce(false);
  // The first row is "depot", because it was saved first. Its note can be deleted, as the review
  // is still on and MAYA wrote it.
  find('.tagger-all > button').click();
  find('.tagger-delete').click();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  const requests = suite.requests.length;
  find('.tagger-delete').click();
  await vi.waitFor(() => expect(find('.tagger-note').hidden).toBe(true));
  expect(suite.requests).toHaveLength(requests + 1);
  expect(marksOf(suite)).toHaveLength(1);
  find('.roundControl').click();
  await vi.waitFor(() => expect(find('.roundControl').textContent).toBe('Review (1)'));
});

test('the next note stays open when the one before is saved', async () => {
  startSession('MAYA');
  // Taken before the spy replaces it, so that the delayed call can still reach the real method.
  const { save } = MarkStore.prototype;
  let answer = () => {};
  const isAnswered = new Promise<void>((done) => (answer = done));
  vi.spyOn(MarkStore.prototype, 'save').mockImplementationOnce(async function (this: MarkStore, note) {
    await isAnswered;
    await save.call(this, note);
  });
  const text = showText();
  await review();
  (await write(text, [4, 9], 'Which?')).requestSubmit();
  const box = await mark(text, [17, 22]);
  // Lets the first save end while the second note is open. `finish` then gets an id that is no
  // longer among the opened ones and must not close the box.
  answer();
  await vi.waitFor(() => expect(find('.tagger-all').textContent).toContain('Which?'));
  expect(find('.tagger-note textarea')).toBe(box);
  box.value = 'Ours';
  box.form!.requestSubmit();
  await vi.waitFor(() => expect(find('.tagger-all').textContent).toContain('depot'));
});

test('notes to the same words show together, and one whose words are gone stands among all notes', async () => {
  const suite = startSession('OMAR');
  // The first two share their words; "cold store" is not in the text. No mark has a stored
  // context, so `likenessOf` gets no pairs and returns 1: the words alone decide.
  const marks = [
    { id: '1', quote: 'gates', start: 4, end: 9, note: 'Which?', userId: 'OMAR', userName: 'Omar' },
    { id: '2', quote: 'gates', start: 4, end: 9, note: 'Three of them', userId: 'TESS', userName: 'Tess' },
    { id: '3', quote: 'cold store', start: 4, end: 14, note: 'It is warm', userId: 'TESS', userName: 'Tess' },
  ].map((mark): TextMark => ({ OBJ_NAME: '', REF_SER: '', REF_ID: '', ELEMENT_ID: '', ...mark }));
  // The key joins the series, the id and the element name that `MarkStore` sends.
  socialOf(suite.company).annotations.set('SO\nSO-1140\nTransInfoDiv', marks);
  const text = showText();
  const note = () => find('.tagger-note').textContent;
  // The count appears only after the annotator has loaded, so the tap below finds the marks drawn.
  await vi.waitFor(() => expect(find('.roundControl').textContent).toBe('Review (3)'));
  const words = document.createRange();
  words.setStart(text, 4);
  words.setEnd(text, 9);
  const { left, top } = words.getBoundingClientRect();
  const touch = { bubbles: true, clientX: left + 5, clientY: top + 5 };
  for (const type of ['pointerdown', 'pointerup']) text.parentElement!.dispatchEvent(new PointerEvent(type, touch));
  await vi.waitFor(() => expect(note()).toBe('OmarWhich?TessThree of them'));
  // The last row is the mark without a place in the text, which only this list can open.
  find('.tagger-all > button:last-child').click();
  expect(note()).toBe('TessIt is warm');
});

// In the first case the place 24 shares all 24 characters before and 10 after, 34 in all. The
// place 4 shares only "The " and " are ", 9 in all, and loses.
test.each([
  ['nothing has changed', 'The gates are open. The gates are shut.', 24],
  ['words were put before it', 'Note: the inner door is new. The gates are open. The gates are shut.', 53],
  ['the first of the equal words has gone', 'All are open. The gates are shut.', 18],
  ['its sentence moved to the front', 'The gates are shut. The gates are open.', 4],
  ['the words have gone', 'The doors are shut.', null],
  ['some characters around it have changed', 'The gates were opened. The gates are closed.', 27],
  ['the same words stand in another text', 'Supplier: gates and more. Amount 1200', null],
])('of equal words the mark stays at its own: %s', (_, text, place) => {
  const marked = 'The gates are open. The gates are shut.';
  const words = { quote: 'gates', start: 24, end: 29 };
  // In the last case only 3 of the 28 pairs around the mark recur, about 0.11. That is below 0.4,
  // so the equal word does not count.
  expect(findWords(text, { ...words, ...contextOf(marked, words) })).toBe(place);
});
