/*
 * Draws one toggle button with two uses, chosen by pinType: on a card it changes the pin of the
 * given document, in the header it switches the pinned-only filter. The state, the label and the
 * click handler each test pinType, so they must agree on it. The pressed state is derived from the
 * service or the document and is not stored here.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { mdiPin, mdiPinOutline } from '@mdi/js';
import type { ContentRecord } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { ContentService } from './content-service.ts';
import { ContentSandbox } from './sandbox.ts';

/** A button that pins a document. In the header, it shows only pinned documents. */
@Component({
  selector: 'qv-content-pin',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-icon-button.active {
      color: var(--mat-sys-primary);
    }
  `,
  template: `
    <button
      type="button"
      class="qv-icon-button"
      [class.active]="active()"
      [attr.aria-pressed]="active()"
      [attr.aria-label]="label()"
      (click)="updatePinned(content()?.docId, active() ? 'N' : 'Y')"
    >
      <qv-icon [style.zoom]="pinType() === 'HEADER' ? 18 / 24 : 20 / 24" [path]="active() ? pinned : unpinned" />
    </button>
  `,
})
export class ContentPinComponent {
  readonly content = input<ContentRecord>();
  /** "HEADER" in the header; empty on a card. */
  readonly pinType = input('');
  /** Emits whether the card is pinned now. */
  readonly onCardPin = output<boolean>();

  private readonly library = inject(ContentSandbox);
  private readonly service = inject(ContentService);
  protected readonly pinned = mdiPin;
  protected readonly unpinned = mdiPinOutline;
  protected readonly active = computed(() =>
    this.pinType() === 'HEADER' ? this.service.isPinnedOnly() : this.content()?.pinned === 'Y',
  );
  protected readonly label = computed(() =>
    this.pinType() === 'HEADER' ? 'Pinned documents only' : `Pin ${this.content()?.shDescr}`,
  );

  protected updatePinned(docId: string | undefined, flag: 'Y' | 'N'): void {
    // The header needs no document, so this comes before the check of docId, which would otherwise
    // end the click without effect.
    if (this.pinType() === 'HEADER') return this.service.toggleHeaderPin();
    if (!docId) return;
    void this.library.updatePinned(docId, flag);
    // The flag is the wanted state: a click on a document with pinned "Y" passes "N" and emits
    // false, without waiting for the library.
    this.onCardPin.emit(flag === 'Y');
  }
}
