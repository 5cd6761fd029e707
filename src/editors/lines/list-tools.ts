import type { RowValues, TransactionRow } from '../../contract/index.ts';
import { DialogPopup, h, Panel, type Widget } from '../../kit/index.ts';
import { createRowFilter, type ObjDetails, type RowFilter, type RowList } from '../../objects/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { asksForSearch, readAutoSearch, type ValueFilter } from './search.ts';

/** Number of rows from which on a list has a search and a filter. */
const manyRows = 10;

/** The tools above the rows of a form: a search, and the filters that the user has. */
export class ListTools extends Panel implements RowList {
  readonly formNo: number;
  private readonly search: ValueFilter;
  private readonly searchBox: HTMLElement;
  private filter: RowFilter | undefined;
  private panel: DialogPopup | undefined;
  private searchText = '';

  readonly startsUnfiltered: boolean;

  /**
   * `redraw` runs when the search or the filter has changed. A list of rows to choose from (`isChoice`) has its search
   * from the start, because it is usually long, and a filter of its own.
   */
  constructor(
    private readonly transaction: OpenTransaction,
    readonly redraw: () => void,
    { placeholder = 'Search', isChoice = false } = {},
  ) {
    super(h('div', { class: 'line-tools' }));
    this.startsUnfiltered = !isChoice;
    const { details, pages } = transaction;
    this.formNo = pages.current.formNo;
    const { scanMetadata = '' } = details.getForm(this.formNo) ?? {};
    this.search = readAutoSearch(scanMetadata);
    this.searchBox = this.createSearchBox(placeholder);
    if (isChoice || asksForSearch(scanMetadata)) this.element.append(this.searchBox);
    void this.addFilter(isChoice ? transaction.selection : transaction);
    this.onDispose(() => this.panel?.dispose());
  }

  get details(): ObjDetails {
    return this.transaction.details;
  }
  get rows(): TransactionRow[] {
    return this.transaction.rows.list();
  }

  /** Whether the search and the filter show a row. The search also looks at `names`, which are no values of the row. */
  keeps(row: TransactionRow, names: RowValues = {}): boolean {
    const { filter, search, searchText } = this;
    const isFound = !searchText || search({ ...row.values, ...names }, searchText);
    return isFound && (filter?.keeps(row) ?? true);
  }
  /** Whether the search or a filter may hide rows. */
  get isFiltered(): boolean {
    return this.searchText !== '' || (this.filter?.isActive ?? false);
  }
  get isSearching(): boolean {
    return this.searchText !== '';
  }

  /** Updates the tools after rows were added or removed. */
  follow(): void {
    const isShort = this.rows.length < manyRows;
    if (!isShort && !this.searchBox.parentElement) this.element.prepend(this.searchBox);
    if (this.filter) this.filter.button.hidden = isShort && !this.filter.isActive;
    this.filter?.onRowsChange();
  }

  /** Adds the user's filter. Its choice is remembered as long as `owner` lives. */
  private async addFilter(owner: object): Promise<void> {
    this.filter = await createRowFilter(this, owner).catch(() => undefined);
    if (!this.filter || this.disposed) return;
    this.filter.button.classList.add('line-filter');
    this.element.append(this.filter.button);
    this.redraw();
  }

  showPanel(panel: Widget | null): void {
    this.panel?.dispose();
    if (!panel) return;
    this.panel = new DialogPopup({ style: 'popupformat entryPopup', glass: 'popupindex' }, false);
    this.panel.add(panel);
    this.panel.show();
  }

  private createSearchBox(placeholder: string): HTMLElement {
    const box = h('input', { type: 'search', class: 'searchboxinput', placeholder, 'aria-label': 'Search the lines' });
    box.addEventListener('input', () => {
      this.searchText = box.value.trim();
      this.redraw();
    });
    return h('div', { class: 'searchboxform line-search' }, box);
  }
}
