import { mdiFilterOutline } from '@mdi/js';
import type { QuickFilter } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import type { FeedRow, RowFilter, RowList } from '../../objects/index.ts';
import { compileSelection, countOf, defaultsOf, keepOffered, nothing, type Selection } from '../model/selection.ts';
import type { SettingsStore } from '../model/settings.ts';
import { createTool, showCount } from '../panel/tool.ts';
import { SmartFilterHandler } from './smart-filter.ts';

/** The selections by form, kept as long as their owner lives. */
const remembered = new WeakMap<object, Map<number, Selection>>();

/** The smart filter of a list: its button, its panel, and its test for rows. */
export class SmartFilter implements RowFilter {
  readonly button = createTool('Smart Filter', mdiFilterOutline, () => this.open());
  private readonly choices: Map<number, Selection>;
  private panel: SmartFilterHandler | null = null;
  private fits: (row: FeedRow) => boolean = () => true;

  /** `tagsOf` returns the tags of a record; rows of other forms have none. */
  constructor(
    private readonly list: RowList,
    owner: object,
    private readonly store: SettingsStore,
    private readonly tagsOf?: (row: FeedRow) => readonly string[],
  ) {
    this.choices = remembered.get(owner) ?? new Map<number, Selection>();
    remembered.set(owner, this.choices);
  }

  get selection(): Selection {
    return this.choices.get(this.list.formNo) ?? nothing;
  }

  private get filters(): QuickFilter[] {
    return this.store.settings.filters.filter(({ formNo }) => formNo === this.list.formNo);
  }

  /** Applies the user's quick filters, after they have been loaded and after each change. */
  refresh(): void {
    const { choices, filters, list } = this;
    this.select(choices.get(list.formNo) ?? (list.beginsWhole ? nothing : defaultsOf(filters)));
  }

  private select(chosen: Selection): void {
    const { list, filters } = this;
    const selection = keepOffered(chosen, filters);
    this.choices.set(list.formNo, selection);
    showCount(this.button, 'Smart Filter', countOf(selection));
    try {
      this.fits = compileSelection(selection, {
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
    return this.fits(row);
  }

  private open(): void {
    const { list, store, selection } = this;
    const closed = () => {
      list.showPanel(null);
      this.button.focus();
    };
    const changed = (now: Selection) => this.select(now);
    this.panel = new SmartFilterHandler({ list, store, selection, hasTags: Boolean(this.tagsOf), changed, closed });
    list.showPanel(this.panel);
    this.panel.focus();
  }

  follow(): void {
    if (this.panel && !this.panel.disposed) this.panel.follow();
  }
}
