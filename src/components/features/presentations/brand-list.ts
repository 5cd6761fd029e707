/*
 * Lets the user choose, order and preview what a presentation contains. On init the offered brands
 * are fetched and merged with the stored selection into one signal, `allBrandList`; the filtered
 * list, the open brand and the select-all state are computed from it. Edits write a new list to
 * that signal through the pure functions of `brands.ts` and mark the component as changed. Nothing
 * is sent to the server here: `setSelection` turns the list into a presentation and emits it,
 * while `editPresentation` opens a preview of the same selection.
 */
import { CdkDrag, CdkDragHandle, CdkDropList, type CdkDragDrop } from '@angular/cdk/drag-drop';
import { CdkScrollable } from '@angular/cdk/scrolling';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
  type TemplateRef,
} from '@angular/core';
import { mdiDragVertical } from '@mdi/js';
import { firstValueFrom } from 'rxjs';
import { hasPages, readOfferedBrands, type Presentation, type PresentationFlow } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage } from '../../dashboards/engine/pictures.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { choosePages } from '../content/choose-contents.ts';
import { BackButtonComponent } from './back-button.ts';
import {
  codeOf,
  createFlow,
  filters,
  getSelectedJson,
  isFixed,
  moveBrand,
  openSelection,
  readPageInfo,
  selectContent,
  selectWhole,
  setPages,
  type Brand,
  type BrandContent,
  type Filter,
} from './brands.ts';
import { PresManagerService } from './pres-manager-service.ts';
import { PresentationPreviewComponent } from './preview.ts';

const fixedBrandMessage = 'Brand is important, cannot be deselected.';
const fixedContentMessage = 'Brand is important, content cannot be deselected.';

/** The brands of a presentation in their order, each with the documents that are shown of it. */
@Component({
  selector: 'brand-list',
  imports: [
    BackButtonComponent,
    CdkDrag,
    CdkDragHandle,
    CdkDropList,
    CdkScrollable,
    IconComponent,
    MessageComponent,
    PictureComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['./pages.css', './documents.css', './brand-list.css'],
  templateUrl: './brand-list.html',
})
export class BrandListComponent implements OnInit {
  readonly presentationDetail = input.required<Presentation>();
  readonly isMobile = input(false);
  readonly onAbort = output<void>();
  readonly onDone = output<Presentation>();

  protected readonly service = inject(PresManagerService);
  private readonly alerts = inject(AlertDialogService);
  private readonly documentsView = viewChild.required<TemplateRef<unknown>>('documents');

  protected readonly handle = mdiDragVertical;
  protected readonly star = getSVGImage('star.svg');
  protected readonly filters = filters;
  protected readonly isFixed = isFixed;

  /** The whole list in the order in which the brands are presented. */
  private readonly allBrandList = signal<readonly Brand[]>([]);
  protected readonly selectedFilter = signal<Filter>('sel1');
  /** The brands that the filter shows. Hidden ones stay a part of the presentation. */
  protected readonly brands = computed(() => {
    const filter = filters.find(({ value }) => value === this.selectedFilter());
    return this.allBrandList().filter(filter?.matches ?? (() => true));
  });
  /**
   * Fixed brands are left out, since the user cannot change them; with no others the result is
   * false. A brand without documents never gets `isAllselected`, so its own `selected` is enough.
   */
  protected readonly isAllSelected = computed(() => {
    const free = this.allBrandList().filter((brand) => !isFixed(brand));
    return (
      free.length > 0 &&
      free.every(({ selected, isAllselected, brandContents }) => selected && (isAllselected || !brandContents.length))
    );
  });
  /**
   * A code and not the brand itself, because each edit replaces the brand object and a kept one
   * would go stale.
   */
  private readonly openCode = signal('');
  /** The brand whose documents are open. */
  protected readonly selectedBrand = computed(() =>
    this.allBrandList().find((brand) => codeOf(brand) === this.openCode()),
  );
  readonly isChanged = signal(false);
  protected readonly isDragging = signal(false);

  protected readonly loading = new Attempt();
  protected readonly loaded = signal(false);

  /** Documents that the user has left out of the preview, by brand and id. */
  private readonly leftOut = signal<ReadonlySet<string>>(new Set());
  /**
   * Kept so that an open preview closes together with this component.
   */
  private preview: OpenOverlay | null = null;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.preview?.close());
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    const presentation = this.presentationDetail();
    const ask = async () => {
      const { brands } = await firstValueFrom(this.service.getPresBrands(presentation));
      // Thrown inside `ask`, so that an answer without brands takes the same way as a failed
      // request.
      if (!brands) throw new Error('The server has sent no brands. Please try again.');
      return openSelection(readOfferedBrands(brands), presentation.presDetail);
    };
    if (await this.loading.load(ask, (brands) => this.allBrandList.set(brands))) this.loaded.set(true);
  }

  private changeBrand(code: string, change: (brand: Brand) => Brand): void {
    this.isChanged.set(true);
    this.allBrandList.update((brands) => brands.map((brand) => (codeOf(brand) === code ? change(brand) : brand)));
  }

  selectAll(): void {
    // Read once before the update, so that all brands get the same value. Brands hidden by the
    // filter change as well.
    const isSelected = !this.isAllSelected();
    this.isChanged.set(true);
    this.allBrandList.update((brands) =>
      brands.map((brand) => (isFixed(brand) ? brand : selectWhole(brand, isSelected))),
    );
  }

  selectBrand(event: Event, brand: Brand): void {
    event.stopPropagation();
    if (isFixed(brand)) return this.rejectClick(event, fixedBrandMessage);
    this.changeBrand(codeOf(brand), () => selectWhole(brand, !brand.selected));
  }

  selectBrandContent(event: Event, { docId, selected }: BrandContent, must_pitch: string): void {
    if (isFixed({ must_pitch })) return this.rejectClick(event, fixedContentMessage);
    // Acts on the open brand. Clearing its last document leaves the brand itself selected, because
    // `selectContent` only ever adds the brand.
    this.changeBrand(this.openCode(), (brand) => selectContent(brand, docId, !selected));
  }

  /** Selects the open brand with all its documents, or none of it. */
  selectContents(event: Event): void {
    const brand = this.selectedBrand();
    if (!brand) return;
    if (isFixed(brand)) return this.rejectClick(event, fixedBrandMessage);
    // Goes by the documents and not by `selected`: with 2 of 3 documents chosen, a click selects
    // all 3, and the next one clears the brand.
    this.changeBrand(codeOf(brand), () => selectWhole(brand, !brand.isAllselected));
  }

  /** Leaves a tick box as it was, and shows the reason. */
  private rejectClick(event: Event, reason: string): void {
    // Cancelling the click makes the browser put the tick back as it was.
    event.preventDefault();
    this.alerts.alert('Presentation', reason);
  }

  onFilterChange(filter: Filter): void {
    this.selectedFilter.set(filter);
  }

  protected drop({ item, currentIndex }: CdkDragDrop<unknown, unknown, Brand>): void {
    this.isDragging.set(false);
    this.move(item.data, currentIndex);
  }
  private move(brand: Brand, targetIndex: number): void {
    // The index counts the rows that the filter shows, so it is turned into a brand before the
    // whole list is changed. With A, B, C, D and B hidden, dropping A at index 1 finds C, and the
    // whole list becomes B, C, A, D. An index outside the rows finds no brand and changes nothing,
    // which also covers the arrow keys at either end.
    const target = this.brands()[targetIndex];
    if (!target || target === brand) return;
    this.isChanged.set(true);
    this.allBrandList.update((brands) => moveBrand(brands, brand, target));
  }
  protected moveByKey(event: KeyboardEvent, brand: Brand, index: number): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Other keys keep their usual effect; only the two arrows are stopped from scrolling the page.
    if (!step) return;
    event.preventDefault();
    const handle = event.target as HTMLElement;
    this.move(brand, index + step);
    // The handle loses the focus when its row is taken out of the page to be moved.
    setTimeout(() => handle.focus());
  }

  protected openContents(brand: Brand): void {
    // Set before the overlay opens, because `selectedBrand` is looked up by this code.
    this.openCode.set(codeOf(brand));
    openOverlay(this.documentsView(), { title: brand.description, size: this.isMobile() ? 'page' : 'box' });
  }

  protected hasPages = ({ docName, docPages = 0 }: BrandContent): boolean => hasPages({ docName, docPages });
  protected pagesOf = (content: BrandContent): string => readPageInfo(content).selectedPages;
  protected async choosePagesOf(content: BrandContent): Promise<void> {
    // Taken before the wait, so that the pages go to this brand even if another one is opened
    // meanwhile.
    const code = this.openCode();
    const { docId, docName, docPages = 0 } = content;
    const chosen = await choosePages({ docId: docId.trim(), docName, docPages }, readPageInfo(content));
    // Without a choice the old pages stay. `setPages` compares ids exactly, so it gets the
    // untrimmed `docId`, unlike the chooser. The document's selection is not touched.
    if (chosen) this.changeBrand(code, (brand) => setPages(brand, docId, chosen));
  }

  protected readonly brokenPicture = getSVGImage('broken-image.svg');

  getSelectedJson(): PresentationFlow['PRES_FLOW'] {
    return getSelectedJson(this.allBrandList());
  }

  /** The presentation with the selection as it stands. */
  getPresentation(): Presentation {
    // A copy, so the parent's object stays as it was. `openSelection` can read this text back when
    // the presentation is opened again.
    return { ...this.presentationDetail(), presDetail: JSON.stringify(createFlow(this.getSelectedJson())) };
  }
  setSelection(): void {
    this.onDone.emit(this.getPresentation());
  }

  editPresentation(): void {
    const selection = this.getSelectedJson();
    // A selected brand may have no selected documents, so the number of brands alone does not tell
    // whether there is anything to preview.
    if (!selection.BRANDS.some(({ DOCS }) => DOCS.length)) {
      this.alerts.alert('Presentation', 'No content selected');
      return;
    }
    // The selection is a snapshot taken at this moment. What the user leaves out is held in this
    // component, so it outlasts the preview, and `getPresentation` does not take it into account.
    this.preview = openOverlay(PresentationPreviewComponent, {
      title: 'Preview',
      size: this.isMobile() ? 'page' : 'box',
      width: '720px',
      inputs: {
        selection,
        isMobile: this.isMobile(),
        leftOut: this.leftOut,
        pictureOf: (docId: string, docType: string) => this.service.setImgUrl(docId, docType),
      },
      outputs: { leftOutChange: (keys: ReadonlySet<string>) => this.leftOut.set(keys) },
    });
  }
}
