import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  model,
  signal,
  viewChild,
} from '@angular/core';
import type { SelectedText } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { SelectionRules } from './selection-rules.ts';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The name that a field has for the user. */
const nameOfField = (field: Field): string =>
  field.ariaLabel || (field.labels?.[0]?.firstChild?.textContent ?? '').trim() || field.name;

/** "1,200.50" as a field for numbers takes it. */
const plainNumber = (text: string) => (/^-?\d{1,3}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text);

/** Enters a text as the user would. False when the field takes no such text. */
export function enterText(field: Field, text: string): boolean {
  const words = text.replace(/\s+/g, ' ').trim();
  if (field instanceof HTMLSelectElement) {
    const wanted = words.toLowerCase();
    const option = [...field.options].find((one) =>
      [one.value, one.text].some((told) => told.toLowerCase() === wanted),
    );
    if (!option) return false;
    field.value = option.value;
  } else field.value = field.inputMode === 'decimal' ? plainNumber(words) : words;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

/** Milliseconds after which a selection by mouse is finished: a double click may become a triple one. */
const selectionPause = 350;

/**
 * A document beside a form; where there is no room for both, they take turns. A text that the user selects in the
 * document goes into the field that he was in last: by mouse at once, by finger with a button, since a finger is lifted
 * several times until a selection is as he wants it.
 */
@Component({
  selector: 'qv-document-desk',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './document-desk.css',
  template: `
    @if (hasDocument()) {
      <div class="qv-desk-turns" role="group" aria-label="View">
        <button type="button" [attr.aria-pressed]="turn() === 'document'" (click)="turn.set('document')">
          Document
        </button>
        <button type="button" [attr.aria-pressed]="turn() === 'form'" (click)="turn.set('form')">
          {{ formTitle() }}
        </button>
      </div>
    }
    <div class="qv-desk" [class.qv-has-document]="hasDocument()" [attr.data-turn]="hasDocument() ? turn() : 'form'">
      <section class="qv-desk-document" aria-label="Document">
        <div #view class="qv-desk-view" (pointerdown)="beginSelection()" (pointerup)="endSelection($event.pointerType)">
          <ng-content select="[deskDocument]" />
        </div>
        @if (!isReadOnly()) {
          <div class="qv-desk-bar">
            <span role="status">
              {{ hint() }}
              <span class="qv-desk-notice">{{ refusal() || rules.notice() }}</span>
            </span>
            <button
              type="button"
              class="qv-main-button"
              [disabled]="!selection() || !selectedTextboxId()"
              (pointerdown)="$event.preventDefault()"
              (click)="callEvent()"
            >
              Use text
            </button>
          </div>
        }
      </section>
      <section #form class="qv-desk-form" [attr.aria-label]="formTitle()" (focusin)="followFocus($event)">
        <ng-content select="[deskForm]" />
      </section>
    </div>
  `,
  host: { '(document:selectionchange)': 'noteSelection()' },
})
export class DocumentDeskComponent {
  readonly hasDocument = input(true);
  readonly isReadOnly = input(false);
  /** True when rules are learnt from selections, which works for PDFs only. */
  readonly learns = input(false);
  readonly formTitle = input('Form');
  /** The side that shows where there is no room for both. */
  readonly turn = model<'document' | 'form'>('form');

  protected readonly rules = inject(SelectionRules);
  /** Field that takes the next text. */
  protected readonly selectedTextboxId = signal('');
  private readonly fieldName = signal('');
  protected readonly selection = signal<SelectedText | null>(null);
  /** The reason why the last text was not taken, in words for the user. */
  protected readonly refusal = signal('');
  protected readonly hint = computed(() => {
    const [name, selection] = [this.fieldName(), this.selection()];
    if (!name) return 'Tap a field of the form first, then select its text here.';
    return selection ? `"${selection.Text}" for "${name}"?` : `Select the text for "${name}".`;
  });

  private readonly view = viewChild.required<ElementRef<HTMLElement>>('view');
  private readonly form = viewChild.required<ElementRef<HTMLElement>>('form');
  private reading: ReturnType<typeof setTimeout> | undefined;
  private taking: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.reading);
      clearTimeout(this.taking);
    });
    // The events of a frame stay in its own document.
    afterNextRender(() =>
      this.view().nativeElement.addEventListener('load', (event) => this.addTextSelection(event), true),
    );
  }

  /** Goes from the document back to the form. False when the form shows already. */
  goBack(): boolean {
    const isAway = !this.form().nativeElement.checkVisibility();
    this.turn.set('form');
    return isAway;
  }

  private addTextSelection({ target }: Event): void {
    const frame = target instanceof HTMLIFrameElement ? target.contentDocument : null;
    frame?.addEventListener('selectionchange', () => this.noteSelection());
    frame?.addEventListener('pointerdown', () => this.beginSelection());
    frame?.addEventListener('pointerup', ({ pointerType }) => this.endSelection(pointerType));
  }

  protected beginSelection(): void {
    clearTimeout(this.taking);
    this.selection.set(null);
    this.refusal.set('');
  }
  protected endSelection(pointerType: string): void {
    if (pointerType === 'mouse') this.taking = setTimeout(() => this.callEvent(), selectionPause);
  }

  /** Keeps the last selection: a press on the button ends it on some devices. */
  protected noteSelection(): void {
    clearTimeout(this.reading);
    this.reading = setTimeout(() => {
      const view = this.view().nativeElement;
      const frame = view.querySelector('iframe')?.contentDocument?.getSelection();
      const own = getSelection();
      const isOwn = own && !own.isCollapsed && view.contains(own.anchorNode) && view.contains(own.focusNode);
      if (!isOwn && (!frame || frame.isCollapsed)) return;
      page.processSelection.getLabelForSelection(false, (selection) => selection && this.selection.set(selection));
    }, selectionPause / 3);
  }

  protected followFocus({ target }: FocusEvent): void {
    const field = (target as Element).closest<Field>('input, textarea, select');
    if (!field?.id || field.disabled || ('readOnly' in field && field.readOnly)) return;
    this.selectedTextboxId.set(field.id);
    this.fieldName.set(nameOfField(field));
    this.refusal.set('');
  }

  /** Takes the selected text into the field, and learns where it stands. */
  protected callEvent(): void {
    const selection = this.selection();
    const field = document.getElementById(this.selectedTextboxId()) as Field | null;
    if (!selection || !field) return;
    this.selection.set(null);
    if (!enterText(field, selection.Text))
      return this.refusal.set(`"${selection.Text}" is no choice for "${this.fieldName()}".`);
    getSelection()?.removeAllRanges();
    if (this.learns()) void this.rules.selectionLogs(selection, field.dataset.keyField ?? '');
    this.turn.set('form');
    // The form shows after this. A keyboard over it would hide what was entered.
    setTimeout(() => {
      if (matchMedia('(pointer: coarse)').matches) field.scrollIntoView({ block: 'center' });
      else field.focus();
    });
  }
}
