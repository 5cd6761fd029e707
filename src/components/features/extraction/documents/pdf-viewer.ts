import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import type { PluginConfig } from '../../../../contract/index.ts';
import { PdfView } from '../../../../media/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { ConfigMap } from '../../../core/plugin-config.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';

/** Whether an address names data in the page itself, so that no server is asked. */
const isLocal = (address: string) => /^(blob|data):/.test(address);

async function loadFile(address: string): Promise<Blob> {
  if (isLocal(address)) return (await fetch(address)).blob();
  return page.askFile({ servlet: address, quiet: true });
}

/** Shows a PDF whose texts can be selected. */
@Component({
  selector: 'pdf-viewer-editor',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      position: relative;
      display: block;
      height: 100%;
      min-height: 200px;
    }
    .qv-pdf-place {
      position: absolute;
      inset: 0;
    }
  `,
  template: `
    <div #container class="qv-pdf-place" [hidden]="isError()"></div>
    <qv-message [loading]="status() === 'loading' && !isError()" [failure]="fault()" (retry)="load()" />
  `,
})
export class PdfViewerEditorComponent implements PluginComponent {
  readonly pluginMetadata = input<PluginConfig>(new ConfigMap());
  readonly selected = output<unknown>();
  /** Address of the document. Without it, the address in the metadata is used. */
  readonly pdfSrcNew = input('');
  readonly docName = input('Document');
  /**
   * Hosts set this for a view without a horizontal scroll bar. It has no effect, because pages are always as wide as
   * the viewer.
   */
  readonly isHoriScrollReq = input(false);
  /** Emitted when the document is loaded. Its pages are drawn when they are scrolled near. */
  readonly onAllPagesLoad = output<void>();

  protected readonly status = signal<'loading' | 'loadingComplet'>('loading');
  protected readonly fault = signal('');
  protected readonly isError = computed(() => this.fault() !== '');
  private readonly container = viewChild.required<ElementRef<HTMLElement>>('container');
  private readonly source = computed(() => this.pdfSrcNew() || String(compDataOf(this.pluginMetadata()).pdfSrc ?? ''));
  private view: PdfView | undefined;
  /** Number of the latest load. Results of earlier ones are dropped, and of all after the end (-1). */
  private currentLoad = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.currentLoad = -1;
      this.view?.dispose();
    });
    effect(() => {
      this.source();
      untracked(() => void this.load());
    });
  }

  protected async load(): Promise<void> {
    const load = ++this.currentLoad;
    this.fault.set('');
    this.status.set('loading');
    try {
      const address = this.source();
      if (!address) throw new Error('There is no document to show.');
      const file = await loadFile(address);
      if (load !== this.currentLoad) return;
      this.view ??= new PdfView(this.container().nativeElement);
      await this.view.show(file, {
        title: this.docName(),
        isSelectable: true,
        onFault: (error) => load === this.currentLoad && this.onError(error),
      });
      if (load === this.currentLoad) this.loadComplete();
    } catch (error) {
      if (load === this.currentLoad) this.onError(error);
    }
  }

  protected onError(error: unknown): void {
    this.fault.set(messageOf(error));
  }
  protected loadComplete(): void {
    this.status.set('loadingComplet');
    this.onAllPagesLoad.emit();
  }
}
