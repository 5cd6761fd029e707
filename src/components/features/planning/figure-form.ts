import {
  computed,
  Directive,
  inject,
  input,
  output,
  signal,
  type OnInit,
  type Signal,
  type WritableSignal,
} from '@angular/core';
import { messageOf, whileBusy } from '../../../base/index.ts';
import type { planObject, PlanningGrid, PluginConfig, SavedFigures, stockObject } from '../../../contract/index.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { whileSaving } from '../../core/server.ts';
import type { CellChange } from '../../dashboards/tiles/table/table.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { keysOf } from '../../lookup/pophelp-service.ts';
import type { CriteriaField, LookupId } from './criteria.ts';
import { FigureSheet } from './figure-sheet.ts';
import { StockSellService, type SavedSheet } from './stock-sell-service.ts';
import { followWindow } from './window-size.ts';

const lookupIds: LookupId[] = ['POS_CODE_DESCR', 'PRD_CODE_DESCR', 'SP_NAME'];

/** The members of a form that its parts use, whatever its grid and criteria are. */
export type AnyFigureForm = Pick<
  FigureForm<PlanningGrid, Record<string, string>>,
  | 'fields'
  | 'failure'
  | 'isLoading'
  | 'loadDefaults'
  | 'loadFailure'
  | 'onCancel'
  | 'openSuggest'
  | 'openUnsaved'
  | 'refusedEntry'
  | 'savedMessage'
  | 'sheet'
  | 'size'
>;

/** A form in two steps: criteria by look-ups, and then the grid for them, whose figures the user types and saves. */
@Directive()
export abstract class FigureForm<Grid extends PlanningGrid, Criteria extends Record<string, string>>
  implements OnInit, PluginComponent
{
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly service = inject(StockSellService);
  readonly size = followWindow();
  /** The criteria that the user has chosen. An open grid keeps those that it was loaded with. */
  protected readonly criteria: WritableSignal<Criteria>;
  readonly sheet: FigureSheet<Grid>;
  /** True while the criteria show, false while the grid does. */
  protected readonly process = signal(true);
  readonly isLoading = signal(true);
  readonly loadFailure = signal('');
  readonly failure = signal('');
  readonly savedMessage = signal('');
  /** Entries that the grid has not taken, the last one of each cell. They stay until their cells get figures. */
  private readonly refusedEntries = signal<CellChange[]>([]);
  readonly refusedEntry = computed(() => this.refusedEntries().at(-1));
  /** Messages for missing values, by field. */
  protected readonly missing = signal<Partial<Record<LookupId, string>>>({});
  /** Titles of the look-ups. */
  protected abstract readonly titles: Signal<Record<LookupId, string>>;
  readonly fields = computed(() =>
    lookupIds.map((id): CriteriaField => {
      const value = this.criteria()[id.toLowerCase()] ?? '';
      return { id, label: this.titles()[id], value, fault: this.missing()[id] ?? '' };
    }),
  );
  private isOpening = false;
  private isSaving = false;
  /** Ends when the first values of the form are there, or could not be loaded. */
  private defaults = Promise.resolve();

  constructor(
    private readonly object: typeof planObject | typeof stockObject,
    noCriteria: Criteria,
  ) {
    this.criteria = signal(noCriteria);
    this.sheet = new FigureSheet(object);
  }

  ngOnInit(): void {
    void this.sheet.load();
    void this.loadDefaults();
  }

  /** Whether typed figures would be lost. The device keeps them, unless it has no room. */
  isUnsaved = (): boolean => this.sheet.hasUnsaved() && !this.sheet.isKept();

  goBack(): boolean {
    if (this.process()) return false;
    this.onCancel();
    return true;
  }

  protected enter(change: CellChange): void {
    this.sheet.enter(change);
    this.refusedEntries.update((entries) => [
      ...entries.filter(({ row, column }) => row !== change.row || column !== change.column),
      ...(change.refusal ? [change] : []),
    ]);
  }

  /** Goes back to the criteria. */
  onCancel(): void {
    this.process.set(true);
    this.refusedEntries.set([]);
    this.failure.set('');
  }

  /** Fills in the first values of the form. */
  protected abstract itmDefault(): Promise<void>;
  /** Lets the user choose the value of a field. */
  abstract openSuggest(fieldId: LookupId): Promise<void>;
  /** Opens a grid with unsaved figures by the criteria that it was loaded with. */
  abstract openUnsaved(criteria: Record<string, string>): Promise<void>;

  loadDefaults(): Promise<void> {
    return (this.defaults = this.fillIn());
  }
  private async fillIn(): Promise<void> {
    this.isLoading.set(true);
    this.loadFailure.set('');
    try {
      await this.itmDefault();
    } catch (error) {
      this.loadFailure.set(messageOf(error));
    }
    this.isLoading.set(false);
  }

  protected change(values: Partial<Criteria>): void {
    this.criteria.update((criteria) => ({ ...criteria, ...values }));
  }

  /** Name and keys of the record that the user picks for a field. Null when he picks none. */
  protected async lookUp(
    fieldId: LookupId,
    values: Record<string, string>,
  ): Promise<{ value: string; keys: string[] } | null> {
    const request = { EDITOR_ID: '', FORM_NO: '', PKVLAUE: '', EDIT_FLAG: '' };
    const answer = await openLookup({
      object: this.object,
      field: fieldId,
      title: this.titles()[fieldId],
      values,
      request,
    });
    const row = answer?.rows[0];
    if (!answer || !row) return null;
    this.missing.update((missing) => ({ ...missing, [fieldId]: '' }));
    return { value: answer.value, keys: keysOf(row.id) };
  }

  /**
   * Fills in the values that depend on a chosen one, unless that was changed meanwhile. `extra` is a further code that
   * they depend on; "null" stands for none.
   */
  protected async onItemChange(field: keyof Criteria & string, value: string, extra = 'null'): Promise<void> {
    this.failure.set('');
    try {
      // The server expects the code of a party under the name "sp_name".
      const name = field === 'sc_code' ? 'sp_name' : field;
      const values = await this.service.itemChange(this.object, name, value, extra);
      if (this.criteria()[field] === value) this.change(values as Partial<Criteria>);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
  }

  /** Shows the grid that the server answers. False when it refuses or fails: then the form stays as it is. */
  protected async openGrid(loadGrid: () => Promise<Grid>, showGrid: (grid: Grid) => void): Promise<boolean> {
    if (this.isOpening) return false;
    this.isOpening = true;
    this.failure.set('');
    this.savedMessage.set('');
    try {
      const grid = await whileBusy(async () => {
        // The first values may come after the press on a grid with unsaved figures. They would replace its criteria.
        await this.defaults;
        this.isLoading.set(true);
        await this.sheet.load();
        return loadGrid();
      });
      showGrid(grid);
      if (this.service.isCopy(grid) && !this.failure())
        this.failure.set('The server cannot be reached. The figures are as you last saw them.');
      this.process.set(false);
      return true;
    } catch (error) {
      this.failure.set(messageOf(error));
      return false;
    } finally {
      this.isOpening = false;
      this.isLoading.set(false);
    }
  }

  /** Sends the typed figures, and shows the result. Null when the server has not taken them. */
  protected async saveFigures(
    criteria: Record<string, string>,
    action: SavedFigures['action'],
    success: string,
  ): Promise<SavedSheet | null> {
    if (this.isSaving) return null;
    this.isSaving = true;
    this.failure.set('');
    this.savedMessage.set('');
    try {
      const saved = await whileSaving((signal) =>
        this.sheet.save((figures, reference) =>
          this.service.save(this.object, { criteria, action, figures, force_save: 'N' }, reference, signal),
        ),
      );
      this.savedMessage.set(saved.sentence || success);
      // A submitted grid takes no more figures.
      if (action !== 'save') this.refusedEntries.set([]);
      return saved;
    } catch (error) {
      this.failure.set(messageOf(error));
      return null;
    } finally {
      this.isSaving = false;
    }
  }
}
