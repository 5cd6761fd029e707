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

/** Returns the label of a field, as the user reads it. */
const labelOf = (field: Field): string =>
  field.ariaLabel || (field.labels?.[0]?.firstChild?.textContent ?? '').trim() || field.name;

/** Enters a text into a field as if the user had typed it. Returns false if a list has no such option. */
export function enterText(field: Field, text: string): boolean {
  const entry = text.replace(/\s+/g, ' ').trim();
  if (field instanceof HTMLSelectElement) {
    const lowerEntry = entry.toLowerCase();
    const option = [...field.options].find((candidate) =>
      [candidate.value, candidate.text].some((name) => name.toLowerCase() === lowerEntry),
    );
    if (!option) return false;
    field.value = option.value;
  } else field.value = entry;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

/** Milliseconds before a selection by mouse counts as finished, because a double click may become a triple click. */
const selectionPause = 350;

/**
 * A document beside a form. On a narrow screen, the user switches between them. A text that he selects in the document
 * is entered into the field that had the focus last: at once after a selection by mouse, but by a button after one by
 * finger, because it takes several touches to adjust a selection.
 */
@Component({
  selector: 'qv-document-desk',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './document-desk.css',
  template: `
    @if (hasDocument()) {
      <div class="qv-desk-turns" role="group" aria-label="View">
        <button type="button" [attr.aria-pressed]="visibleSide() === 'document'" (click)="visibleSide.set('document')">
          Document
        </button>
        <button type="button" [attr.aria-pressed]="visibleSide() === 'form'" (click)="visibleSide.set('form')">
          {{ formTitle() }}
        </button>
      </div>
    }
    <div
      class="qv-desk"
      [class.qv-has-document]="hasDocument()"
      [attr.data-turn]="hasDocument() ? visibleSide() : 'form'"
    >
      <section class="qv-desk-document" aria-label="Document">
        <div #view class="qv-desk-view" (pointerdown)="beginSelection()" (pointerup)="endSelection($event.pointerType)">
          <ng-content select="[deskDocument]" />
        </div>
        @if (!isReadOnly()) {
          <div class="qv-desk-bar">
            <span role="status">
              {{ hint() }}
              <span class="qv-desk-notice">{{ entryFailure() || rules.notice() }}</span>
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
      <section #form class="qv-desk-form" [attr.aria-label]="formTitle()" (focusin)="setCurrentField($event)">
        <ng-content select="[deskForm]" />
      </section>
    </div>
  `,
  host: { '(document:selectionchange)': 'readSelection()' },
})
export class DocumentDeskComponent {
  readonly hasDocument = input(true);
  readonly isReadOnly = input(false);
  /** True if `SelectionRules` learns from selections, which works for PDFs only. */
  readonly learnsRules = input(false);
  readonly formTitle = input('Form');
  /** The side that is shown on a narrow screen. */
  readonly visibleSide = model<'document' | 'form'>('form');

  protected readonly rules = inject(SelectionRules);
  /** Id of the field into which the next text is entered. */
  protected readonly selectedTextboxId = signal('');
  /** Label of that field. */
  private readonly fieldName = signal('');
  protected readonly selection = signal<SelectedText | null>(null);
  /** Message for the user if the last text could not be entered. */
  protected readonly entryFailure = signal('');
  protected readonly hint = computed(() => {
    const [name, selection] = [this.fieldName(), this.selection()];
    if (!name) return 'Tap a field of the form first, then select its text here.';
    return selection ? `"${selection.Text}" for "${name}"?` : `Select the text for "${name}".`;
  });

  private readonly view = viewChild.required<ElementRef<HTMLElement>>('view');
  private readonly form = viewChild.required<ElementRef<HTMLElement>>('form');
  /** Waits until the selection no longer changes. */
  private readTimer: ReturnType<typeof setTimeout> | undefined;
  /** Waits until a selection by mouse is finished. */
  private enterTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.readTimer);
      clearTimeout(this.enterTimer);
    });
    // Events in a frame do not reach this document, so that its own document gets listeners.
    afterNextRender(() =>
      this.view().nativeElement.addEventListener('load', (event) => this.addTextSelection(event), true),
    );
  }

  /** Returns from the document to the form. False if the form is visible already. */
  goBack(): boolean {
    const wasHidden = !this.form().nativeElement.checkVisibility();
    this.visibleSide.set('form');
    return wasHidden;
  }

  private addTextSelection({ target }: Event): void {
    const frame = target instanceof HTMLIFrameElement ? target.contentDocument : null;
    frame?.addEventListener('selectionchange', () => this.readSelection());
    frame?.addEventListener('pointerdown', () => this.beginSelection());
    frame?.addEventListener('pointerup', ({ pointerType }) => this.endSelection(pointerType));
  }

  protected beginSelection(): void {
    clearTimeout(this.enterTimer);
    this.selection.set(null);
    this.entryFailure.set('');
  }
  protected endSelection(pointerType: string): void {
    if (pointerType === 'mouse') this.enterTimer = setTimeout(() => this.callEvent(), selectionPause);
  }

  /**
   * Reads the selected text. An empty selection is ignored, because on some devices a press on the button clears it.
   */
  protected readSelection(): void {
    clearTimeout(this.readTimer);
    this.readTimer = setTimeout(() => {
      const view = this.view().nativeElement;
      const frameSelection = view.querySelector('iframe')?.contentDocument?.getSelection();
      const pageSelection = getSelection();
      const isInView =
        pageSelection &&
        !pageSelection.isCollapsed &&
        view.contains(pageSelection.anchorNode) &&
        view.contains(pageSelection.focusNode);
      if (!isInView && (!frameSelection || frameSelection.isCollapsed)) return;
      // Only the label before the selected text is wanted, not all that stands before it on the line.
      page.processSelection.getLabelForSelection(false, (selection) => selection && this.selection.set(selection));
    }, selectionPause / 3);
  }

  protected setCurrentField({ target }: FocusEvent): void {
    const field = (target as Element).closest<Field>('input, textarea, select');
    if (!field?.id || field.disabled || ('readOnly' in field && field.readOnly)) return;
    this.selectedTextboxId.set(field.id);
    this.fieldName.set(labelOf(field));
    this.entryFailure.set('');
  }

  /** Enters the selected text into the field, and learns where it stands in the document. */
  protected callEvent(): void {
    const selection = this.selection();
    const field = document.getElementById(this.selectedTextboxId()) as Field | null;
    if (!selection || !field) return;
    this.selection.set(null);
    if (!enterText(field, selection.Text))
      return this.entryFailure.set(`"${selection.Text}" is no choice for "${this.fieldName()}".`);
    getSelection()?.removeAllRanges();
    if (this.learnsRules()) void this.rules.selectionLogs(selection, field.dataset.keyField ?? '');
    this.visibleSide.set('form');
    // The form is visible only after the next drawing. On phones, a focus would open the keyboard over the new value.
    setTimeout(() => {
      if (matchMedia('(pointer: coarse)').matches) field.scrollIntoView({ block: 'center' });
      else field.focus();
    });
  }
}
