import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatSelect, MatSelectModule } from '@angular/material/select';
import { mdiClose, mdiMagnify } from '@mdi/js';
import { messageOf, plainAlert } from '../../../base/index.ts';
import type { ContentRecord, ContentReference, DashboardLink } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { page } from '../../core/page.ts';
import { ContentService } from './content-service.ts';
import { ContentPinComponent } from './pin.ts';
import { ContentSandbox } from './sandbox.ts';

/** The text that `onSearch` emits when a search ends. */
export const searchCanceled = 'search canceled';

const allSeries = 'ALL';
/** Number of series that can be chosen at a time. */
const maxSeries = 2;

/** Returns the tags in the descriptions of documents, such as "#spring". */
const tagsOf = (contents: readonly ContentRecord[]): string[] =>
  [...new Set(contents.flatMap(({ descr }) => descr.match(/#[\p{L}\p{N}_-]+/gu) ?? []))].sort();

/** The filters of a library: a search, the kinds of transactions that documents belong to, and pinned documents. */
@Component({
  selector: 'content-header',
  imports: [ContentPinComponent, IconComponent, MatFormFieldModule, MatSelectModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './header.css',
  template: `
    <div class="qv-content-search">
      <qv-icon [path]="magnify" />
      <input
        #box
        type="text"
        role="searchbox"
        class="qv-field"
        aria-label="Search documents"
        placeholder="Search documents"
        [value]="searchVal()"
        (input)="setValue(box.value)"
        (keyup)="keyEvent($event)"
      />
      @if (searchVal()) {
        <button type="button" class="qv-icon-button" aria-label="Clear the search" (click)="setValue('')">
          <qv-icon [path]="close" />
        </button>
      }
    </div>
    <mat-form-field appearance="outline" subscriptSizing="dynamic">
      <mat-label>Belongs to</mat-label>
      <mat-select #series multiple [value]="selectedChipList()">
        <mat-option [value]="all" (onSelectionChange)="$event.isUserInput && optSelected(all, series)">ALL</mat-option>
        @for (reference of references(); track reference.refSer) {
          <mat-option
            [value]="reference.refSer"
            (onSelectionChange)="$event.isUserInput && optSelected(reference.refSer, series)"
          >
            {{ reference.refSerDescr.replaceAll('_', ' ') || reference.refSer }}
          </mat-option>
        }
      </mat-select>
    </mat-form-field>
    <qv-content-pin pinType="HEADER" />
    <ng-content />
    @if (suggestions().length) {
      <div class="qv-content-tags" role="group" aria-label="Tags">
        @for (tag of suggestions(); track tag) {
          <button type="button" (click)="setValue(tag)">{{ tag }}</button>
        }
      </div>
    }
  `,
})
export class ContentHeaderComponent {
  /** Documents whose tags are suggested. */
  readonly docReferences = input.required<readonly ContentRecord[]>();
  /** Kinds of transactions that documents belong to. */
  readonly references = input.required<readonly ContentReference[]>();
  readonly onSearch = output<string>();

  /** The library's documents, and the events by which its parts tell each other of changes. */
  private readonly library = inject(ContentSandbox);
  /** The filters and the grouping that the user has chosen. */
  private readonly service = inject(ContentService);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');
  protected readonly magnify = mdiMagnify;
  protected readonly close = mdiClose;
  protected readonly all = allSeries;

  protected readonly showPinnedContents = this.service.isPinnedOnly;
  protected readonly isDefaultGroupBy = computed(() => this.service.onGroupByChange() === 'docContent');
  protected readonly selectedChipList = signal<readonly string[]>([]);
  protected readonly searchVal = signal('');
  protected readonly tagArray = computed(() => tagsOf(this.docReferences()));
  /** Tags that contain the typed text. None when the text is a tag itself. */
  protected readonly suggestions = computed(() => {
    const typed = this.searchVal().toLowerCase();
    const tags = this.tagArray().filter((tag) => tag.toLowerCase().includes(typed));
    return typed && !tags.some((tag) => tag.toLowerCase() === typed) ? tags.slice(0, 8) : [];
  });

  /** Entries of the library's menu. The titles of "Show…" and "Group By…" name what the next press does. */
  protected readonly default_obj_links = computed((): DashboardLink[] => [
    this.createLink('Add Document', () => void this.addDocument()),
    this.createLink('Search', () => this.box().nativeElement.focus()),
    this.createLink('Refresh', () => this.library.onContentAttached.next()),
    this.createLink(
      this.showPinnedContents() ? 'Show All' : 'Show Pinned',
      () => this.showPinned(),
      this.showPinnedContents() ? 'tesseliconpin-active' : 'tesseliconpin-inactive',
    ),
    this.createLink(this.isDefaultGroupBy() ? 'Group By Association' : 'Group By Document Type', () =>
      this.changeGroupView(),
    ),
  ]);

  constructor() {
    effect(() => this.library.onLinksCreation.next(this.default_obj_links()));
  }

  /** Makes a link that runs a function of the page, as the type "CL" says. */
  private createLink(LinkTitle: string, handler: () => void, Image = ''): DashboardLink {
    return { LinkType: 'CL', LinkTitle, TargetObject: '', Image, handler };
  }

  /** Chooses a series, or removes it from the chosen ones. "ALL" itself is never chosen, and changes nothing. */
  protected optSelected(option: string, series: MatSelect): void {
    const earlierSeries = this.selectedChipList();
    const chosenSeries = earlierSeries.includes(option)
      ? earlierSeries.filter((one) => one !== option)
      : [...earlierSeries, option];
    const isTooMany = chosenSeries.length > maxSeries && !chosenSeries.includes(allSeries);
    const keptSeries = (isTooMany ? earlierSeries : chosenSeries).filter((one) => one !== allSeries);
    this.selectedChipList.set([...keptSeries]);
    // The list has marked the pressed option by itself, also if it was refused.
    queueMicrotask(() => (series.value = [...keptSeries]));
    if (isTooMany) {
      series.close();
      plainAlert('Cannot select more than two');
    }
    this.service.sortByRefSer(keptSeries);
  }

  protected showPinned(): void {
    this.service.toggleHeaderPinned(!this.showPinnedContents());
  }
  protected changeGroupView(): void {
    this.service.onGroupByChange.set(this.isDefaultGroupBy() ? 'association' : 'docContent');
  }

  protected setValue(text: string): void {
    this.searchVal.set(text);
    this.onSearch.emit(text.trim() || searchCanceled);
  }
  protected keyEvent({ key }: KeyboardEvent): void {
    if (key === 'Escape') this.setValue('');
  }

  private async addDocument(): Promise<void> {
    const caller = { attached: () => this.library.onContentAttached.next() };
    await page.saveDocInContentLibrary(caller, 'attached').catch((error: unknown) => plainAlert(messageOf(error)));
  }
}
