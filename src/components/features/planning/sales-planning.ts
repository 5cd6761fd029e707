import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { mdiChevronDown, mdiChevronUp } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import { planObject, type PlanStatus, type SalesPlan, type TerritoryEntry } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { QVTableComponent } from '../../dashboards/tiles/table/table.ts';
import { DefinedCellTotals, type GroupTotal } from '../../dashboards/tiles/table/totals.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { QVCommonFooterComponent } from './common-footer.ts';
import { FigureCriteriaComponent, type LookupId } from './criteria.ts';
import { FigureForm } from './figure-form.ts';
import { SellSidePaneComponent } from './side-pane.ts';

const popelpArr = { POS_CODE_DESCR: 'Territory', PRD_CODE_DESCR: 'Period', SP_NAME: 'Sales Person' };
type Territory = Pick<TerritoryEntry, 'pos_code_descr' | 'stan_code' | 'pos_code' | 'sales_pers' | 'sp_name'>;

/** The criteria of a plan: `pos_code` and `stan_code` name a territory, `sales_pers` its holder, `prd_code` a month. */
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

const doneWords = { save: 'saved', submit: 'submitted', approve: 'approved' };

/** The plan of a territory for a month: its holder fills it in and submits it, managers read it, and it is approved. */
@Component({
  selector: 'sales-planning',
  imports: [FigureCriteriaComponent, IconComponent, QVCommonFooterComponent, QVTableComponent, SellSidePaneComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './planning.css',
  templateUrl: './sales-planning.html',
})
export class SalesPlanningComponent extends FigureForm<SalesPlan, Criteria> {
  protected readonly icons = { down: mdiChevronDown, up: mdiChevronUp };
  protected readonly titles = signal(popelpArr);
  protected readonly statusNames = statusNames;
  private readonly dialogs = inject(AlertDialogService);
  private readonly pane = viewChild(SellSidePaneComponent);

  /** Code of the user's own territory. */
  private readonly posCodeLogin = signal('');
  protected readonly isApprover = signal(false);
  /** Territories whose plans the user may open, his own first. */
  protected readonly subordinateData = signal<TerritoryEntry[]>([]);
  /** The territory that is marked in their list. */
  protected readonly selectionListControl = signal<TerritoryEntry | null>(null);
  protected readonly isListOpen = signal(true);
  /** True while the plan of another territory is open. */
  private readonly isSubordinateSelected = signal(false);
  /** The user's own values while he looks at another territory. */
  private oldJsonValues: Territory | null = null;

  protected readonly action = signal<'save' | 'submit' | 'approve'>('save');
  protected readonly isPaneOpen = signal(false);
  /** Status of the open plan: "S" submitted, "A" approved, empty while it is worked on. */
  protected readonly terrObjStatus = signal<PlanStatus>('');
  /** Totals of the open plan, by item group. */
  protected readonly definedCellTotalJson = signal<Record<string, GroupTotal>>({});
  /** True if the user holds the territory, and may fill in its plan. */
  private readonly isOwn = signal(false);
  protected readonly isEditable = computed(() => this.isOwn() && this.terrObjStatus() === '');
  protected readonly isApproving = computed(() => this.isApprover() && !this.isEditable());
  /** True when the plan can't be submitted or approved in its present state. */
  private readonly statusFlag = computed(() =>
    this.isApproving() ? this.terrObjStatus() !== 'S' : !this.isEditable(),
  );
  protected readonly columns = computed(() => {
    const columns = this.sheet.grid()?.columns ?? [];
    return this.isEditable()
      ? columns
      : columns.map((column) => (column.cell === 'edit' ? { ...column, cell: undefined } : column));
  });

  constructor() {
    super(planObject, noCriteria);
  }

  override goBack(): boolean {
    return this.pane()?.close() || super.goBack();
  }

  protected async itmDefault(): Promise<void> {
    const { is_approver, subordinates, ...own } = await this.service.planDefault();
    this.criteria.set({ ...noCriteria, ...own });
    this.posCodeLogin.set(own.pos_code);
    this.isApprover.set(is_approver === 'Y');
    this.showTerritories(subordinates);
  }

  private showTerritories(territories: TerritoryEntry[]): void {
    this.subordinateData.set(territories);
    this.selectionListControl.set(territories[0] ?? null);
  }

  /**
   * Loads the territories again. The state of their plans differs from month to month, and changes while others work.
   */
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

  async openSuggest(fieldId: LookupId): Promise<void> {
    const { pos_code, stan_code, prd_code, pos_code_descr, sp_name } = this.criteria();
    const values = { pos_code, stan_code, prd_code, pos_code_descr, sp_name };
    const chosen = await this.lookUp(fieldId, values);
    if (!chosen) return;
    const { value } = chosen;
    const [first = '', second = ''] = chosen.keys;
    if (fieldId === 'PRD_CODE_DESCR') {
      this.change({ prd_code: first, prd_code_descr: value });
      await Promise.all([this.onItemChange('prd_code_descr', value, pos_code), this.reloadTerritories()]);
    } else if (fieldId === 'SP_NAME') {
      this.change({ sales_pers: first, sp_name: value });
      await this.onItemChange('sp_name', value);
    } else {
      this.change({ pos_code_descr: value, stan_code: first, pos_code: second });
      await this.onItemChange('pos_code_descr', value, prd_code);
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

  /** Opens the plan of a territory that the user looks after. A refused one leaves the form as it is. */
  protected async getAbmSelectedterr(entry: TerritoryEntry): Promise<void> {
    const { pos_code_descr, stan_code, pos_code, sales_pers, sp_name } = entry;
    if (!this.mayOpen(entry)) await this.reloadTerritories();
    if (!this.subordinateData().some((one) => one.pos_code === pos_code && this.mayOpen(one))) {
      this.dialogs.alert('Error', 'Plan not Submitted.');
      return;
    }
    const ownCriteria = this.criteria();
    if (!(await this.openPlan({ ...ownCriteria, pos_code_descr, stan_code, pos_code, sales_pers, sp_name }))) return;
    this.oldJsonValues = ownCriteria;
    this.isSubordinateSelected.set(true);
    this.selectionListControl.set(entry);
  }
  private mayOpen = (entry: TerritoryEntry): boolean => entry.planning_status !== '' || this.isOwnTerritory(entry);
  protected isOwnTerritory = ({ pos_code }: TerritoryEntry): boolean => pos_code === this.posCodeLogin();

  async openUnsaved(criteria: Record<string, string>): Promise<void> {
    await this.openPlan({ ...noCriteria, ...criteria });
  }

  private openPlan(criteria: Criteria): Promise<boolean> {
    const loadGrid = async () => {
      await this.service.validate(planObject, 'all_form_validation', JSON.stringify(criteria));
      return this.service.getPlan(criteria);
    };
    return this.openGrid(loadGrid, (plan) => this.showPlan(criteria, plan));
  }

  private showPlan(criteria: Criteria, plan: SalesPlan): void {
    const { pos_code, prd_code, pos_code_descr, prd_code_descr } = criteria;
    this.criteria.set(criteria);
    this.terrObjStatus.set(plan.status || '');
    this.isOwn.set(plan.is_own === 'Y');
    const about = { title: `${pos_code_descr}, ${prd_code_descr}`, criteria: { ...criteria } };
    if (!this.sheet.open(`${pos_code}/${prd_code}`, about, plan, !this.isEditable()))
      this.failure.set('The plan was submitted without the last figures that were typed on this device.');
    const { rows, columns, groups } = this.sheet.grid()!;
    const totals = new DefinedCellTotals(rows, columns, groups, () => {}).groupTotals();
    this.definedCellTotalJson.set(Object.fromEntries(totals.map((total) => [total.GROUP_CODE, total])));
  }

  protected followTotal(total: GroupTotal): void {
    this.definedCellTotalJson.update((totals) => ({ ...totals, [total.GROUP_CODE]: total }));
  }

  /** Goes back to the criteria, and to the user's own territory. */
  override onCancel(): void {
    super.onCancel();
    this.isPaneOpen.set(false);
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
    const action = this.action();
    const saved = await this.saveFigures({ ...this.criteria() }, action, `The plan is ${doneWords[action]}.`);
    if (saved?.status !== undefined) this.terrObjStatus.set(saved.status);
  }
}
