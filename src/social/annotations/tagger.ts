import type { TextAnnotation, TextAnnotator } from '@recogito/text-annotator';
import '@recogito/text-annotator/text-annotator.css';
import { mdiCommentEditOutline, mdiDelete } from '@mdi/js';
import { VeltoConstants } from '../../base/index.ts';
import type { TextMark } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, Slot, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { ReviewedPart } from '../../objects/index.ts';
import { keepDrafts } from '../data/drafts.ts';
import { WriteBox } from '../discussion/write-box.ts';
import { contextOf, findWords, MarkStore } from './marks.ts';
import './tagger.css';

type Annotator = TextAnnotator<TextAnnotation, TextAnnotation>;

/** Milliseconds without a change after which selected words count as chosen. */
const settling = 400;

type Note = Pick<TextMark, 'quote' | 'start' | 'end' | 'before' | 'after' | 'note'>;
/** Unsaved notes by record and mark. */
const drafts = keepDrafts<Map<string, Note>>();
const unsaved = 'A note is not saved yet.';

/**
 * Lets a reader mark passages of an element and write notes to them. The marks of others show as soon as there are any;
 * new ones can be made between "Review" and "Done".
 */
export class HTMLTagger {
  private readonly store: MarkStore;
  private readonly element: HTMLElement;
  private readonly panel = new Panel(h('div', { class: 'tagger' }));
  private readonly control = h('button', { type: 'button', class: 'chip roundControl' });
  private readonly news = h('span', { class: 'tagger-news', role: 'status' });
  private readonly all = h('details', { class: 'tagger-all', hidden: true });
  private readonly note: Slot;
  private annotator: Annotator | null = null;
  private isReviewing = false;
  private readonly drafts: Map<string, Note>;
  /** Marks whose notes show. */
  private opened: readonly string[] = [];
  private resting = 0;

  constructor({ element, ...record }: ReviewedPart) {
    this.element = element;
    this.store = new MarkStore(record);
    const key = `${record.objName}/${record.refSeries}/${record.refId}`;
    this.drafts = drafts().get(key) ?? new Map<string, Note>();
    drafts().set(key, this.drafts);
    this.control.addEventListener('click', () => void this.toggle());
    const strip = new Widget(h('div', { class: 'tagger-controls' }, this.control, this.news));
    this.note = new Slot(h('div', { class: 'tagger-note', hidden: true }));
    element.replaceWith(this.panel.element);
    this.panel.element.append(element);
    for (const part of [strip, new Widget(this.all), this.note]) this.panel.add(part);
    this.panel.listen(document, 'selectionchange', () => {
      clearTimeout(this.resting);
      this.resting = window.setTimeout(() => this.endSelecting(), settling);
    });
    this.drawControl();
    void this.showMarks();
  }

  get hasDraft(): boolean {
    return this.drafts.size > 0;
  }

  /** Ends a selection on phones that send no event when the finger leaves. The annotator gets the missing event. */
  private endSelecting(): void {
    const selection = getSelection();
    const isOwn = selection && !selection.isCollapsed && this.element.contains(selection.anchorNode);
    if (this.isReviewing && isOwn && this.annotator?.getSelected().length === 0)
      document.dispatchEvent(new PointerEvent('contextmenu'));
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
    this.element.classList.toggle('tagger-element', this.isReviewing);
  }

  /** Lists all notes, so that keys reach them, and also those whose words are no longer in the text. */
  private drawAll(): void {
    const { marks } = this.store;
    const rows = marks.map(({ id, quote, userName, note }) => {
      const show = () => {
        this.annotator?.scrollIntoView(id);
        this.open([{ id }]);
        this.note.element.querySelector('textarea')?.focus();
      };
      const parts = [h('q', {}, quote), h('b', {}, userName), h('span', { dir: 'auto' }, note)];
      return h('button', { type: 'button', onclick: show }, ...parts);
    });
    this.all.replaceChildren(h('summary', {}, 'All notes'), ...rows);
    this.all.hidden = !marks.length;
  }

  private async showMarks(): Promise<void> {
    try {
      await this.store.load();
      if (this.store.marks.length) await this.prepare();
      this.drawControl();
      if (this.drafts.size) this.news.textContent = unsaved;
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
      // Several people may mark the same words.
      selectionMode: 'all',
      dismissOnNotAnnotatable: () => !this.isReviewing,
    });
    annotator.on('selectionChanged', (chosen) => this.open(chosen));
    this.annotator = annotator;
    this.place();
    return annotator;
  }

  /** Draws all marks whose words are still there. */
  private place(): void {
    const text = this.element.textContent ?? '';
    const marks = new Map<string, Note>(this.store.marks.map((mark) => [mark.id, mark]));
    if (this.isReviewing) for (const [id, draft] of this.drafts) marks.set(id, draft);
    // The user may have opened a new note without typing yet.
    for (const id of this.opened) {
      const words = marks.has(id) ? undefined : this.findMarked(id);
      if (words) marks.set(id, { ...words, note: '' });
    }
    const found = [...marks].flatMap(([id, mark]): TextAnnotation[] => {
      const { quote } = mark;
      const start = findWords(text, mark);
      const selector = [{ quote, start: start ?? 0, end: (start ?? 0) + quote.length }];
      return start === null ? [] : [{ id, bodies: [], target: { annotation: id, selector } }];
    });
    this.annotator?.setAnnotations(found, true);
    this.drawAll();
  }

  private async toggle(): Promise<void> {
    keepFingersOff([this.control]);
    this.news.textContent = '';
    if (this.isReviewing && this.drafts.size) return this.showDraft();
    this.isReviewing = !this.isReviewing;
    this.drawControl();
    try {
      if (this.isReviewing) await this.store.load();
      const annotator = await this.prepare();
      annotator?.setAnnotatingEnabled(this.isReviewing);
      if (!this.isReviewing) return this.leave();
      // Open notes show again, because their author may change them now.
      const read = this.store.marks.filter(({ id }) => this.opened.includes(id));
      this.opened = [];
      this.place();
      this.news.textContent = 'Select the words that your note is about.';
      if (this.drafts.size) this.showDraft();
      else this.open(read);
    } catch (error) {
      this.isReviewing = false;
      this.drawControl();
      this.tell(error);
    }
  }

  /** Opens a note that is not saved yet. */
  private showDraft(): void {
    this.news.textContent = unsaved;
    this.opened = [];
    this.place();
    const [id = ''] = this.drafts.keys();
    this.open([{ id }]);
  }

  /** Closes the notes and removes marks without a note. */
  private leave(): void {
    this.close();
    this.annotator?.cancelSelected();
    this.place();
  }

  private close(): void {
    this.opened = [];
    this.note.put(null);
    this.note.element.hidden = true;
  }

  /** Shows notes. While reviewing, authors can change their own. Otherwise a tap beside the marks closes them. */
  private open(chosen: readonly { id: string }[]): void {
    if (!chosen.length && !this.isReviewing) this.close();
    const ids = chosen.map(({ id }) => id);
    if (!ids.length || ids.join() === this.opened.join()) return;
    const content = new Panel(h('div', {}));
    for (const id of ids) content.add(this.createNote(id));
    this.opened = ids;
    this.note.put(content);
    this.note.element.hidden = false;
  }

  private createNote(id: string): Panel {
    const known = this.store.marks.find((mark) => mark.id === id);
    const isOwn = !known || known.userId === VeltoConstants.userId;
    const note = new Panel(h('div', { class: 'tagger-note-content' }));
    if (known) note.element.append(h('b', {}, known.userName));
    if (isOwn && this.isReviewing) note.add(this.createBox(id, known));
    else note.element.append(h('p', { dir: 'auto' }, known?.note ?? ''));
    return note;
  }

  private createBox(id: string, known?: TextMark): WriteBox {
    const box = new WriteBox({
      placeholder: 'Write a note',
      button: 'Save',
      style: 'tagger-box',
      send: (text) => this.save(id, text),
    });
    box.text.value = this.drafts.get(id)?.note ?? known?.note ?? '';
    box.text.addEventListener('input', () => {
      const note = box.text.value;
      const words = this.findMarked(id);
      if (words && note.trim() && note !== known?.note)
        this.drafts.set(id, {
          quote: words.quote,
          start: words.start,
          end: words.end,
          ...contextOf(this.element.textContent ?? '', words),
          note,
        });
      else this.drafts.delete(id);
    });
    const isSure = (question: string, yes?: string) => VeltoAlertBox.getInstance().showConfirm(question, '', yes);
    const cancel = async () => {
      if (!this.drafts.has(id) || (await isSure('Do you want to drop what you have changed here?'))) this.finish(id);
    };
    const remove = async () => {
      if (!(await isSure('Delete this note for everybody?', 'Delete'))) return;
      try {
        await this.store.remove(id);
        this.finish(id);
      } catch (error) {
        box.tell(failureText(error));
      }
    };
    box.tools.prepend(h('button', { type: 'button', class: 'tagger-cancel', onclick: cancel }, 'Cancel'));
    const attributes = { type: 'button', class: 'tagger-delete', title: 'Delete', 'aria-label': 'Delete mark' };
    if (known) box.tools.prepend(h('button', { ...attributes, onclick: remove }, icon(mdiDelete)));
    return box;
  }

  /** The words of a mark, from the annotator if it has them, because the user may have moved the ends of the mark. */
  private findMarked(id: string): Omit<Note, 'note'> | undefined {
    const known = () => this.store.marks.find((mark) => mark.id === id);
    return this.annotator?.getAnnotationById(id)?.target.selector[0] ?? this.drafts.get(id) ?? known();
  }

  private async save(id: string, note: string): Promise<void> {
    const words = this.findMarked(id);
    if (!words) throw new Error('The marked words are no longer there.');
    if (!note.trim()) throw new Error('Please write a note.');
    const { quote, start, end } = words;
    const { userId, userName } = VeltoConstants;
    const context = contextOf(this.element.textContent ?? '', words);
    await this.store.save({ id, quote, start, end, ...context, note: note.trim(), userId, userName });
    this.finish(id);
  }

  /** Closes a note that was saved, deleted or cancelled. If another one is open by then, it stays. */
  private finish(id: string): void {
    this.drafts.delete(id);
    if (this.opened.includes(id)) {
      this.close();
      getSelection()?.removeAllRanges();
      this.annotator?.cancelSelected();
    }
    this.place();
    this.drawControl();
    this.news.textContent = this.drafts.size ? unsaved : '';
  }
}
