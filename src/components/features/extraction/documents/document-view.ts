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
import { DomSanitizer } from '@angular/platform-browser';
import { messageOf } from '../../../../base/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { PdfViewerEditorComponent } from './pdf-viewer.ts';
import { addressOfDocument, kindOfAttachment, loadDocument, type ShownDocument } from './shown-document.ts';

/**
 * Shows a document: a picture, a PDF, or a text in a frame. The frame runs no scripts, but has the app's own origin, so
 * that selected texts can be read.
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
        @if (picture(); as source) {
          <img
            class="attachment"
            [alt]="document().name"
            [src]="source"
            (load)="loaded.emit()"
            (error)="fail('This picture cannot be shown.')"
          />
        }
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
      }
    }
    @if (kind() !== 'pdf') {
      <qv-message [loading]="!source() && !fault()" [failure]="fault()" (retry)="reset()" />
    }
  `,
})
export class DocumentViewComponent {
  readonly document = input.required<ShownDocument>();
  /** Emitted when the document is shown. */
  readonly loaded = output<void>();

  protected readonly kind = computed(() => kindOfAttachment(this.document().type));
  protected readonly address = computed(() => addressOfDocument(this.document()));
  protected readonly fault = signal('');
  /** Blob address of the loaded file; not used for a PDF. */
  protected readonly source = signal('');
  protected readonly picture = computed(() => (this.kind() === 'image' ? this.source() : ''));
  protected readonly safeSrc = computed(() =>
    this.source() ? this.sanitizer.bypassSecurityTrustResourceUrl(this.source()) : null,
  );
  private readonly sanitizer = inject(DomSanitizer);

  constructor() {
    effect(() => {
      this.document();
      untracked(() => this.reset());
    });
    inject(DestroyRef).onDestroy(() => URL.revokeObjectURL(this.source()));
  }

  /** Loads the document again. A PDF is loaded by its own viewer. */
  protected reset(): void {
    this.fail('');
    if (this.kind() !== 'pdf') void this.load(this.document());
  }
  /** Removes the shown file, and shows an error message or, with an empty text, none. */
  protected fail(message: string): void {
    URL.revokeObjectURL(this.source());
    this.source.set('');
    this.fault.set(message);
  }

  private async load(document: ShownDocument): Promise<void> {
    try {
      const file = await loadDocument(document);
      if (document !== this.document()) return;
      // The browser would download other types instead of showing them.
      if (this.kind() === 'other' && !file.type.startsWith('text/'))
        throw new Error(`${document.name} cannot be shown here. Please download it to see it.`);
      this.source.set(URL.createObjectURL(file));
    } catch (error) {
      if (document === this.document()) this.fail(messageOf(error));
    }
  }
}
