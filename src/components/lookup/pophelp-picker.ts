import { ScrollingModule } from '@angular/cdk/scrolling';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';
import { mdiClose } from '@mdi/js';
import { matchingRows, type LookupRequest } from '../../contract/index.ts';
import { Attempt } from '../core/attempt.ts';
import { IconComponent } from '../core/icon.ts';
import { MessageComponent } from '../core/message.ts';
import { isBrowserPage } from '../core/page.ts';
import { textScale } from '../core/text-size.ts';
import { QVCheckboxComponent } from '../kit/selection.ts';
import { QVClearInputComponent } from '../kit/texts.ts';
import {
  leavesOf,
  QVTreeviewComponent,
  treeOf,
  valueColumnOf,
  type TreeItem,
  type TreeLayout,
} from '../kit/treeview.ts';
import { fillTemplate, keyOf, keysOf, nameOf, PophelpService, type LookupRow } from './pophelp-service.ts';

/** A row that has a template. */
@Component({
  selector: 'pophelp-layout-display',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<span [innerHTML]="parsedHTML()"></span>`,
})
export class PophelpLayoutDisplayComponent {
  readonly jSon = input.required<LookupRow>();
  readonly template = input.required<string>();
  protected readonly parsedHTML = computed(() => fillTemplate(this.template(), this.jSon()));
}

type Mode = 'single' | 'multiple' | 'plain' | 'none';

/**
 * Reads `multi_opt`. With "0" the user picks one row, and with "1" several, by "Select All" too. No text and greater
 * numbers show a plain list, anything else shows none.
 */
function modeOf(option: string): Mode {
  if (option === '0') return 'single';
  if (option === '1') return 'multiple';
  return option === '' || Number(option) > 1 ? 'plain' : 'none';
}

/** Lists the rows of a look-up, and hands over those that the user picks. */
@Component({
  selector: 'pophelp-picker',
  imports: [
    IconComponent,
    MessageComponent,
    PophelpLayoutDisplayComponent,
    QVCheckboxComponent,
    QVClearInputComponent,
    QVTreeviewComponent,
    ScrollingModule,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(keyup)': 'onkeyupHandler($event)' },
  templateUrl: './pophelp-picker.html',
  styleUrl: './pophelp-picker.css',
})
export class PophelpPickerComponent {
  readonly request = input.required<LookupRequest>();
  /** The text that the user has typed so far. The search begins with it. */
  readonly typed = input('');
  readonly title = input('');
  /** "datatree" is a tree; "vxqlayout" hands over all rows as soon as they are chosen together. */
  readonly layoutTemplName = input('simple');
  readonly multi_opt = input('');
  /** Keys that are chosen already. */
  readonly filterValue = input<string[]>([]);
  /** Template of a row, where its name and key are not enough; for a tree, also its columns. */
  readonly layout = input<string | TreeLayout>('');
  readonly showHeader = input(true);
  readonly showFooter = input(true);
  readonly showSearch = input(false);
  /** Asks the server also for rows that the device has. */
  readonly refreshData = input(false);
  /** The picked value: the text that shows, and the one that is stored. */
  readonly onSelect = output<{ display: string; value: string }>();
  readonly onDblClick = output<LookupRow>();
  readonly onSelectPophelpDetails = output<LookupRow[]>();
  readonly onClose = output<void>();
  readonly onResultEmpty = output<void>();

  protected readonly isMobile = !isBrowserPage();
  protected readonly clear = mdiClose;
  /** Room for two lines of a long name. */
  protected readonly rowHeight = Math.max(52, Math.round(40 * textScale()));
  protected readonly nameOf = nameOf;
  protected readonly keysOf = keysOf;
  private readonly pophelpService = inject(PophelpService);
  protected readonly mode = computed(() => modeOf(this.multi_opt()));
  protected readonly pophelpData = signal<LookupRow[]>([]);
  protected readonly loading = new Attempt();
  protected readonly searchValue = linkedSignal(() => this.typed());
  /**
   * The text by which the server narrows the rows: the one from the field, while the search still begins with it. Any
   * other search needs all rows.
   */
  private readonly serverText = computed(() => (this.searchValue().startsWith(this.typed()) ? this.typed() : ''));
  protected readonly selPophelpDetails = linkedSignal<LookupRequest, readonly LookupRow[]>({
    source: this.request,
    computation: () => [],
  });
  private readonly columns = computed(() => [...new Set(this.pophelpData().flatMap((row) => Object.keys(row)))]);
  protected readonly listed = computed(() => matchingRows(this.pophelpData(), this.searchValue(), this.columns()));
  protected readonly rowLayout = computed(() => {
    const layout = this.layout();
    return typeof layout === 'string' ? layout : '';
  });
  protected readonly isTreeLayOut = computed(() => this.layoutTemplName() === 'datatree');
  protected readonly treeLayout = computed((): TreeLayout => {
    const layout = this.layout();
    return typeof layout === 'string' ? { value: 'id', template: layout } : layout;
  });
  protected readonly treeItems = computed(() => treeOf(this.listed(), this.treeLayout()));
  protected readonly treeValues = computed(() => this.selPophelpDetails().map(this.treeValueOf));
  private readonly treeValueOf = (row: LookupRow) => row[valueColumnOf(this.treeLayout())] ?? row.id;
  protected readonly isAllChecked = computed(
    () => this.listed().length > 0 && this.listed().every((row) => this.isChosen(row)),
  );
  protected readonly isIndeterminate = computed(
    () => !this.isAllChecked() && this.listed().some((row) => this.isChosen(row)),
  );
  /** A choice of several rows may be empty, but before any rows have come, "Done" would drop an earlier choice. */
  protected readonly canSubmit = computed(() => {
    const mayBeEmpty = this.mode() === 'multiple' || this.isTreeLayOut();
    return this.selPophelpDetails().length > 0 || (mayBeEmpty && this.pophelpData().length > 0);
  });
  /** Id of the row that was tapped last. */
  private selectedVal = '';
  /** Number of taps on the same row, one after another. */
  private count = 0;
  /** Keys of chosen rows that have not been loaded yet. */
  private readonly pendingKeys = linkedSignal(() => new Set(this.filterValue()));

  constructor() {
    effect(() => {
      const [request, typed, refresh] = [this.request(), this.serverText(), this.refreshData()];
      untracked(() => void this.load(request, typed, refresh));
    });
  }

  protected async load(request = this.request(), typed = this.serverText(), refresh = true): Promise<void> {
    const ask = () => this.pophelpService.load(request, typed, refresh);
    await this.loading.load(ask, (rows) => {
      this.pophelpData.set(rows);
      this.keepChosen(rows);
      if (!rows.length) this.onResultEmpty.emit();
    });
  }

  /** Keeps the choice when other rows are loaded. The chosen ones among them replace their earlier versions. */
  private keepChosen(rows: LookupRow[]): void {
    const chosenIds = new Set(this.selPophelpDetails().map(({ id }) => id));
    const newIds = new Set(rows.map(({ id }) => id));
    const others = this.selPophelpDetails().filter(({ id }) => !newIds.has(id));
    const isChosen = ({ id }: LookupRow) => this.pendingKeys().delete(keyOf(id)) || chosenIds.has(id);
    this.selPophelpDetails.set([...others, ...rows.filter(isChosen)]);
  }

  protected isChosen = (row: LookupRow): boolean => this.selPophelpDetails().includes(row);

  /** Chooses a row. A second tap on the same row hands it over. */
  protected choose(row: LookupRow): void {
    if (this.mode() === 'multiple')
      return this.selPophelpDetails.update((rows) =>
        rows.includes(row) ? rows.filter((one) => one !== row) : [...rows, row],
      );
    this.count = this.selectedVal === row.id ? this.count + 1 : 1;
    this.selectedVal = row.id;
    this.selPophelpDetails.set([row]);
    this.submitOnDoubleClick();
  }

  submitOnDoubleClick(): void {
    if (this.count !== 2) return;
    this.count = 0;
    const row = this.pophelpData().find(({ id }) => id.trim() === this.selectedVal.trim());
    this.selPophelpDetails.set(row ? [row] : []);
    if (row) this.onDblClick.emit(row);
    this.submitSelection();
  }

  /**
   * Chooses the rows that are checked in the tree, which tells only the lowest ones. A row above them is chosen once
   * all rows below it are, also those that the search hides, and is given up with the first of them.
   */
  valueSelected(values: string[]): void {
    const all = this.pophelpData();
    const before = new Set(this.selPophelpDetails());
    const chosen = new Set(before);
    const rowsBelow = (item: TreeItem) => leavesOf(item).map(({ itemData }) => itemData as LookupRow);
    for (const row of this.treeItems().flatMap(rowsBelow))
      if (values.includes(this.treeValueOf(row))) chosen.add(row);
      else chosen.delete(row);
    const updateAbove = (item: TreeItem): void => {
      if (!item.children?.length) return;
      item.children.forEach(updateAbove);
      const [wasWhole, isWhole] = [before, chosen].map((rows) => rowsBelow(item).every((row) => rows.has(row)));
      if (isWhole && !wasWhole) chosen.add(item.itemData as LookupRow);
      else if (wasWhole && !isWhole) chosen.delete(item.itemData as LookupRow);
    };
    treeOf(all, this.treeLayout()).forEach(updateAbove);
    const others = [...before].filter((row) => !all.includes(row));
    this.selPophelpDetails.set([...others, ...all.filter((row) => chosen.has(row))]);
  }

  selectAll(): void {
    const listed = this.listed();
    const others = this.selPophelpDetails().filter((row) => !listed.includes(row));
    this.selPophelpDetails.set(this.isAllChecked() ? others : [...others, ...listed]);
    if (this.layoutTemplName() === 'vxqlayout') this.submitSelection();
  }

  submitSelection(): void {
    const rows = [...this.selPophelpDetails()];
    const value = rows.map(({ id }) => id).join(', ');
    this.onSelect.emit({ display: rows.map(({ id }) => nameOf(id)).join(', '), value });
    this.onSelectPophelpDetails.emit(rows);
  }

  /** Up and Down lead through the rows. */
  protected onkeyupHandler({ key, target }: KeyboardEvent): void {
    if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
    const row = (target as Element).closest('.qv-lookup-row');
    const next = key === 'ArrowUp' ? row?.previousElementSibling : row?.nextElementSibling;
    (next as HTMLElement | null | undefined)?.focus();
    next?.scrollIntoView({ block: 'nearest' });
  }
}
