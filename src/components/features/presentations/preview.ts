/*
 * Shows the selected documents as cards, lets the user untick some, and plays the rest on the
 * device. The unticked ones are held as keys in a model, and a computed copy of the selection
 * carries the resulting marks for both the cards and the player. Playing first downloads the
 * documents, then names those that are missing and starts the player if at least one has arrived.
 * In a browser it ends with a message instead.
 */
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, input, model, signal } from '@angular/core';
import { mdiPlay } from '@mdi/js';
import type { FlowDocument, PresentationFlow } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { page } from '../../core/page.ts';
import { PictureComponent } from '../../core/picture.ts';
import { toggled } from '../../core/toggled.ts';
import { getSVGImage } from '../../dashboards/engine/pictures.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { createFlow, deviceFileOf } from './brands.ts';
import { SelectableCardComponent } from './selectable-card.ts';

/** The native shell's player, which lies over the page. */
interface PlayerWindow {
  /**
   * Both levels are optional, so playDocs() must cope without a player. The flow travels as JSON
   * text in a list of one.
   */
  plugins?: { PresentationPlayer?: { play(flow: [text: string]): void } };
}

/** The selected documents of a presentation, to be looked at and played on the device. */
@Component({
  selector: 'qv-presentation-preview',
  imports: [IconComponent, PictureComponent, SelectableCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['./documents.css', './preview.css'],
  template: `
    <div [class]="isMobile() ? 'mob-overlay' : 'brow-overlay'">
      <div class="qv-edit-play">
        <button type="button" class="qv-main-button" [disabled]="loading()" (click)="previewPres()">
          <qv-icon [path]="play" />Play
        </button>
        @if (loading()) {
          <span role="status" class="qv-edit-busy"><span class="qv-loader"></span>Downloading the documents…</span>
        }
      </div>
      @for (brand of selectedPresentation().BRANDS; track brand.BRAND_CODE) {
        @if (brand.DOCS.length) {
          <h3>{{ brand.ORDER }}. {{ brand.DESCRIPTION }}</h3>
          <div class="qv-edit-cards">
            @for (document of brand.DOCS; track document.DOC_ID) {
              <selectable-card [selected]="document.PAGE_SELECTED === true">
                <qv-picture
                  [class]="isDummyImg(document.DOC_ID) ? 'content-prevthumb-img' : 'content-img'"
                  [src]="pictureOf()(document.DOC_ID, document.FILE_TYPE_ATTACH)"
                  (failed)="brokenImage(document.DOC_ID)"
                >
                  <img alt="" [src]="brokenPicture" />
                </qv-picture>
                <label footer class="qv-brand-document">
                  <input
                    type="checkbox"
                    [checked]="document.PAGE_SELECTED"
                    (change)="toggleInPreview(keyOf(brand.BRAND_CODE, document))"
                  />
                  <span>{{ document.DOC_NAME }}</span>
                </label>
              </selectable-card>
            }
          </div>
        }
      }
    </div>
  `,
})
export class PresentationPreviewComponent {
  /**
   * Stays unchanged. Ticks in the preview affect only the marked copy below, not the
   * presentation's selection.
   */
  readonly selection = input.required<PresentationFlow['PRES_FLOW']>();
  readonly isMobile = input(false);
  /** Gives the address of a document's thumbnail. */
  readonly pictureOf = input.required<(docId: string, docType: string) => string>();
  /** Documents that the user has left out of the preview, by brand and id. */
  readonly leftOut = model<ReadonlySet<string>>(new Set());

  private readonly alerts = inject(AlertDialogService);
  /**
   * Its destroyed flag tells the download's callback whether the preview still exists.
   */
  private readonly destroyRef = inject(DestroyRef);
  protected readonly play = mdiPlay;
  protected readonly loading = signal(false);

  /** The selection, with a mark at each document that the preview shows. */
  protected readonly selectedPresentation = computed(() => ({
    BRANDS: this.selection().BRANDS.map((brand) => ({
      ...brand,
      DOCS: brand.DOCS.map((document) => ({
        ...document,
        PAGE_SELECTED: !this.leftOut().has(this.keyOf(brand.BRAND_CODE, document)),
      })),
    })),
  }));
  /**
   * The brand is part of the key, so a document that two brands share can be left out of one and
   * kept in the other. Document d1 of brand A gives "A_d1".
   */
  protected keyOf = (brandCode: string, { DOC_ID }: FlowDocument): string => `${brandCode}_${DOC_ID}`;
  protected toggleInPreview(key: string): void {
    // The set holds exceptions: when it is empty, every selected document is ticked.
    this.leftOut.update((keys) => toggled(keys, key));
  }

  /**
   * Ids of documents whose thumbnail couldn't be shown. The brand plays no part here, so one
   * failure counts wherever the document appears.
   */
  private readonly broken = signal<ReadonlySet<string>>(new Set());
  protected readonly brokenPicture = getSVGImage('broken-image.svg');
  protected isDummyImg = (docId: string): boolean => this.broken().has(docId);
  protected brokenImage(docId: string): void {
    // A signal compares by identity, so adding to the old set in place would not redraw the cards.
    this.broken.update((broken) => new Set(broken).add(docId));
  }

  /** The flow for the player. Null when the player would show nothing. */
  private getPreviewJson(): PresentationFlow | null {
    // Unticked documents go first, then brands left without any. If A has its only document
    // unticked and B has one of two ticked, the flow holds B with one document.
    const BRANDS = this.selectedPresentation()
      .BRANDS.map((brand) => ({ ...brand, DOCS: brand.DOCS.filter(({ PAGE_SELECTED }) => PAGE_SELECTED) }))
      .filter(({ DOCS }) => DOCS.length);
    return BRANDS.length ? createFlow({ BRANDS }) : null;
  }

  /** Brings the documents to the device, and plays them there. */
  protected previewPres(): void {
    // The browser is ruled out first, so its user gets this message even when nothing is ticked.
    if (!this.isMobile()) {
      this.alerts.alert('Presentation', 'No Preview Available for Browser');
      return;
    }
    const flow = this.getPreviewJson();
    if (!flow) {
      this.alerts.alert('Presentation', 'No content selected');
      return;
    }
    // The disabled button takes effect only when the view is redrawn; this stops a second call
    // before that.
    if (this.loading()) return;
    this.loading.set(true);
    // An empty FILE_URL means not on the device yet. The copy of the list below is shallow and
    // shares these objects, so what the download sets on them can be read here.
    const documents = flow.PRES_FLOW.BRANDS.flatMap(({ DOCS }) => DOCS).map((document) => ({
      DOC_ID: document.DOC_ID,
      FILE_NAME: deviceFileOf({ docId: document.DOC_ID, docType: document.FILE_TYPE_ATTACH }),
      DOC_TYPE: (document.DOC_TYPE_ATTACH ?? '').trim(),
      title: document.DOC_NAME,
      FILE_URL: '',
    }));
    // The download empties its list, so it gets a copy. It sets the `FILE_URL` of each document that is on the device.
    page.downloadInBatch([...documents], () => {
      // The user has left the preview.
      if (this.destroyRef.destroyed) return;
      // Cleared before the messages, so the user can try again whether or not documents are
      // missing.
      this.loading.set(false);
      const missing = documents.filter(({ FILE_URL }) => !FILE_URL);
      if (missing.length) {
        const names = missing.map(({ title }) => title).join(', ');
        this.alerts.alert('Presentation', `Not on this device yet, and the server cannot be reached: ${names}`);
      }
      // With one of three documents missing, the message appears and the player starts; with all
      // three missing, only the message appears.
      if (missing.length < documents.length) this.playDocs(flow);
    });
  }

  /**
   * Hands over the whole flow as text, or tells the user when the shell offers no player.
   */
  private playDocs(flow: PresentationFlow): void {
    const player = (window as PlayerWindow).plugins?.PresentationPlayer;
    if (player) player.play([JSON.stringify(flow)]);
    else this.alerts.alert('Presentation', 'This device has no player of presentations.');
  }
}
