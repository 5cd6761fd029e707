import { completeRecord } from './records.ts';
import type { DashboardRow, TableColumn } from './component-dashboards.ts';

/**
 * Sales plans of territories, and the stock of parties. All requests go to `planningServlet` with an `ACTION` and the
 * `OBJ_NAME` of the form. Settled:
 *
 * - "ITEM_DEFAULT" answers the values that a form begins with: `PlanDefaults` or `StockDefaults`.
 * - "ITEM_CHANGE" answers the values that depend on a chosen one: `FIELD`, its `VALUE`, and `EXTRA` with a further
 *   code.
 * - "VALIDATION" checks the criteria, which travel in `DATA` as JSON. It answers `{}`, or why it refuses.
 * - "GET_PLAN" and "GET_STOCK" answer the grid for these criteria.
 * - "SAVE_PLAN" and "SAVE_STOCK" are POSTs of a `SavedFigures`. They answer the new status, or why they refuse. A save
 *   that comes again under the same `randomStr` counts once.
 */
export const planningServlet = 'SellPlanningServlet';
export const planObject = 'sell_planning';
export const stockObject = 'stk_sell_in_out';

/** "S" submitted, "A" approved, empty while it is worked on. */
export type PlanStatus = '' | 'S' | 'A';

/** A territory with the person who holds it. */
export interface TerritoryEntry {
  /** Name and codes of the territory. */
  pos_code_descr: string;
  stan_code: string;
  pos_code: string;
  /** "Y": the holder is a manager. */
  is_mgr: string;
  /** Code and name of the holder. */
  sales_pers: string;
  sp_name: string;
  planning_status: PlanStatus;
}

/** First values of the form for a sales plan: the user's own territory, and the period. */
export interface PlanDefaults extends Omit<TerritoryEntry, 'planning_status'> {
  /** The period: "202701", and its name. */
  prd_code: string;
  prd_code_descr: string;
  /** "Y": the user approves plans. */
  is_approver: string;
  /** Territories whose plans the user may open, his own first. `planning_status` is that of the period asked for. */
  subordinates: TerritoryEntry[];
}

const blankTerritory: TerritoryEntry = {
  pos_code_descr: '',
  stan_code: '',
  pos_code: '',
  is_mgr: '',
  sales_pers: '',
  sp_name: '',
  planning_status: '',
};
/** Completes values that the server may leave out where they are empty. */
export const readPlanDefaults = (answer: Partial<PlanDefaults>): PlanDefaults =>
  completeRecord(
    { ...blankTerritory, prd_code: '', prd_code_descr: '', is_approver: '', subordinates: [blankTerritory] },
    answer,
  );

/** First values of the form for the stock of a party. */
export interface StockDefaults {
  prd_code: string;
  prd_code_descr: string;
  chg_date: string;
  chg_user: string;
  chg_term: string;
  pos_code: string;
  stan_code: string;
  pos_code_descr: string;
  /** Name that the business has for a party. */
  cust_name_label: string;
}

/** A grid in which figures are typed. Its last four rows are totals of the two groups of rows. */
export interface PlanningGrid {
  columns: TableColumn[];
  /** `ROW_ID` names a row, `LABEL` its group. */
  rows: DashboardRow[];
  groups: [first: string, second: string];
}

/** The sales plan of a territory for a period. */
export interface SalesPlan extends PlanningGrid {
  status: PlanStatus;
  /** "Y": the user holds the territory, and may fill the plan in. */
  is_own: string;
  /** Sell-out by item group, with what the saved plan holds for the month. */
  sellOut: DashboardRow[];
}

/** The stock of a party in a period. */
export interface StockSheet extends PlanningGrid {
  /** How many people sell to the party, by division. */
  divisions: { name: string; count: number }[];
}

/** Typed figures by row and column. */
export type Figures = Record<string, Record<string, string>>;

/** A request that saves the typed figures of a plan or of a stock sheet. */
export interface SavedFigures {
  /** Criteria with which the grid was requested. */
  criteria: Record<string, string>;
  /** "approve" and "submit" save the figures, too. */
  action: 'save' | 'submit' | 'approve';
  figures: Figures;
  /** Always "N". */
  force_save: string;
}
export interface SaveAnswer {
  status: PlanStatus;
}
