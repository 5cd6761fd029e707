import type { TextAnnotation, TextAnnotator } from '@recogito/text-annotator';
import '@recogito/text-annotator/text-annotator.css';
import { mdiCommentEditOutline, mdiDelete } from '@mdi/js';
import { VeltoConstants } from '../../base/index.ts';
import type { TextMark } from '../../contract/index.ts';
import { h, icon, Panel, Slot, Widget } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { ReviewedPart } from '../../objects/index.ts';
import { WriteBox } from '../discussion/write-box.ts';
import { findWords, MarkStore } from './marks.ts';
import './tagger.css';

type Annotator = TextAnnotator<TextAnnotation, TextAnnotation>;

const annotationOf = ({ id, quote, start, end }: TextMark): TextAnnotation => ({
  id,
  bodies: [],
  target: { annotation: id, selector: [{ quote, start, end }] },
});

/**
 * Lets a reader mark passages of an element and write notes to them. The marks of others show as soon as there are any;
 * new ones can be made between "Review" and "Done".
 */
export class HTMLTagger {
  private readonly store: MarkStore;
  private readonly element: HTMLElement;
  private readonly panel = new Panel(h('div', { class: 'tagger' }));
  private readonly control = h('button', { type: 'button', class: 'roundControl' });
  private readonly news = h('span', { class: 'tagger-news', role: 'status' });
  private readonly note: Slot;
  private annotator: Annotator | null = null;
  private isReviewing = false;
  /** Notes that are written and not saved yet, by their mark. */
  private readonly drafts = new Map<string, string>();
  private openId = '';

  constructor({ element, ...record }: ReviewedPart) {
    this.element = element;
    this.store = new MarkStore(record);
    this.control.addEventListener('click', () => void this.toggle());
    const strip = new Widget(h('div', { class: 'tagger-controls' }, this.control, this.news));
    this.note = new Slot(h('div', { class: 'tagger-note', hidden: true }));
    element.replaceWith(this.panel.element);
    this.panel.element.append(element);
    this.panel.add(strip);
    this.panel.add(this.note);
    this.drawControl();
    void this.showMarks();
  }

  /** Puts the element back where it was. */
  destroy(): void {
    this.annotator?.destroy();
    this.annotator = null;
    this.element.classList.remove('tagger-element');
    if (this.panel.element.isConnected) this.panel.element.replaceWith(this.element);
    this.panel.dispose();
  }

  private drawControl(): void {
    const { length } = this.store.marks;
    const words = this.isReviewing ? 'Done' : length ? `Review (${length})` : 'Review';
    this.control.replaceChildren(icon(mdiCommentEditOutline), words);
    this.control.ariaPressed = String(this.isReviewing);
  }

  private async showMarks(): Promise<void> {
    try {
      await this.store.load();
      if (this.store.marks.length) await this.prepare();
      this.drawControl();
    } catch (error) {
      this.tell(error);
    }
  }

  private tell(error: unknown): void {
    this.news.textContent = failureText(error);
  }

  private async prepare(): Promise<Annotator | null> {
    if (this.annotator || this.panel.disposed) return this.annotator;
    const { createTextAnnotator } = await import('@recogito/text-annotator');
    if (this.annotator || this.panel.disposed) return this.annotator;
    const annotator = createTextAnnotator<TextAnnotation, TextAnnotation>(this.element, {
      annotatingEnabled: this.isReviewing,
      user: { id: VeltoConstants.userId, name: VeltoConstants.userName },
    });
    annotator.on('selectionChanged', ([chosen]) => this.open(chosen));
    this.annotator = annotator;
    this.place();
    return annotator;
  }

  /** Draws all marks whose words are still there. */
  private place(): void {
    const text = this.element.textContent ?? '';
    const found = this.store.marks.flatMap((mark) => {
      const start = findWords(text, mark);
      return start === null ? [] : [annotationOf({ ...mark, start, end: start + mark.quote.length })];
    });
    this.annotator?.setAnnotations(found, true);
  }

  private async toggle(): Promise<void> {
    this.news.textContent = '';
    if (this.isReviewing && [...this.drafts.values()].some((text) => text.trim())) {
      this.news.textContent = 'A note is not saved yet.';
      return;
    }
    this.isReviewing = !this.isReviewing;
    this.element.classList.toggle('tagger-element', this.isReviewing);
    this.drawControl();
    try {
      const annotator = await this.prepare();
      annotator?.setAnnotatingEnabled(this.isReviewing);
      if (!this.isReviewing) return this.leave();
      this.news.textContent = 'Select the words that your note is about.';
      // Its author may change now what he was reading.
      const read = annotator?.getAnnotationById(this.openId);
      this.openId = '';
      this.open(read);
    } catch (error) {
      this.isReviewing = false;
      this.drawControl();
      this.tell(error);
    }
  }

  /** What was marked without a note goes. */
  private leave(): void {
    this.close();
    this.drafts.clear();
    this.place();
  }

  private close(): void {
    this.openId = '';
    this.note.put(null);
    this.note.element.hidden = true;
  }

  /** Shows the note of a mark, to be written by its author. Who only reads closes it by a tap beside the mark. */
  private open(chosen: TextAnnotation | undefined): void {
    if (!chosen && !this.isReviewing) this.close();
    if (!chosen || chosen.id === this.openId) return;
    const known = this.store.marks.find(({ id }) => id === chosen.id);
    const isOwn = !known || known.userId === VeltoConstants.userId;
    const content = new Panel(h('div', { class: 'tagger-note-content' }));
    if (known) content.element.append(h('b', {}, known.userName));
    if (isOwn && this.isReviewing) content.add(this.createBox(chosen.id, known));
    else content.element.append(h('p', { dir: 'auto' }, known?.note ?? ''));
    this.openId = chosen.id;
    this.note.put(content);
    this.note.element.hidden = false;
  }

  private createBox(id: string, known?: TextMark): WriteBox {
    const box = new WriteBox({
      placeholder: 'Write a note',
      button: 'Save',
      style: 'tagger-box',
      send: (text) => this.save(id, text),
    });
    box.text.value = this.drafts.get(id) ?? known?.note ?? '';
    box.text.addEventListener('input', () => this.drafts.set(id, box.text.value));
    const remove = async () => {
      try {
        if (known) await this.store.remove(id);
        this.drafts.delete(id);
        this.finish();
      } catch (error) {
        box.tell(failureText(error));
      }
    };
    const attributes = { type: 'button', class: 'tagger-delete', title: 'Delete', 'aria-label': 'Delete mark' };
    box.tools.prepend(h('button', { ...attributes, onclick: () => void remove() }, icon(mdiDelete)));
    return box;
  }

  private async save(id: string, note: string): Promise<void> {
    // Its ends may have been moved since it was made.
    const words = this.annotator?.getAnnotationById(id)?.target.selector[0];
    if (!words) throw new Error('The marked words are no longer there.');
    if (!note.trim()) throw new Error('Please write a note.');
    const { quote, start, end } = words;
    const { userId, userName } = VeltoConstants;
    await this.store.save({ id, quote, start, end, note: note.trim(), userId, userName });
    this.drafts.delete(id);
    this.finish();
  }

  private finish(): void {
    this.close();
    this.annotator?.cancelSelected();
    this.place();
    this.drawControl();
  }
}
