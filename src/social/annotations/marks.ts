import { taggingServlet, type TextMark } from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import type { ReviewedPart } from '../../objects/index.ts';
import { parseJson } from '../data/ask.ts';

/** The name under which all marks of a record's own text are filed. */
const elementId = 'TransInfoDiv';

/** The marks in what a page shows of one record. */
export class MarkStore {
  marks: readonly TextMark[] = [];

  constructor(private readonly part: Omit<ReviewedPart, 'element'>) {}

  private get address() {
    return { rs: this.part.refSeries, ri: this.part.refId, ei: elementId };
  }

  async load(): Promise<void> {
    const answer = await askSuite({ servlet: taggingServlet, parameters: this.address, quiet: true });
    this.marks = parseJson<{ rows: TextMark[] }>(answer).rows;
  }

  async save(mark: Omit<TextMark, 'OBJ_NAME' | 'REF_SER' | 'REF_ID' | 'ELEMENT_ID'>): Promise<void> {
    const { objName, refSeries, refId } = this.part;
    const record = { OBJ_NAME: objName, REF_SER: refSeries, REF_ID: refId, ELEMENT_ID: elementId };
    const json = { ...mark, ...record };
    const answer = await askSuite({ servlet: taggingServlet, parameters: this.address, json, quiet: true });
    const saved = parseJson<TextMark>(answer);
    this.marks = [...this.marks.filter(({ id }) => id !== saved.id), saved];
  }

  async remove(id: string): Promise<void> {
    await askSuite({ servlet: taggingServlet, method: 'DELETE', parameters: { ...this.address, id }, quiet: true });
    this.marks = this.marks.filter((mark) => mark.id !== id);
  }
}

/** Where the marked words stand in a text by now: the place nearest to the old one. Null when they are gone. */
export function findWords(text: string, { quote, start }: Pick<TextMark, 'quote' | 'start'>): number | null {
  if (text.startsWith(quote, start)) return start;
  const [before, after] = [text.lastIndexOf(quote, start), text.indexOf(quote, start)];
  if (before < 0 && after < 0) return null;
  return before < 0 || (after >= 0 && after - start < start - before) ? after : before;
}
