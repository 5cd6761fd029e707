import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { DomSanitizer, type SafeResourceUrl } from '@angular/platform-browser';
import { messageOf } from '../../../../base/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { PdfViewerEditorComponent } from './pdf-viewer.ts';
import { addressOfDocument, kindOfAttachment, loadDocument, type ShownDocument } from './shown-document.ts';

/**
 * One document: a picture, a PDF, or a text in a frame. The frame is of the app's own origin, so that its texts can be
 * selected, and runs no scripts.
 */
@Component({
  selector: 'qv-document-view',
  imports: [MessageComponent, PdfViewerEditorComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      height: 100%;
      overflow: auto;
    }
    .attachment,
    .documentViewerFrame {
      display: block;
      width: 100%;
      border: 0;
      background: #fff;
    }
    .filecontentdiv,
    .documentViewerDiv,
    .documentViewerFrame {
      height: 100%;
    }
  `,
  template: `
    @switch (kind()) {
      @case ('image') {
        @if (!fault()) {
          <img
            class="attachment"
            [alt]="document().name"
            [src]="address()"
            (load)="isReady.set(true); loaded.emit()"
            (error)="fault.set('This picture could not be loaded. Please try again.')"
          />
        }
        <qv-message [loading]="!isReady() && !fault()" [failure]="fault()" (retry)="reset()" />
      }
      @case ('pdf') {
        <div class="filecontentdiv">
          <pdf-viewer-editor
            id="pdf-viewer-editor"
            [pdfSrcNew]="address()"
            [docName]="document().name"
            [isHoriScrollReq]="true"
            (onAllPagesLoad)="loaded.emit()"
          />
        </div>
      }
      @default {
        @if (safeSrc(); as source) {
          <div class="documentViewerDiv">
            <iframe
              id="pdf-viewer-editor"
              class="documentViewerFrame attachment"
              sandbox="allow-same-origin"
              [title]="document().name"
              [src]="source"
              (load)="loaded.emit()"
            ></iframe>
          </div>
        }
        <qv-message [loading]="!isReady() && !fault()" [failure]="fault()" (retry)="reset()" />
      }
    }
  `,
})
export class DocumentViewComponent {
  readonly document = input.required<ShownDocument>();
  /** The document shows. */
  readonly loaded = output<void>();

  protected readonly kind = computed(() => kindOfAttachment(this.document().type));
  protected readonly address = computed(() => addressOfDocument(this.document()));
  protected readonly isReady = signal(false);
  protected readonly fault = signal('');
  /** Address of the text in the frame. */
  protected readonly safeSrc = signal<SafeResourceUrl | null>(null);
  private readonly sanitizer = inject(DomSanitizer);
  private textAddress = '';

  constructor() {
    effect(() => {
      this.document();
      untracked(() => this.reset());
    });
    inject(DestroyRef).onDestroy(() => URL.revokeObjectURL(this.textAddress));
  }

  protected reset(): void {
    this.isReady.set(false);
    this.fault.set('');
    this.safeSrc.set(null);
    if (this.kind() === 'other') void this.loadText(this.document());
  }

  private async loadText(document: ShownDocument): Promise<void> {
    try {
      const file = await loadDocument(document);
      if (document !== this.document()) return;
      // A browser offers anything else as a download.
      if (!file.type.startsWith('text/'))
        throw new Error(`${document.name} cannot be shown here. Please download it to see it.`);
      URL.revokeObjectURL(this.textAddress);
      this.textAddress = URL.createObjectURL(file);
      this.safeSrc.set(this.sanitizer.bypassSecurityTrustResourceUrl(this.textAddress));
      this.isReady.set(true);
    } catch (error) {
      if (document === this.document()) this.fault.set(messageOf(error));
    }
  }
}
