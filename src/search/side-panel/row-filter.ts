import { mdiFilterOutline } from '@mdi/js';
import type { QuickFilter } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import type { FeedRow, RowFilter, RowList } from '../../objects/index.ts';
import {
  compileSelection,
  countOf,
  defaultsOf,
  keepOffered,
  emptySelection,
  type Selection,
} from '../model/selection.ts';
import type { SettingsStore } from '../model/settings.ts';
import { createTool, showCount } from '../panel/tool.ts';
import { SmartFilterHandler } from './smart-filter.ts';

/** The selections of each owner, by form number. An owner is a feed or a list in an open transaction. */
const selectionsByOwner = new WeakMap<object, Map<number, Selection>>();

/** The smart filter of a list: its button, its panel, and its test of rows. */
export class SmartFilter implements RowFilter {
  readonly button = createTool('Smart Filter', mdiFilterOutline, () => this.open());
  private readonly selections: Map<number, Selection>;
  private panel: SmartFilterHandler | null = null;
  private isSelected: (row: FeedRow) => boolean = () => true;

  /** `tagsOf` returns the tags of a record. It is missing for rows of other forms, which have no tags. */
  constructor(
    private readonly list: RowList,
    owner: object,
    private readonly store: SettingsStore,
    private readonly tagsOf?: (row: FeedRow) => readonly string[],
  ) {
    this.selections = selectionsByOwner.get(owner) ?? new Map<number, Selection>();
    selectionsByOwner.set(owner, this.selections);
  }

  get selection(): Selection {
    return this.selections.get(this.list.formNo) ?? emptySelection;
  }

  private get filters(): QuickFilter[] {
    return this.store.settings.filters.filter(({ formNo }) => formNo === this.list.formNo);
  }

  /** Applies the user's quick filters, after they have been loaded and after each change. */
  refresh(): void {
    const { selections, filters, list } = this;
    this.select(selections.get(list.formNo) ?? (list.startsUnfiltered ? emptySelection : defaultsOf(filters)));
  }

  private select(chosen: Selection): void {
    const { list, filters } = this;
    const selection = keepOffered(chosen, filters);
    this.selections.set(list.formNo, selection);
    showCount(this.button, 'Smart Filter', countOf(selection));
    try {
      this.isSelected = compileSelection(selection, {
        filters,
        columnInfo: list.details.search.columnInfo,
        optionsOf: (column) => list.details.getOptions(list.formNo, column),
        tagsOf: this.tagsOf ?? (() => []),
      });
    } catch (error) {
      tellFailure(error);
    }
    list.redraw();
  }

  get isActive(): boolean {
    return countOf(this.selection) > 0;
  }

  keeps(row: FeedRow): boolean {
    return this.isSelected(row);
  }

  private open(): void {
    const { list, store, selection } = this;
    const closed = () => {
      list.showPanel(null);
      this.button.focus();
    };
    const changed = (changedSelection: Selection) => this.select(changedSelection);
    this.panel = new SmartFilterHandler({ list, store, selection, hasTags: Boolean(this.tagsOf), changed, closed });
    list.showPanel(this.panel);
    this.panel.focus();
  }

  onRowsChange(): void {
    if (this.panel && !this.panel.disposed) this.panel.updateRows();
  }
}
