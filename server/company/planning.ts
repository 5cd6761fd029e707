import { getValueByTagName, parseXml } from '../../src/base/index.ts';
import type {
  DashboardRow,
  Figures,
  PlanDefaults,
  PlanningGrid,
  PlanStatus,
  RowValues,
  SalesPlan,
  StockDefaults,
  StockSheet,
  TableColumn,
  TerritoryEntry,
} from '../../src/contract/index.ts';
import type { Company, User } from './index.ts';
import { headOf, matches, recordsOf, type Records } from './records.ts';

/** An area in which one person sells. `code` and `stan` are its `pos_code` and `stan_code`. */
interface Territory {
  code: string;
  stan: string;
  name: string;
  /** Name of the person who sells there. */
  holder: string;
  /** User code of the holder; missing if he does not use the app. */
  userCode?: string;
  /** Code of the territory that the holder's manager has. */
  above?: string;
}
const territories: Territory[] = [
  { code: 'T000', stan: 'ST00', name: 'All Regions', holder: 'Nora Castell', userCode: 'NORA' },
  { code: 'T100', stan: 'ST10', name: 'Ellery Region', holder: 'Omar Haddad', userCode: 'OMAR', above: 'T000' },
  { code: 'T101', stan: 'ST11', name: 'Port Ellery, East', holder: 'Maya Lindqvist', userCode: 'MAYA', above: 'T100' },
  { code: 'T102', stan: 'ST11', name: 'Port Ellery, West', holder: 'Maya Lindqvist', userCode: 'MAYA', above: 'T100' },
  { code: 'T103', stan: 'ST12', name: 'Norwick', holder: 'Jonas Weber', above: 'T100' },
  { code: 'T104', stan: 'ST13', name: 'Highbridge', holder: 'Ida Holm', above: 'T100' },
];
const territoryOf = (code: string) => territories.find((one) => one.code === code);
const isManager = ({ code }: Territory) => territories.some(({ above }) => above === code);
/** Whether a user approves the plans of others. */
export const isApprover = ({ code }: User) => code === 'NORA';

/** Whether a territory belongs to the team of the territory `code`, at any level. */
function isBelow(territory: Territory | undefined, code: string): boolean {
  if (!territory?.above) return false;
  return territory.above === code || isBelow(territoryOf(territory.above), code);
}

/** The month that is so many months after this one, with its code "202701" and its name. */
const periodAt = (months: number): { code: string; name: string } => {
  const now = new Date();
  const day = new Date(now.getFullYear(), now.getMonth() + months, 1);
  return {
    code: `${day.getFullYear()}${String(day.getMonth() + 1).padStart(2, '0')}`,
    name: `${day.toLocaleString('en', { month: 'long' })} ${day.getFullYear()}`,
  };
};
const periodsFrom = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => periodAt(first + index));
/** Months that can be planned and reported. */
export const planPeriods = () => periodsFrom(-1, 3);
/** Months with sales figures, the newest first. */
export const soldPeriods = () => periodsFrom(-5, 0).reverse();

/** Figures that users have entered in a grid, with the status of the plan. */
interface SavedSheet {
  figures: Figures;
  status: PlanStatus;
  /** Reference of the save that has changed the status. */
  reference: string;
  chg_user: string;
  chg_date: Date;
}
/** Sheets by `keyOfPlan` or `keyOfStock`. */
const sheets = new WeakMap<Records, Map<string, SavedSheet>>();

/** Saved sheets of a company. At first there is one: this month's plan of T103, which waits for its approval. */
export function sheetsOf(company: Records): Map<string, SavedSheet> {
  if (!sheets.has(company)) {
    const figures: Figures = {};
    for (const { ROW_ID } of planRows(company, 'T103').rows)
      figures[String(ROW_ID)] = Object.fromEntries(
        plannedItems(company).map(({ item_code = '' }, index) => [item_code, String(4 + ((index * 7) % 30))]),
      );
    const submitted: SavedSheet = { figures, status: 'S', reference: '', chg_user: 'JONAS', chg_date: new Date() };
    sheets.set(company, new Map([[`sell_planning/T103/${periodAt(0).code}`, submitted]]));
  }
  return sheets.get(company)!;
}
export const keyOfPlan = (territory: string, period: string) => `sell_planning/${territory}/${period}`;
/** Clients send dates with time and time zone. The key has only the day, "Fri Jan 01 2027". */
export const keyOfStock = ({ pos_code, prd_code, sc_code, from_date = '', to_date = '' }: Record<string, string>) =>
  ['stk_sell_in_out', pos_code, prd_code, sc_code, from_date.slice(0, 15), to_date.slice(0, 15)].join('/');

const entryOf = (company: Records, territory: Territory, period: string): TerritoryEntry => ({
  pos_code_descr: territory.name,
  stan_code: territory.stan,
  pos_code: territory.code,
  is_mgr: isManager(territory) ? 'Y' : 'N',
  sales_pers: territory.userCode ?? territory.holder.toUpperCase().split(' ')[0]!,
  sp_name: territory.holder,
  planning_status: sheetsOf(company).get(keyOfPlan(territory.code, period))?.status ?? '',
});

const ownOf = ({ code }: User) => territories.filter(({ userCode }) => userCode === code);

/** Initial values of the form for plans. Null for a user without a territory. */
export function planDefaultsOf(company: Records, user: User, periodCode: string): PlanDefaults | null {
  const [own] = ownOf(user);
  if (!own) return null;
  const period = planPeriods().find(({ code }) => code === periodCode) ?? periodAt(0);
  const below = territories.filter((one) => isBelow(one, own.code));
  const { planning_status: _, ...entry } = entryOf(company, own, period.code);
  return {
    ...entry,
    prd_code: period.code,
    prd_code_descr: period.name,
    is_approver: isApprover(user) ? 'Y' : 'N',
    subordinates: below.length ? [own, ...below].map((one) => entryOf(company, one, period.code)) : [],
  };
}

/** Initial values of the form for stock. Null for a user without a territory. */
export function stockDefaultsOf(company: Records, user: User): StockDefaults | null {
  const [own] = ownOf(user);
  if (!own) return null;
  const last = [...sheetsOf(company)].findLast(([key]) => key.startsWith(`stk_sell_in_out/${own.code}/`))?.[1];
  const { code, name } = periodAt(0);
  return {
    prd_code: code,
    prd_code_descr: name,
    chg_date: last ? last.chg_date.toLocaleDateString('en-GB') : '',
    chg_user: last?.chg_user ?? '',
    chg_term: last ? 'PHONE' : '',
    pos_code: own.code,
    stan_code: own.stan,
    pos_code_descr: own.name,
    cust_name_label: 'Customer',
  };
}

/** The four customers of a territory. */
const customersIn = (company: Records, territory: string): RowValues[] => {
  const first = territories.findIndex(({ code }) => code === territory) * 4;
  return recordsOf(company, 'customer')
    .slice(first, first + 4)
    .map(headOf);
};

/** Rows that a field of the planning forms offers. Null if the field belongs to another object. */
export function lookUpPlanning(
  company: Records,
  user: User,
  { object, field, typed, form }: { object: string; field: string; typed: string; form: string },
): RowValues[] | null {
  if (object !== 'sell_planning' && object !== 'stk_sell_in_out') return null;
  const chosen = form ? getValueByTagName(parseXml(form), 'pos_code') : '';
  const territory = territoryOf(chosen) ?? ownOf(user)[0];
  const people = () => [{ code: territory?.userCode ?? '', name: territory?.holder ?? '' }];
  const parties = () =>
    customersIn(company, territory?.code ?? '').map(({ cust_code = '', cust_name = '', city = '' }) => ({
      code: cust_code,
      name: cust_name,
      city,
    }));
  const rows: Record<string, () => RowValues[]> = {
    POS_CODE_DESCR: () => ownOf(user).map(({ stan, code, name }) => ({ code, name, id: `${name} (${stan},${code})` })),
    PRD_CODE_DESCR: planPeriods,
    SP_NAME: object === 'sell_planning' ? people : parties,
  };
  return (rows[field]?.() ?? []).filter((row) => matches(row, typed));
}

/** Values of other fields that follow from a chosen value. */
export function changesOf(company: Records, user: User, field: string, value: string): Record<string, string> {
  const territory = field === 'pos_code_descr' && ownOf(user).find(({ name }) => name === value);
  if (!territory) return {};
  const { sales_pers, sp_name } = entryOf(company, territory, '');
  return { sales_pers, sp_name };
}

/** Reason why the user may not open a plan; the empty text if he may. */
export function refusalOfPlan(company: Records, user: User, pos_code = '', prd_code = ''): string {
  const territory = territoryOf(pos_code);
  if (!territory || !planPeriods().some(({ code }) => code === prd_code)) return 'There is no such plan.';
  if (territory.userCode === user.code) return '';
  if (!ownOf(user).some(({ code }) => isBelow(territory, code))) return 'This territory is not yours.';
  return sheetsOf(company).get(keyOfPlan(pos_code, prd_code))?.status ? '' : 'Plan not Submitted.';
}
/** Whether the territory is the user's own. */
export const isHolder = (user: User, pos_code = ''): boolean => territoryOf(pos_code)?.userCode === user.code;

/** Columns for the figures of one thing: the entered number, and the hidden rate, value and quantity. */
const measure = (name: string, display: string, rest: Partial<TableColumn> = {}): TableColumn[] => [
  { name, display, inputType: 'number', cell: 'edit', width: '5.5em' },
  { name: `${name}_RATE`, display: 'Rate', inputType: 'number', visible: 'N' },
  { name: `${name}_TOTAL_VAL`, display: 'Value', inputType: 'number', visible: 'N', ...rest },
  { name: `${name}_QTY`, display: 'Quantity', inputType: 'number', visible: 'N' },
];
/** The last rows of a grid: total quantities of both groups, then their total values. The client adds them up. */
const totalRows = (groups: readonly string[]): DashboardRow[] =>
  ['Total', 'Total value,'].flatMap((kind) =>
    groups.map((group) => ({ ROW_ID: `${kind} ${group}`, NAME: `${kind} ${group.toLowerCase()}` })),
  );

/** Groups of items. `main` is the main group above them, "LN" for none. */
const itemGroups = [
  { code: 'DRY', main: 'FOOD', name: 'Dry goods' },
  { code: 'DAI', main: 'FOOD', name: 'Dairy' },
  { code: 'CLN', main: 'CARE', name: 'Cleaning' },
  { code: 'DRK', main: 'LN', name: 'Drinks' },
];
const mainGroups: Record<string, string> = { FOOD: 'Food', CARE: 'Care' };
/** "Q" for groups that are planned by quantity, "V" by value. */
const formatOf = (group: string) => (group === 'CLN' ? 'Q' : 'V');

/** Items to plan: three of each group. */
const plannedItems = (company: Records): RowValues[] => {
  const items = recordsOf(company, 'item').map(headOf);
  return itemGroups.flatMap(({ code }) => items.filter(({ item_group }) => item_group === code).slice(0, 3));
};

const planGroups: [string, string] = ['Sell-in', 'Sell-out'];

/** The empty grid for a territory's plan: a row for each group and customer, a column for each item. */
function planRows(company: Records, territory: string): PlanningGrid {
  const items = plannedItems(company);
  const zeros = Object.fromEntries(
    items.flatMap(({ item_code = '', rate }) => [
      [item_code, '0'],
      [`${item_code}_RATE`, rate],
    ]),
  );
  const parties = customersIn(company, territory);
  return {
    groups: planGroups,
    columns: [
      { name: 'NAME', display: 'Customer', inputType: 'text', width: '8.5em' },
      ...items.flatMap(({ item_code = '', item_descr = '', item_group = '' }) =>
        measure(item_code, item_descr.split(',')[0]!, { group_id: item_group, format: formatOf(item_group) }),
      ),
      { name: 'ROW_TOTAL', display: 'Value (000)', inputType: 'number', cell: 'total', width: '7em' },
    ],
    rows: [
      ...planGroups.flatMap((LABEL) =>
        parties.map(({ cust_code = '', cust_name = '' }) => ({
          ROW_ID: `${LABEL} ${cust_code}`,
          LABEL,
          NAME: `${LABEL}: ${cust_name}`,
          ...zeros,
        })),
      ),
      ...totalRows(planGroups),
    ],
  };
}

const withFigures = (grid: PlanningGrid, figures: Figures = {}): PlanningGrid => ({
  ...grid,
  rows: grid.rows.map((row) => ({ ...row, ...figures[String(row.ROW_ID)] })),
});

/** A number from 0 to 1 that looks random, but is always the same for the same text. */
function chance(words: string): number {
  let sum = 7;
  for (const letter of words) sum = (sum * 31 + letter.charCodeAt(0)) % 1009;
  return sum / 1009;
}

const percentOf = (actual: number, target: number) => (target ? Math.round((actual * 100) / target) : 0);

/** Sales of a group of items. */
interface Sold {
  quantity: number;
  /** In thousands. */
  value: number;
}
const soldIn = (place: string, group: string, period: string): Sold => {
  const quantity = 300 + Math.round(900 * chance(place + group + period));
  return { quantity, value: Math.round(quantity * (8 + 9 * chance(group))) / 1000 };
};
const add = (one: Sold, other: Sold): Sold => ({
  quantity: one.quantity + other.quantity,
  value: one.value + other.value,
});

/** Months of the business year before a month. The business year begins in April. */
function earlierMonthsOfYear(period: string): string[] {
  const [year, month] = [Number(period.slice(0, 4)), period.slice(4)];
  const first = `${month < '04' ? year - 1 : year}04`;
  return periodsFrom(-17, 3)
    .map(({ code }) => code)
    .filter((code) => first <= code && code < period);
}

/** Sales of one or several item groups, beside their target for a month. */
interface GroupSales {
  /** Code of the group, or of one of them. */
  code: string;
  month: Sold;
  /** Sales of the business year, with this month. */
  year: Sold;
  target: number;
}

const addGroups = (one: GroupSales, other: GroupSales): GroupSales => ({
  code: other.code,
  month: add(one.month, other.month),
  year: add(one.year, other.year),
  target: one.target + other.target,
});

/** Figures of a sell-out row. `months` is the number of months in the business year so far. */
function sellOutFigures({ code, month, year, target }: GroupSales, months: number) {
  const planned = ({ quantity, value }: Sold) => (formatOf(code) === 'Q' ? quantity : 1000 * value);
  return {
    SELL_OUT_MONTH_QTY: month.quantity,
    SELL_OUT_MONTH_VALUE: month.value,
    SELL_OUT_YTD_QTY: year.quantity,
    SELL_OUT_YTD_VALUE: year.value,
    MONTH_TRGT: target,
    YTD_TRGT: target * months,
    MTH_ACHIEVEMENT: percentOf(planned(month), target),
    YTD_ACHIEVEMENT: percentOf(planned(year), target * months),
  };
}

/**
 * Sell-out by item group, in a month and in the business year so far. The last row of a main group is followed by its
 * total. `monthOf` returns the sales of the month itself.
 */
function sellOutRows(place: string, period: string, monthOf: (group: string) => Sold): DashboardRow[] {
  const earlierMonths = earlierMonthsOfYear(period);
  const months = earlierMonths.length + 1;
  const groups = itemGroups.map(({ code, main, name }) => {
    const month = monthOf(code);
    const year = earlierMonths.reduce((sum, earlier) => add(sum, soldIn(place, code, earlier)), month);
    return { code, main, name, month, year, target: formatOf(code) === 'Q' ? 780 : 9000 };
  });
  return groups.flatMap((group, index) => {
    const { code, main, name } = group;
    const mainName = mainGroups[main];
    const row = {
      GROUP_CODE: code,
      MAIN_GRP: main,
      GROUP_DESCR: name,
      FULL_GROUP_DESCR: mainName ? `${mainName}: ${name}` : name,
      TO_DISPLAY: 'Y',
      ...sellOutFigures(group, months),
    };
    if (!mainName || groups[index + 1]?.main === main) return [row];
    const members: GroupSales[] = groups.filter((member) => member.main === main);
    const total = members.reduce(addGroups);
    const names = { GROUP_CODE: `${main}_TOTAL`, GROUP_DESCR: mainName, FULL_GROUP_DESCR: mainName };
    return [row, { ...row, ...names, ...sellOutFigures(total, months) }];
  });
}

/** Sell-out of the whole company in each month with sales figures. */
export const companySellOut = (): DashboardRow[] =>
  soldPeriods().flatMap(({ code }) =>
    sellOutRows('', code, (group) => soldIn('', group, code)).map((row) => ({ ...row, PRD_CODE: code })),
  );

/** A territory's plan for a month. The sell-out of that month is what is planned. */
export function planOf(company: Records, user: User, pos_code: string, prd_code: string): SalesPlan {
  const sheet = sheetsOf(company).get(keyOfPlan(pos_code, prd_code));
  const items = plannedItems(company);
  const planned = (group: string): Sold => {
    const sum = { quantity: 0, value: 0 };
    for (const [row, figures] of Object.entries(sheet?.figures ?? {}))
      for (const { item_code = '', item_group, rate } of items)
        if (row.startsWith(planGroups[1]) && item_group === group) {
          const quantity = Number(figures[item_code]) || 0;
          sum.quantity += quantity;
          sum.value += (quantity * Number(rate)) / 1000;
        }
    return sum;
  };
  return {
    ...withFigures(planRows(company, pos_code), sheet?.figures),
    status: sheet?.status ?? '',
    is_own: isHolder(user, pos_code) ? 'Y' : 'N',
    sellOut: sellOutRows(pos_code, prd_code, planned),
  };
}

const packs = [
  'single', 'twin pack', '4 pieces', '6 pieces', 'case of 8', 'case of 12', 'case of 24', 'half pallet', 'pallet',
]; // prettier-ignore
const stockGroups: [string, string] = ['Food', 'Household'];

/** Stock sheet of a party: 200 products, which are items in different packs. */
export function stockOf(company: Records, criteria: Record<string, string>): StockSheet {
  const items = recordsOf(company, 'item').map(headOf);
  const products = items
    .flatMap(({ item_code = '', item_descr = '', item_group, rate }) =>
      packs.map((pack, index) => ({
        ROW_ID: `${item_code}-${index + 1}`,
        LABEL: item_group === 'CLN' ? stockGroups[1] : stockGroups[0],
        NAME: `${item_descr}, ${pack}`,
        rate: Number(rate) * (index + 1),
      })),
    )
    .slice(0, 200);
  const measures = { STOCK: 'Stock', SELL_IN: 'Sell-in', SELL_OUT: 'Sell-out' };
  const grid: PlanningGrid = {
    groups: stockGroups,
    columns: [
      { name: 'NAME', display: 'Product', inputType: 'text', width: '8.5em' },
      ...Object.entries(measures).flatMap(([name, display]) => measure(name, display, { group_id: name, format: 'V' })),
    ],
    rows: [
      ...products.map(({ rate, ...row }) => ({
        ...row,
        ...Object.fromEntries(
          Object.keys(measures).flatMap((name) => [
            [name, '0'],
            [`${name}_RATE`, rate],
          ]),
        ),
      })),
      ...totalRows(stockGroups),
    ],
  };
  const { pos_code = '', sc_code = '' } = criteria;
  return {
    ...withFigures(grid, sheetsOf(company).get(keyOfStock(criteria))?.figures),
    divisions: stockGroups.map((name, index) => ({
      name,
      count: 1 + Math.round(4 * chance(pos_code + sc_code + index)),
    })),
  };
}

/** Whether a customer belongs to a territory. */
export const isPartyOf = (company: Company, pos_code: string, sc_code: string): boolean =>
  customersIn(company, pos_code).some(({ cust_code }) => cust_code === sc_code);
