import type { TextAnnotation, TextAnnotator } from '@recogito/text-annotator';
import '@recogito/text-annotator/text-annotator.css';
import { mdiCommentEditOutline, mdiTrashCanOutline } from '@mdi/js';
import { VeltoConstants } from '../../base/index.ts';
import type { TextMark } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, Slot, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { defineDrafts } from '../../offline/index.ts';
import type { ReviewedPart } from '../../objects/index.ts';
import { WriteBox } from '../discussion/write-box.ts';
import { contextOf, findWords, MarkStore } from './marks.ts';
import './tagger.css';

type Annotator = TextAnnotator<TextAnnotation, TextAnnotation>;

/** Time without a change after which a selection of words is finished, in milliseconds. */
const selectionDelay = 400;

type Note = Pick<TextMark, 'quote' | 'start' | 'end' | 'before' | 'after' | 'note'>;
/** Unsaved notes by record and mark. */
const drafts = defineDrafts<Record<string, Note>>('NOTES');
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
  private readonly status = h('span', { class: 'tagger-news', role: 'status' });
  private readonly allNotes = h('details', { class: 'tagger-all', hidden: true });
  private readonly note: Slot;
  private annotator: Annotator | null = null;
  private isReviewing = false;
  private readonly drafts: Record<string, Note>;
  /** Name of the record under which the drafts are kept. */
  private readonly recordName: string;
  /** Marks whose notes show. */
  private opened: readonly string[] = [];
  private selectionTimer = 0;
  /** Text of the element when the marks were drawn. A list that opens brings more of it. */
  private markedText = '';

  constructor({ element, ...record }: ReviewedPart) {
    this.element = element;
    this.store = new MarkStore(record);
    this.recordName = `${record.objName}/${record.refSeries}/${record.refId}`;
    this.drafts = drafts().get(this.recordName) ?? {};
    this.control.addEventListener('click', () => void this.toggle());
    const strip = new Widget(h('div', { class: 'tagger-controls' }, this.control, this.status));
    this.note = new Slot(h('div', { class: 'tagger-note', hidden: true }));
    element.replaceWith(this.panel.element);
    this.panel.element.append(element);
    for (const part of [strip, new Widget(this.allNotes), this.note]) this.panel.add(part);
    this.panel.listen(document, 'selectionchange', () => {
      clearTimeout(this.selectionTimer);
      this.selectionTimer = window.setTimeout(() => this.endSelecting(), selectionDelay);
    });
    const content = new MutationObserver(() => {
      if (this.annotator && element.textContent !== this.markedText) this.drawMarks();
    });
    content.observe(element, { childList: true, characterData: true, subtree: true });
    this.panel.onDispose(() => content.disconnect());
    this.drawControl();
    void this.showMarks();
  }

  get hasDraft(): boolean {
    return Object.keys(this.drafts).length > 0;
  }

  /** Keeps an unsaved note, or forgets it. */
  private keepDraft(id: string, draft?: Note): void {
    if (draft) this.drafts[id] = draft;
    else delete this.drafts[id];
    if (this.hasDraft) drafts().set(this.recordName, this.drafts);
    else drafts().delete(this.recordName);
  }

  /** Ends a selection on phones that send no event when the finger leaves. The annotator gets the missing event. */
  private endSelecting(): void {
    const selection = getSelection();
    const isOwn = selection && !selection.isCollapsed && this.element.contains(selection.anchorNode);
    if (this.isReviewing && isOwn && this.annotator?.getSelected().length === 0)
      document.dispatchEvent(new PointerEvent('contextmenu'));
  }

  /** Removes the tools, and puts the element back in its place. */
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
    this.allNotes.replaceChildren(h('summary', {}, 'All notes'), ...rows);
    this.allNotes.hidden = !marks.length;
  }

  private async showMarks(): Promise<void> {
    try {
      await this.store.load();
      if (this.store.marks.length) await this.loadAnnotator();
      this.drawControl();
      if (this.hasDraft) this.status.textContent = unsaved;
    } catch (error) {
      this.showError(error);
    }
  }

  private showError(error: unknown): void {
    this.status.textContent = failureText(error);
  }

  /** Loads the library that draws the marks, on first use. Null if the tools were removed meanwhile. */
  private async loadAnnotator(): Promise<Annotator | null> {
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
    this.drawMarks();
    return annotator;
  }

  /** Draws all marks whose words are still there. */
  private drawMarks(): void {
    const text = this.element.textContent ?? '';
    this.markedText = text;
    const marks = new Map<string, Note>(this.store.marks.map((mark) => [mark.id, mark]));
    if (this.isReviewing) for (const [id, draft] of Object.entries(this.drafts)) marks.set(id, draft);
    // The user may have opened a new note without typing yet.
    for (const id of this.opened) {
      const words = marks.has(id) ? undefined : this.findMarkedWords(id);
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
    this.status.textContent = '';
    if (this.isReviewing && this.hasDraft) return this.showDraft();
    this.isReviewing = !this.isReviewing;
    this.drawControl();
    try {
      if (this.isReviewing) await this.store.load();
      const annotator = await this.loadAnnotator();
      annotator?.setAnnotatingEnabled(this.isReviewing);
      if (!this.isReviewing) return this.endReview();
      // Open notes show again, because their author may change them now.
      const openMarks = this.store.marks.filter(({ id }) => this.opened.includes(id));
      this.opened = [];
      this.drawMarks();
      this.status.textContent = 'Select the words that your note is about.';
      if (this.hasDraft) this.showDraft();
      else this.open(openMarks);
    } catch (error) {
      this.isReviewing = false;
      this.drawControl();
      this.showError(error);
    }
  }

  /** Opens a note that is not saved yet. */
  private showDraft(): void {
    this.status.textContent = unsaved;
    this.opened = [];
    this.drawMarks();
    const [id = ''] = Object.keys(this.drafts);
    this.open([{ id }]);
  }

  /** Ends a review: closes the notes and removes marks without a note. */
  private endReview(): void {
    this.close();
    this.annotator?.cancelSelected();
    this.drawMarks();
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
    const savedMark = this.store.marks.find((mark) => mark.id === id);
    const isOwn = !savedMark || savedMark.userId === VeltoConstants.userId;
    const note = new Panel(h('div', { class: 'tagger-note-content' }));
    if (savedMark) note.element.append(h('b', {}, savedMark.userName));
    if (isOwn && this.isReviewing) note.add(this.createBox(id, savedMark));
    else note.element.append(h('p', { dir: 'auto' }, savedMark?.note ?? ''));
    return note;
  }

  private createBox(id: string, savedMark?: TextMark): WriteBox {
    const box = new WriteBox({
      placeholder: 'Write a note',
      button: 'Save',
      style: 'tagger-box',
      send: (text) => this.save(id, text),
    });
    box.text.value = this.drafts[id]?.note ?? savedMark?.note ?? '';
    box.text.addEventListener('input', () => {
      const note = box.text.value;
      const words = this.findMarkedWords(id);
      if (words && note.trim() && note !== savedMark?.note)
        this.keepDraft(id, {
          quote: words.quote,
          start: words.start,
          end: words.end,
          ...contextOf(this.element.textContent ?? '', words),
          note,
        });
      else this.keepDraft(id);
    });
    const isSure = (question: string, yes?: string) => VeltoAlertBox.getInstance().showConfirm(question, '', yes);
    const cancel = async () => {
      if (!this.drafts[id] || (await isSure('Do you want to discard what you have changed here?'))) this.finish(id);
    };
    const remove = async () => {
      if (!(await isSure('Delete this note for everybody?', 'Delete'))) return;
      try {
        await this.store.remove(id);
        this.finish(id);
      } catch (error) {
        box.showError(failureText(error));
      }
    };
    box.tools.prepend(h('button', { type: 'button', class: 'tagger-cancel', onclick: cancel }, 'Cancel'));
    const attributes = { type: 'button', class: 'tagger-delete', title: 'Delete', 'aria-label': 'Delete mark' };
    if (savedMark) box.tools.prepend(h('button', { ...attributes, onclick: remove }, icon(mdiTrashCanOutline)));
    return box;
  }

  /** The words of a mark, from the annotator if it has them, because the user may have moved the ends of the mark. */
  private findMarkedWords(id: string): Omit<Note, 'note'> | undefined {
    const findStored = () => this.store.marks.find((mark) => mark.id === id);
    return this.annotator?.getAnnotationById(id)?.target.selector[0] ?? this.drafts[id] ?? findStored();
  }

  private async save(id: string, note: string): Promise<void> {
    const words = this.findMarkedWords(id);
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
    this.keepDraft(id);
    if (this.opened.includes(id)) {
      this.close();
      getSelection()?.removeAllRanges();
      this.annotator?.cancelSelected();
    }
    this.drawMarks();
    this.drawControl();
    this.status.textContent = this.hasDraft ? unsaved : '';
  }
}
