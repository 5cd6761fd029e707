/*
 * Collects what the user enters for one object and turns it into the query that opens the object's
 * list. `entries` holds the values of the search arguments and `filters` the permanent and built
 * filters; `search` reads both. The filter editor runs in an overlay and hands back a record,
 * which becomes a filter in the list. Input that cannot be used is thrown as an error while the
 * query is built, and `search` shows its message through `fault`, which the next change clears.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { mdiClose, mdiPlus, mdiUpload } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import { valueReaderOf, type FeedArgument, type SearchArgument } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { page } from '../../core/page.ts';
import { LookupFieldComponent } from '../../lookup/lookup-field.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { AddFilterComponent } from './add-filter.ts';
import { CustomFilterComponent } from './custom-filter.ts';
import {
  createFilter,
  getAdvQuery,
  offeredColumns,
  readFilterRecord,
  readPermanentFilter,
  readValues,
  writeFilterRecord,
  type FilterRecord,
  type RemovalRecord,
  type SearchFilter,
} from './filters.ts';
import { SearchMenuService, type SearchObject } from './search-menu-service.ts';
import { openUploadStatus } from './upload-status.ts';
import { SearchValueComponent } from './value-field.ts';

/** The entered value of an argument, with the names of the records that were looked up for it. */
interface Entry {
  /**
   * Typed text, or the keys of looked-up records joined by commas.
   */
  value: string;
  /**
   * Plays no part in the query, which is made from `value` alone.
   */
  names: string;
}
const blank: Entry = { value: '', names: '' };

/** Finds records of one object: by its search arguments, its permanent filters and those that the user builds. */
@Component({
  selector: 'home-page-popuppanel',
  imports: [AddFilterComponent, IconComponent, LookupFieldComponent, SearchValueComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './search-panel.css',
  templateUrl: './search-panel.html',
})
export class HomePagePopupPanelComponent {
  readonly object = input.required<SearchObject>();
  /** Reports that the user wants to search another object. */
  readonly changeObject = output<void>();

  protected readonly icons = { clear: mdiClose, add: mdiPlus, uploads: mdiUpload };
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  /**
   * Read once, when the panel is created, so the opener's pattern must have been handed to the
   * service before.
   */
  protected readonly dateFormat = inject(SearchMenuService).getDateFormat();
  /**
   * Keyed by argument name. It does not depend on `object`, so entries survive when the object is
   * read again.
   */
  protected readonly entries = signal<Readonly<Record<string, Entry>>>({});
  /** When the object is read again, its permanent filters keep what was entered for them, and built filters stay. */
  protected readonly filters = linkedSignal<SearchObject, readonly SearchFilter[]>({
    source: this.object,
    // The server's answer decides which permanent filters exist and in what order; an earlier one
    // is reused only if name and expression are both unchanged. A filter without `savedExpression`
    // was built by the user and is put after them.
    computation: ({ savedFilters }, previous) => {
      const earlierFilters = previous?.value ?? [];
      const isSame = (one: SearchFilter) => (other: SearchFilter) =>
        one.name === other.name && one.savedExpression === other.savedExpression;
      const permanent = savedFilters
        .map(readPermanentFilter)
        .map((filter) => earlierFilters.find(isSame(filter)) ?? filter);
      return [...permanent, ...earlierFilters.filter(({ savedExpression }) => savedExpression === undefined)];
    },
  });
  protected readonly canBuild = computed(() => offeredColumns(this.object().columns).length > 0);
  protected readonly fault = signal('');
  protected readonly isOpening = signal(false);
  /**
   * Set while the filter editor is open.
   */
  private popup: OpenOverlay | null = null;

  protected labelOf({ label, name, required }: SearchArgument): string {
    return (label || name) + (required === 'Y' ? ' *' : '');
  }
  protected entryOf({ name }: SearchArgument): Entry {
    return this.entries()[name] ?? blank;
  }
  /**
   * Typed text comes without names, which drops those of an earlier look-up.
   */
  protected enter({ name }: SearchArgument, value: string, names = ''): void {
    this.fault.set('');
    this.entries.update((entries) => ({ ...entries, [name]: { value, names } }));
  }

  /** Opens the look-up of an argument. */
  protected async openSuggest(argument: SearchArgument): Promise<void> {
    const { name, sqlInput, multiOpt } = argument;
    const several = multiOpt === '1';
    // Splitting an empty value gives one empty text, which `filter(Boolean)` removes, so nothing
    // is marked as chosen.
    const answer = await openLookup({
      object: this.object().objName,
      field: name.toUpperCase(),
      title: argument.label || name,
      several,
      chosen: this.entryOf(argument).value.split(',').filter(Boolean),
      request: { SQL_INPUT: sqlInput },
    });
    // Without an answer the earlier entry stays. Two keys such as C1 and C2 are stored as "C1,C2".
    if (answer) this.enter(argument, answer.keys.join(), answer.value);
  }

  /** Opens the editor for a new filter, or for one that the user has built. */
  protected createPopup(filter?: SearchFilter): void {
    if (this.popup) return;
    const { columns } = this.object();
    let editFilterJson: FilterRecord | null = null;
    if (filter) {
      // The filter's place travels through the editor and returns with the record, where it tells
      // which filter to remove. It is found by identity, so `filter` must be the very object in
      // the list.
      const replaced = { selectedInputFieldIndx: this.filters().indexOf(filter), editselectedFilterName: filter.name };
      editFilterJson = writeFilterRecord(filter.conditions, columns, replaced);
    }
    const popup = openOverlay(CustomFilterComponent, {
      title: filter ? 'Edit filter' : 'Add filter',
      inputs: { editFilterJson, colInfoNodeList: columns, dateFormat: this.dateFormat },
      outputs: {
        onClose: () => void popup.leave(),
        onDone: (record: FilterRecord) => this.onCustFilterDone(record),
        onRemove: (record: RemovalRecord) => this.onRemoveFilterClick(record),
      },
      isForm: true,
    });
    this.popup = popup;
    // Runs however the editor was closed. Without it `createPopup` would open no second editor.
    void popup.closed.then(() => (this.popup = null));
  }

  /** Adds a built filter at the end of the list, and removes the one that it replaces. */
  private onCustFilterDone(record: FilterRecord): void {
    // Comes before any change to the list: a record that cannot be read throws here, and the old
    // filter stays.
    const filter = createFilter(readFilterRecord(record, this.object().columns), record.filterNameArrForExprMap);
    // With filters Hill and Quay, editing Hill into Lane leaves Quay, Lane.
    this.removeSelectedFilterIndex(record.selectedInputFieldIndx);
    this.filters.update((filters) => [...filters, filter]);
    this.popup?.close();
    // The new filter has no element until the next render. The injector is passed because an event
    // handler runs outside an injection context.
    afterNextRender(() => this.element.querySelector('.qv-filter:last-of-type')?.scrollIntoView({ block: 'nearest' }), {
      injector: this.injector,
    });
  }

  private onRemoveFilterClick({ editselectedInputFieldIndx }: RemovalRecord): void {
    this.removeSelectedFilterIndex(editselectedInputFieldIndx);
    this.popup?.close();
  }

  private removeSelectedFilterIndex(index: number | null): void {
    this.fault.set('');
    // For a new filter the index is null, which equals no position, so nothing is removed.
    this.filters.update((filters) => filters.filter((_, at) => at !== index));
  }

  protected changeFilters(filters: readonly SearchFilter[]): void {
    this.fault.set('');
    this.filters.set(filters);
  }

  /** The arguments as the server takes them. Throws, in words for the user, when one is missing or cannot be read. */
  private readArguments(): FeedArgument[] {
    const { searchArguments } = this.object();
    // Yields one result per argument in the same order; the period check below finds its values by
    // that position.
    const feedArguments = searchArguments.map((argument): FeedArgument => {
      const { name, type, required, multiOpt } = argument;
      const value = this.entryOf(argument).value.trim();
      if (!value && required === 'Y') throw new Error(`Please enter value for ${argument.label || name} field.`);
      if (!value) return { name, type, value };
      // With `IN` the commas part several values, while with `=` the text stays one value, so that
      // 1,500 can be read as a single number.
      const operator = multiOpt === '1' ? 'IN' : '=';
      return { name, type, value: readValues(argument, operator, [value], this.dateFormat).join() };
    });
    // Where no argument marks an end of the period, the index is -1 and the result undefined,
    // which skips the check.
    const [from, to] = ['from', 'to'].map(
      (end) => feedArguments[searchArguments.findIndex(({ period }) => period === end)],
    );
    const readDay = valueReaderOf('date', this.dateFormat);
    // Days are compared as read, because as text 02/01/2027 would come before 31/12/2026. Equal
    // days pass, and so does a period with one open end.
    if (from?.value && to?.value && readDay(from.value) > readDay(to.value))
      throw new Error('The last day lies before the first one.');
    return feedArguments;
  }

  /** Scrolls a field that the keyboard has reached out from behind the search button. A pressed field does not move. */
  protected reveal(target: EventTarget | null): void {
    const element = target as HTMLElement;
    if (element.matches(':focus-visible') && !element.closest('.qv-search-end'))
      element.scrollIntoView({ block: 'nearest' });
  }

  /** Opens the object's list with the records that are found. */
  protected async search(event: Event): Promise<void> {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    if (this.isOpening()) return;
    try {
      const { objName, columns } = this.object();
      // Filters are read before arguments, so a missing answer in a filter is reported first. Both
      // can throw, and then no list is opened.
      const query = {
        expression: getAdvQuery(this.filters(), columns, this.dateFormat),
        feedArguments: this.readArguments(),
      };
      this.fault.set('');
      this.isOpening.set(true);
      await page.openList(objName, query);
    } catch (error) {
      this.fault.set(messageOf(error));
    }
    // Reached after success and failure alike, as the error has been caught; otherwise no further
    // search could start.
    this.isOpening.set(false);
  }

  protected getbckGrounJobData(): void {
    openUploadStatus(this.object().objName, this.object().title);
  }
}
