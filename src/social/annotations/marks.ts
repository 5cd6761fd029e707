import { taggingServlet, type TextMark } from '../../contract/index.ts';
import { askForChange, askSuite } from '../../net/index.ts';
import type { ReviewedPart } from '../../objects/index.ts';
import { listOf, parseJson } from '../data/ask.ts';

/** The name under which all marks of a record's own text are filed. */
const elementId = 'TransInfoDiv';

/** The marks in a page about one record. */
export class MarkStore {
  marks: readonly TextMark[] = [];

  constructor(private readonly part: Omit<ReviewedPart, 'element'>) {}

  /** Names the marked text in requests: the record's series and id, and the element. */
  private get recordParameters() {
    return { rs: this.part.refSeries, ri: this.part.refId, ei: elementId };
  }

  async load(): Promise<void> {
    const answer = await askSuite({ servlet: taggingServlet, parameters: this.recordParameters, quiet: true });
    this.marks = listOf(parseJson<{ rows?: TextMark[] }>(answer).rows);
  }

  private async loadAndFind(isWanted: (mark: TextMark) => boolean): Promise<boolean> {
    await this.load();
    return this.marks.some(isWanted);
  }

  async save(mark: Omit<TextMark, 'OBJ_NAME' | 'REF_SER' | 'REF_ID' | 'ELEMENT_ID'>): Promise<void> {
    const { objName, refSeries, refId } = this.part;
    const record = { OBJ_NAME: objName, REF_SER: refSeries, REF_ID: refId, ELEMENT_ID: elementId };
    const json = { ...mark, ...record };
    const question = { servlet: taggingServlet, parameters: this.recordParameters, json, quiet: true };
    const answer = await askForChange(question, () =>
      this.loadAndFind(({ quote, note }) => quote === mark.quote && note === mark.note),
    );
    if (!answer) return;
    // The suite may confirm the mark in a word.
    const saved = answer.trim().startsWith('{') ? { ...json, ...parseJson<Partial<TextMark>>(answer) } : json;
    this.marks = [...this.marks.filter(({ id }) => id !== saved.id), saved];
  }

  async remove(id: string): Promise<void> {
    const parameters = { ...this.recordParameters, id };
    await askForChange(
      { servlet: taggingServlet, method: 'DELETE', parameters, quiet: true },
      async () => !(await this.loadAndFind((mark) => mark.id === id)),
    );
    this.marks = this.marks.filter((mark) => mark.id !== id);
  }
}

/** Characters of the text that are stored on each side of a mark. */
const contextLength = 32;

export const contextOf = (text: string, { start, end }: Pick<TextMark, 'start' | 'end'>) => ({
  before: text.slice(Math.max(0, start - contextLength), start),
  after: text.slice(end, end + contextLength),
});

/** Counts the characters that two texts share, from their first one on. */
function sharedLength(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one[length] === other[length]) length++;
  return length;
}
const reversed = (text: string) => [...text].reverse().join('');

/** Pairs of neighbouring letters or digits in a text. By them, a few changed characters leave two texts alike. */
function pairsOf(text: string): string[] {
  const letters = text
    .toLowerCase()
    .replace(/[^\p{L}\d]+/gu, ' ')
    .trim();
  return Array.from({ length: Math.max(0, letters.length - 1) }, (_, index) => letters.slice(index, index + 2));
}

/** Returns which part of these pairs a text has, from 0 to 1. */
function likenessOf(pairs: readonly string[], text: string): number {
  const others = pairsOf(text);
  const shared = pairs.filter((pair) => {
    const at = others.indexOf(pair);
    if (at >= 0) others.splice(at, 1);
    return at >= 0;
  });
  return pairs.length ? shared.length / pairs.length : 1;
}

/** Likeness of the texts around the words, from which on these are the marked ones. */
const leastLikeness = 0.4;

/**
 * Finds the place of the marked words in a text that may have changed: of equal words those in the same context, then
 * the nearest to the old place. Null when the words are gone, or when other text stands around them:
 * then they are not the words that the note is about.
 */
export function findWords(text: string, mark: Pick<TextMark, 'quote' | 'start' | 'before' | 'after'>): number | null {
  const { quote, start, before = '', after = '' } = mark;
  const pairs = [...pairsOf(before), ...pairsOf(after)];
  let best: { index: number; likeness: number; distance: number } | null = null;
  for (let index = text.indexOf(quote); index >= 0; index = text.indexOf(quote, index + 1)) {
    const context = contextOf(text, { start: index, end: index + quote.length });
    if (likenessOf(pairs, `${context.before}|${context.after}`) < leastLikeness) continue;
    const likeness = sharedLength(reversed(before), reversed(context.before)) + sharedLength(after, context.after);
    const distance = Math.abs(index - start);
    if (!best || likeness > best.likeness || (likeness === best.likeness && distance < best.distance))
      best = { index, likeness, distance };
  }
  return best && best.index;
}
