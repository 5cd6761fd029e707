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
import { mdiDragVertical, mdiPlay } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import {
  hasPages,
  readOfferedBrands,
  viewerServlet,
  type FlowDocument,
  type Presentation,
  type PresentationFlow,
} from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { page } from '../../core/page.ts';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage, previewOfType } from '../../dashboards/engine/pictures.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { choosePages } from '../content/choose-contents.ts';
import { BackButtonComponent } from './back-button.ts';
import {
  codeOf,
  createFlow,
  deviceFileOf,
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
} from './flow.ts';
import { PresManagerService } from './pres-manager-service.ts';
import { SelectableCardComponent } from './selectable-card.ts';

const fixedBrand = 'Brand is important, cannot be deselected.';
const fixedContent = 'Brand is important, content cannot be deselected.';

/** The native shell's player, which lies over the page. */
interface PlayerWindow {
  plugins?: { PresentationPlayer?: { play(flow: [text: string]): void } };
}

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
    SelectableCardComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['./pages.css', './brand-list.css'],
  templateUrl: './brand-list.html',
})
export class BrandListComponent implements OnInit {
  readonly presentationDetail = input.required<Presentation>();
  readonly isMobile = input(false);
  readonly onAbort = output<void>();
  readonly onDone = output<Presentation>();

  private readonly service = inject(PresManagerService);
  private readonly alerts = inject(AlertDialogService);
  private readonly documentsView = viewChild.required<TemplateRef<unknown>>('documents');
  private readonly editView = viewChild.required<TemplateRef<unknown>>('edit');

  protected readonly icons = { handle: mdiDragVertical, play: mdiPlay };
  protected readonly star = getSVGImage('star.svg');
  protected readonly filters = filters;
  protected readonly isFixed = isFixed;

  /** The whole list in the order in which the brands are presented. */
  private readonly allBrandList = signal<readonly Brand[]>([]);
  protected readonly selectedFilter = signal<Filter>('sel1');
  /** A filter only hides brands. */
  protected readonly brands = computed(() => {
    const filter = filters.find(({ value }) => value === this.selectedFilter());
    return this.allBrandList().filter(filter?.lets ?? (() => true));
  });
  protected readonly isAllSelected = computed(() => {
    const free = this.allBrandList().filter((brand) => !isFixed(brand));
    return (
      free.length > 0 &&
      free.every(({ selected, isAllselected, brandContents }) => selected && (isAllselected || !brandContents.length))
    );
  });
  private readonly openCode = signal('');
  /** The brand whose documents are open. */
  protected readonly selectedBrand = computed(() =>
    this.allBrandList().find((brand) => codeOf(brand) === this.openCode()),
  );
  readonly isChanged = signal(false);
  protected readonly isDragging = signal(false);

  protected readonly loading = signal(true);
  protected readonly loaded = signal(false);
  protected readonly failure = signal('');

  /** Documents that the user has left out of the preview, by brand and id. */
  private readonly leftOut = signal<ReadonlySet<string>>(new Set());
  protected readonly selectedPresentation = computed(() => this.getSelectedPreviewJson());
  private readonly broken = signal<ReadonlySet<string>>(new Set());
  private preview: OpenOverlay | null = null;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.preview?.close());
  }

  ngOnInit(): void {
    this.load();
  }

  protected load(): void {
    this.failure.set('');
    this.loading.set(true);
    this.service.getPresBrands(this.presentationDetail()).subscribe({
      next: ({ brands }) => {
        this.loading.set(false);
        if (!brands) return this.failure.set('The server has sent no brands. Please try again.');
        this.allBrandList.set(openSelection(readOfferedBrands(brands), this.presentationDetail().presDetail));
        this.loaded.set(true);
      },
      error: (error: unknown) => {
        this.loading.set(false);
        this.failure.set(messageOf(error));
      },
    });
  }

  private change(code: string, change: (brand: Brand) => Brand): void {
    this.isChanged.set(true);
    this.allBrandList.update((brands) => brands.map((brand) => (codeOf(brand) === code ? change(brand) : brand)));
  }

  selectAll(): void {
    const isSelected = !this.isAllSelected();
    this.isChanged.set(true);
    this.allBrandList.update((brands) =>
      brands.map((brand) => (isFixed(brand) ? brand : selectWhole(brand, isSelected))),
    );
  }

  selectBrand(event: Event, brand: Brand): void {
    event.stopPropagation();
    if (isFixed(brand)) return this.refuse(event, fixedBrand);
    this.change(codeOf(brand), () => selectWhole(brand, !brand.selected));
  }

  selectBrandContent(event: Event, { docId, selected }: BrandContent, must_pitch: string): void {
    if (isFixed({ must_pitch })) return this.refuse(event, fixedContent);
    this.change(this.openCode(), (brand) => selectContent(brand, docId, !selected));
  }

  /** Selects the open brand with all its documents, or none of it. */
  selectContents(event: Event): void {
    const brand = this.selectedBrand();
    if (!brand) return;
    if (isFixed(brand)) return this.refuse(event, fixedBrand);
    this.change(codeOf(brand), () => selectWhole(brand, !brand.isAllselected));
  }

  /** Leaves a box as it was, and tells the user the reason. */
  private refuse(event: Event, reason: string): void {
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
  private move(brand: Brand, place: number): void {
    const target = this.brands()[place];
    if (!target || target === brand) return;
    this.isChanged.set(true);
    this.allBrandList.update((brands) => moveBrand(brands, brand, target));
  }
  protected moveByKey(event: KeyboardEvent, brand: Brand, place: number): void {
    const steps = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!steps) return;
    event.preventDefault();
    const handle = event.target as HTMLElement;
    this.move(brand, place + steps);
    // The handle loses the focus when its row is taken out of the page to be moved.
    setTimeout(() => handle.focus());
  }

  protected openContents(brand: Brand): void {
    this.openCode.set(codeOf(brand));
    openOverlay(this.documentsView(), { title: brand.description, size: this.isMobile() ? 'page' : 'box' });
  }

  protected hasPages = ({ docName, docPages = 0 }: BrandContent): boolean => hasPages({ docName, docPages });
  protected pagesOf = (content: BrandContent): string => readPageInfo(content).selectedPages;
  protected async choosePagesOf(content: BrandContent): Promise<void> {
    const code = this.openCode();
    const { docId, docName, docPages = 0 } = content;
    const chosen = await choosePages({ docId: docId.trim(), docName, docPages }, readPageInfo(content));
    if (chosen) this.change(code, (brand) => setPages(brand, docId, chosen));
  }

  /** Address of a document's thumbnail. A picture is its own thumbnail. */
  setImgUrl(docId: string, docType: string): string {
    const type = docType.trim();
    if (!/^(png|jpe?g)$/i.test(type)) return previewOfType(type);
    const query = [`ACTION=GET_DOCUMENT&DOC_ID=${encodeURIComponent(docId)}`, `DOC_TYPE=${encodeURIComponent(type)}`];
    const enterprise = encodeURIComponent(this.service.enterprise);
    return `${page.getQVHostURL()}/tarvex/${viewerServlet}?${query.join('&')}&ENTERPRISE=${enterprise}`;
  }
  protected readonly brokenPicture = getSVGImage('broken-image.svg');
  protected isDummyImg = (docId: string): boolean => this.broken().has(docId);
  protected brokenImage(docId: string): void {
    this.broken.update((broken) => new Set(broken).add(docId));
  }

  getSelectedJson(): PresentationFlow['PRES_FLOW'] {
    return getSelectedJson(this.allBrandList());
  }

  /** The presentation with the selection as it stands. */
  getPresentation(): Presentation {
    return { ...this.presentationDetail(), presDetail: JSON.stringify(createFlow(this.getSelectedJson())) };
  }
  setSelection(): void {
    this.onDone.emit(this.getPresentation());
  }

  protected keyOf = (brandCode: string, { DOC_ID }: FlowDocument): string => `${brandCode}_${DOC_ID}`;

  /** The selection, with a mark at each document that the preview shows. Null when no document is selected. */
  private getSelectedPreviewJson(): PresentationFlow['PRES_FLOW'] | null {
    const BRANDS = this.getSelectedJson().BRANDS.map((brand) => ({
      ...brand,
      DOCS: brand.DOCS.map((document) => ({
        ...document,
        PAGE_SELECTED: !this.leftOut().has(this.keyOf(brand.BRAND_CODE, document)),
      })),
    }));
    return BRANDS.some(({ DOCS }) => DOCS.length) ? { BRANDS } : null;
  }
  protected toggleInPreview(key: string): void {
    this.leftOut.update((before) => {
      const leftOut = new Set(before);
      if (!leftOut.delete(key)) leftOut.add(key);
      return leftOut;
    });
  }

  editPresentation(): void {
    if (!this.selectedPresentation()) {
      this.alerts.alert('Presentation', 'No content selected');
      return;
    }
    const size = this.isMobile() ? 'page' : 'box';
    const overlay = openOverlay(this.editView(), { title: 'Preview', size, width: '720px' });
    this.preview = overlay;
    void overlay.closed.then(() => {
      this.preview = null;
      this.loading.set(false);
    });
  }

  /** The flow for the player. Null when the player would show nothing. */
  getPreviewJson(): PresentationFlow | null {
    const BRANDS = (this.selectedPresentation()?.BRANDS ?? [])
      .map((brand) => ({ ...brand, DOCS: brand.DOCS.filter(({ PAGE_SELECTED }) => PAGE_SELECTED) }))
      .filter(({ DOCS }) => DOCS.length);
    return BRANDS.length ? createFlow({ BRANDS }) : null;
  }

  /** Brings the documents to the device, and plays them there. */
  previewPres(): void {
    if (!this.isMobile()) {
      this.alerts.alert('Presentation', 'No Preview Available for Browser');
      return;
    }
    const flow = this.getPreviewJson();
    if (!flow) {
      this.alerts.alert('Presentation', 'No content selected');
      return;
    }
    if (this.loading()) return;
    this.loading.set(true);
    const { preview } = this;
    const documents = flow.PRES_FLOW.BRANDS.flatMap(({ DOCS }) => DOCS).map((document) => ({
      DOC_ID: document.DOC_ID,
      FILE_NAME: deviceFileOf({ docId: document.DOC_ID, docType: document.FILE_TYPE_ATTACH }),
      DOC_TYPE: (document.DOC_TYPE_ATTACH ?? '').trim(),
      title: document.DOC_NAME,
      FILE_URL: '',
    }));
    // The download empties its list, so it gets a copy.
    page.downloadInBatch([...documents], () => {
      // The user has left the preview.
      if (this.preview !== preview) return;
      this.loading.set(false);
      const missing = documents.filter(({ FILE_URL }) => !FILE_URL);
      if (missing.length) {
        const names = missing.map(({ title }) => title).join(', ');
        this.alerts.alert('Presentation', `Not on this device yet, and the server cannot be reached: ${names}`);
      }
      if (missing.length < documents.length) this.playDocs(flow);
    });
  }

  private playDocs(flow: PresentationFlow): void {
    const player = (window as PlayerWindow).plugins?.PresentationPlayer;
    if (player) player.play([JSON.stringify(flow)]);
    else this.alerts.alert('Presentation', 'This device has no player of presentations.');
  }
}
