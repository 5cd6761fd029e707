import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { mdiChevronDown, mdiChevronUp } from '@mdi/js';
import { messageOf, whileBusy } from '../../../base/index.ts';
import {
  planObject,
  type PlanStatus,
  type PluginConfig,
  type SalesPlan,
  type TerritoryEntry,
} from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { QVTableComponent } from '../../dashboards/tiles/table/table.ts';
import { DefinedCellTotals, type GroupTotal } from '../../dashboards/tiles/table/totals.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { keysOf } from '../../lookup/pophelp-service.ts';
import { FigureFooterComponent } from './figure-footer.ts';
import { FigureSheet } from './figure-sheet.ts';
import { LookupFieldComponent } from './lookup-field.ts';
import { SellSidePaneComponent } from './side-pane.ts';
import { StockSellService } from './stock-sell-service.ts';
import { UnsavedSheetsComponent } from './unsaved-sheets.ts';
import { followWindow } from './window-size.ts';

const popelpArr = { POS_CODE_DESCR: 'Territory', PRD_CODE_DESCR: 'Period', SP_NAME: 'Sales Person' };
type LookupId = keyof typeof popelpArr;

type Territory = Pick<TerritoryEntry, 'pos_code_descr' | 'stan_code' | 'pos_code' | 'sales_pers' | 'sp_name'>;

const noCriteria = {
  pos_code_descr: '',
  stan_code: '',
  pos_code: '',
  sales_pers: '',
  sp_name: '',
  prd_code: '',
  prd_code_descr: '',
};
type Criteria = typeof noCriteria;

const statusNames: Record<PlanStatus, string> = { '': 'Not submitted', S: 'Submitted', A: 'Approved' };

/** The plan of a territory for a month: its holder fills it in and submits it, managers read it, and it is approved. */
@Component({
  selector: 'sales-planning',
  imports: [
    FigureFooterComponent,
    IconComponent,
    LookupFieldComponent,
    MessageComponent,
    QVTableComponent,
    SellSidePaneComponent,
    UnsavedSheetsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './planning.css',
  templateUrl: './sales-planning.html',
})
export class SalesPlanningComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly icons = { down: mdiChevronDown, up: mdiChevronUp };
  protected readonly titles = popelpArr;
  protected readonly statusNames = statusNames;
  protected readonly size = followWindow();
  private readonly service = inject(StockSellService);
  private readonly dialogs = inject(AlertDialogService);
  private readonly pane = viewChild(SellSidePaneComponent);

  /** What the user has chosen. A plan that is open keeps the criteria that it came by. */
  protected readonly criteria = signal(noCriteria);
  private readonly posCodeLogin = signal('');
  protected readonly isApprover = signal(false);
  protected readonly subordinateData = signal<TerritoryEntry[]>([]);
  protected readonly selectionListControl = signal<TerritoryEntry | null>(null);
  protected readonly isListOpen = signal(true);
  private readonly isSubordinateSelected = signal(false);
  /** The user's own values while he looks at another territory. */
  private oldJsonValues: Territory | null = null;

  /** The criteria show; otherwise the plan does. */
  protected readonly process = signal(true);
  protected readonly isLoading = signal(true);
  protected readonly loadFailure = signal('');
  protected readonly failure = signal('');
  protected readonly missing = signal<Partial<Record<LookupId, string>>>({});
  protected readonly action = signal<'save' | 'submit' | 'approve'>('save');
  protected readonly isPaneOpen = signal(false);
  private isSaving = false;
  protected readonly saved = signal('');

  protected readonly sheet = new FigureSheet<SalesPlan>(planObject);
  protected readonly terrObjStatus = signal<PlanStatus>('');
  protected readonly definedCellTotalJson = signal<Record<string, GroupTotal>>({});
  private readonly isOwn = signal(false);
  protected readonly isEditable = computed(() => this.isOwn() && this.terrObjStatus() === '');
  protected readonly isApproving = computed(() => this.isApprover() && !this.isEditable());
  /** The plan can't be submitted or approved as it is. */
  private readonly statusFlag = computed(() =>
    this.isApproving() ? this.terrObjStatus() !== 'S' : !this.isEditable(),
  );
  protected readonly columns = computed(() => {
    const columns = this.sheet.grid()?.columns ?? [];
    return this.isEditable()
      ? columns
      : columns.map((column) => (column.cell === 'edit' ? { ...column, cell: undefined } : column));
  });

  ngOnInit(): void {
    void this.sheet.load();
    void this.loadDefaults();
  }

  /** Typed figures are on the device; only where it has no room for them they would be lost. */
  isUnsaved = (): boolean => this.sheet.hasUnsaved() && !this.sheet.isKept();

  goBack(): boolean {
    if (this.pane()?.close()) return true;
    if (this.process()) return false;
    this.onCancel();
    return true;
  }

  protected async loadDefaults(): Promise<void> {
    this.isLoading.set(true);
    this.loadFailure.set('');
    try {
      const { is_approver, subordinates, ...own } = await this.service.planDefault();
      this.criteria.set({ ...noCriteria, ...own });
      this.posCodeLogin.set(own.pos_code);
      this.isApprover.set(is_approver === 'Y');
      this.showTerritories(subordinates);
    } catch (error) {
      this.loadFailure.set(messageOf(error));
    }
    this.isLoading.set(false);
  }

  private showTerritories(territories: TerritoryEntry[]): void {
    this.subordinateData.set(territories);
    this.selectionListControl.set(territories[0] ?? null);
  }

  /** Which plans are submitted differs from month to month, and changes while others work. */
  private async reloadTerritories(): Promise<void> {
    if (!this.subordinateData().length) return;
    const { prd_code } = this.criteria();
    try {
      const { subordinates } = await this.service.planDefault(prd_code);
      if (this.criteria().prd_code === prd_code) this.showTerritories(subordinates);
    } catch (error) {
      this.failure.set(`The territories may be out of date. ${messageOf(error)}`);
    }
  }

  protected async openSuggest(fieldId: LookupId): Promise<void> {
    const { pos_code, stan_code, prd_code, pos_code_descr, sp_name } = this.criteria();
    const answer = await openLookup({
      object: planObject,
      field: fieldId,
      title: popelpArr[fieldId],
      values: { pos_code, stan_code, prd_code, pos_code_descr, sp_name },
      request: { EDITOR_ID: '', FORM_NO: '', PKVLAUE: '', EDIT_FLAG: '' },
    });
    const row = answer?.rows[0];
    if (!answer || !row) return;
    this.missing.update((missing) => ({ ...missing, [fieldId]: '' }));
    const { value } = answer;
    const [first = '', second = ''] = keysOf(row.id);
    if (fieldId === 'PRD_CODE_DESCR') {
      this.change({ prd_code: first, prd_code_descr: value });
      await Promise.all([this.onItemChange('prd_code_descr', value, pos_code), this.reloadTerritories()]);
    } else if (fieldId === 'SP_NAME') {
      this.change({ sales_pers: first, sp_name: value });
      await this.onItemChange('sp_name', value, 'null');
    } else {
      this.change({ pos_code_descr: value, stan_code: first, pos_code: second });
      await this.onItemChange('pos_code_descr', value, prd_code);
    }
  }

  private change(values: Partial<Criteria>): void {
    this.criteria.update((criteria) => ({ ...criteria, ...values }));
  }

  /** Fills in what follows from a chosen value, unless that has been changed meanwhile. */
  private async onItemChange(field: keyof Criteria, value: string, extra: string): Promise<void> {
    this.failure.set('');
    try {
      const values = await this.service.itemChange(planObject, field, value, extra);
      if (this.criteria()[field] === value) this.change(values);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
  }

  /** Opens the plan of the chosen territory and month. */
  protected async getStockData(): Promise<void> {
    const criteria = this.criteria();
    this.missing.set({
      POS_CODE_DESCR: criteria.pos_code ? '' : 'Please choose a territory.',
      PRD_CODE_DESCR: criteria.prd_code ? '' : 'Please choose a period.',
    });
    if (!criteria.pos_code || !criteria.prd_code) return;
    await this.openPlan(criteria);
  }

  /** Opens the plan of a territory that the user looks after. One that is refused leaves the form as it is. */
  protected async getAbmSelectedterr(entry: TerritoryEntry): Promise<void> {
    const { pos_code_descr, stan_code, pos_code, sales_pers, sp_name } = entry;
    if (!this.mayOpen(entry)) await this.reloadTerritories();
    if (!this.subordinateData().some((one) => one.pos_code === pos_code && this.mayOpen(one))) {
      this.dialogs.alert('Error', 'Plan not Submitted.');
      return;
    }
    const own = this.criteria();
    if (!(await this.openPlan({ ...own, pos_code_descr, stan_code, pos_code, sales_pers, sp_name }))) return;
    this.oldJsonValues = own;
    this.isSubordinateSelected.set(true);
    this.selectionListControl.set(entry);
  }
  private mayOpen = (entry: TerritoryEntry): boolean => entry.planning_status !== '' || this.isOwnTerritory(entry);
  protected isOwnTerritory = ({ pos_code }: TerritoryEntry): boolean => pos_code === this.posCodeLogin();

  protected async openUnsaved(criteria: Record<string, string>): Promise<void> {
    await this.openPlan({ ...noCriteria, ...criteria });
  }

  private async openPlan(criteria: Criteria): Promise<boolean> {
    if (this.isLoading()) return false;
    this.isLoading.set(true);
    this.failure.set('');
    this.saved.set('');
    try {
      const plan = await whileBusy(async () => {
        await this.service.validate(planObject, 'all_form_validation', JSON.stringify(criteria));
        return this.service.getPlan(criteria);
      });
      this.showPlan(criteria, plan);
      return true;
    } catch (error) {
      this.failure.set(messageOf(error));
      return false;
    } finally {
      this.isLoading.set(false);
    }
  }

  private showPlan(criteria: Criteria, plan: SalesPlan): void {
    const { pos_code, prd_code, pos_code_descr, prd_code_descr } = criteria;
    this.criteria.set(criteria);
    this.terrObjStatus.set(plan.status);
    this.isOwn.set(plan.is_own === 'Y');
    const about = { title: `${pos_code_descr}, ${prd_code_descr}`, criteria: { ...criteria } };
    if (!this.sheet.open(`${pos_code}/${prd_code}`, about, plan, !this.isEditable()))
      this.failure.set('The plan was submitted without the last figures that were typed on this device.');
    const { rows, columns, groups } = this.sheet.grid()!;
    const totals = new DefinedCellTotals(rows, columns, groups, () => {}).groupTotals();
    this.definedCellTotalJson.set(Object.fromEntries(totals.map((total) => [total.GROUP_CODE, total])));
    this.process.set(false);
  }

  protected followTotal(total: GroupTotal): void {
    this.definedCellTotalJson.update((totals) => ({ ...totals, [total.GROUP_CODE]: total }));
  }

  /** Back to the criteria, and to the user's own territory. */
  protected onCancel(): void {
    this.process.set(true);
    this.isPaneOpen.set(false);
    this.failure.set('');
    if (this.isSubordinateSelected()) {
      this.isSubordinateSelected.set(false);
      if (this.oldJsonValues) this.change(this.oldJsonValues);
      this.selectionListControl.set(this.subordinateData()[0] ?? null);
    }
    void this.reloadTerritories();
  }

  protected submitSellsPlan(): void {
    const [name, verb] = this.isApproving() ? (['Approve', 'approve'] as const) : (['Submit', 'submit'] as const);
    if (this.statusFlag()) {
      this.dialogs.alert('Error', `Can not ${name} the plan.`);
      return;
    }
    this.action.set('save');
    this.dialogs.confirm('Confirm', `Are you sure you want to ${name} sales plan?`).subscribe((answer) => {
      if (answer !== 'YES') return;
      this.action.set(verb);
      void this.saveSellsPlan();
    });
  }

  protected save(): void {
    this.action.set('save');
    void this.saveSellsPlan();
  }

  private async saveSellsPlan(): Promise<void> {
    if (this.isSaving) return;
    const [action, criteria] = [this.action(), { ...this.criteria() }];
    this.isSaving = true;
    this.failure.set('');
    this.saved.set('');
    try {
      const status = await whileBusy(
        () =>
          this.sheet.save((figures, reference) =>
            this.service.save(planObject, { criteria, action, figures, force_save: 'N' }, reference),
          ),
        'Saving',
      );
      this.terrObjStatus.set(status);
      this.saved.set(
        { save: 'The plan is saved.', submit: 'The plan is submitted.', approve: 'The plan is approved.' }[action],
      );
    } catch (error) {
      this.failure.set(messageOf(error));
    }
    this.isSaving = false;
  }
}
