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

/** Whether an address belongs to the page itself, so that no server is asked. */
const isLocal = (address: string) => /^(blob|data):/.test(address);

async function loadFile(address: string): Promise<Blob> {
  if (isLocal(address)) return (await fetch(address)).blob();
  return page.askFile({ servlet: address, quiet: true });
}

/** A PDF whose texts can be selected. */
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
    <div #place class="qv-pdf-place" [hidden]="isError()"></div>
    <qv-message [loading]="status() === 'loading' && !isError()" [failure]="fault()" (retry)="load()" />
  `,
})
export class PdfViewerEditorComponent implements PluginComponent {
  readonly pluginMetadata = input<PluginConfig>(new ConfigMap());
  readonly selected = output<unknown>();
  /** Address of the document; it counts more than that of the metadata. */
  readonly pdfSrcNew = input('');
  readonly docName = input('Document');
  /**
   * Hosts set this for a view without a horizontal scroll bar. It has no effect, because pages are always as wide as
   * their place.
   */
  readonly isHoriScrollReq = input(false);
  /** The document has loaded. Its pages are drawn as they come near. */
  readonly onAllPagesLoad = output<void>();

  protected readonly status = signal<'loading' | 'loadingComplet'>('loading');
  protected readonly fault = signal('');
  protected readonly isError = computed(() => this.fault() !== '');
  private readonly place = viewChild.required<ElementRef<HTMLElement>>('place');
  private readonly source = computed(() => this.pdfSrcNew() || String(compDataOf(this.pluginMetadata()).pdfSrc ?? ''));
  private view: PdfView | undefined;
  private loads = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.loads = -1;
      this.view?.dispose();
    });
    effect(() => {
      this.source();
      untracked(() => void this.load());
    });
  }

  protected async load(): Promise<void> {
    const load = ++this.loads;
    this.fault.set('');
    this.status.set('loading');
    try {
      const address = this.source();
      if (!address) throw new Error('There is no document to show.');
      const file = await loadFile(address);
      if (load !== this.loads) return;
      this.view ??= new PdfView(this.place().nativeElement);
      await this.view.show(file, {
        title: this.docName(),
        isSelectable: true,
        onFault: (error) => load === this.loads && this.onError(error),
      });
      if (load === this.loads) this.loadComplete();
    } catch (error) {
      if (load === this.loads) this.onError(error);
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
