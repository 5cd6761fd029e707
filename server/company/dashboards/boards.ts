/*
 * Builds the team board, a showcase of the card templates, a task list and the drill-downs behind
 * them. teamRows computes sample figures for six months per person; the panels then name how to
 * group and sum those rows, and which expressions add percentages, colours and arrows. Panels read
 * columns by name, so a column has to come from teamRows, from the panel's dataFormats or from the
 * library that draws it. The boards are plain objects built once when the module loads, while the
 * rows are computed at each call of a source.
 */
import { formatDate } from '../../../src/base/index.ts';
import type {
  DashboardRow,
  DataFormat,
  PanelDefinition,
  PanelType,
  TileDefinition,
} from '../../../src/contract/index.ts';
import { choiceFilter, number, regions, text, type DashboardArea } from '../dashboard-parts.ts';
import { fieldTeam } from '../field-team.ts';
import { findMaster } from '../records.ts';
import { dayFromToday, pick } from '../samples.ts';
import { tasksOf } from '../user-tasks.ts';

/**
 * Name of the month that lies the given number of months back, without a year. That is unambiguous
 * here because teamRows covers only six months in a row, so no name occurs twice.
 */
const monthAt = (monthsAgo: number): string => {
  // Read at each call and not kept in a constant, so a server that runs for weeks still moves on
  // to the new month.
  const today = new Date();
  // Day 1 matters: with today's day, the 31st would spill over into the following month when the
  // target month is shorter. A negative month counts back into the previous year: in February,
  // five months ago is 1 - 5 = -4, which is September.
  return formatDate(new Date(today.getFullYear(), today.getMonth() - monthsAgo, 1), 'MMM');
};

/** Sales and work of each person of the team, one row for each of the last six months. */
const teamRows = (): DashboardRow[] =>
  fieldTeam.flatMap(([USER_ID, EMP_CODE, EMP_NAME, REGION, HEADQUARTERS], index) =>
    [5, 4, 3, 2, 1, 0].map((monthsAgo) => ({
      USER_ID,
      EMP_CODE,
      EMP_NAME,
      DESIGNATION: USER_ID === 'OMAR' ? 'Regional Sales Manager' : 'Field Sales Executive',
      REPORT_TO: 'E00102',
      REGION,
      HEADQUARTERS,
      MONTH: monthAt(monthsAgo),
      AMOUNT: 82_000 + ((index * 37 + monthsAgo * 53) % 71) * 1500,
      TARGET: 120_000 + (index % 4) * 8000,
      VISITS: 18 + ((index * 7 + monthsAgo * 5) % 17),
      CALLS: 30 + ((index * 11 + monthsAgo * 3) % 25),
      ORDERS: 9 + ((index * 5 + monthsAgo * 7) % 12),
      LAST_REPORT: dayFromToday(-1 - (index % 5)),
      TRAN_ID: `PLAN-${index + 1}`,
      LINE_NO: String(6 - monthsAgo),
      ACTION: pick(['Visit the customers without an order', 'Show the new products', 'Collect open payments'], index),
    })),
  );

/**
 * Adds columns to each row: the percentage of the target that is reached, with a colour and an arrow for it, and the
 * percentage of visits that brought an order.
 */
const achievement: DataFormat[] = [
  {
    formatCondition: 'data.TARGET > 0',
    formatExpressions: [
      'data.SHARE = Math.round(data.AMOUNT * 100 / data.TARGET)',
      "data.SHARE_TEXT = data.SHARE + '%'",
      'data.HIT = Math.round(data.ORDERS * 100 / data.VISITS)',
      "data.THEME = data.SHARE >= 105 ? 'Green' : data.SHARE >= 95 ? 'Blue' : 'Orange'",
      "data.TREND = data.SHARE >= 100 ? 'up.svg' : 'down.svg'",
    ],
  },
];
/** Copies columns to the names that some charts require. */
const withAliases = (names: Record<string, string>): DataFormat => ({
  formatCondition: 'true',
  formatExpressions: Object.entries(names).map(([name, column]) => `data.${name} = data.${column}`),
});

/**
 * Figures that are added up when rows are grouped. SHARE and HIT are left out on purpose of the
 * arithmetic: percentages of single months cannot be added, so achievement derives them from
 * AMOUNT, TARGET, ORDERS and VISITS. A panel that shows another figure of teamRows needs its
 * column in this list.
 */
const sums = { SUM: 'AMOUNT,TARGET,VISITS,CALLS,ORDERS' };
/**
 * Spread this first in a panel. A dataFormats given after it replaces the whole list and does not
 * extend it, so a panel that still needs SHARE_TEXT, THEME or TREND has to repeat ...achievement,
 * as "Sales by region" does.
 */
const byRegion = { group_by: 'REGION', aggregation: sums, dataFormats: achievement };
/**
 * Example for the first person of the team: the six months add up to sales of 832,500 against a
 * target of 720,000. On these sums achievement gives a SHARE of 116, so THEME is Green and TREND
 * is up.svg; 87 orders in 149 visits give a HIT of 58.
 */
const byPerson = { group_by: 'USER_ID', aggregation: sums, dataFormats: achievement };
/**
 * Has no dataFormats, so its panels can use the summed figures but not SHARE, THEME or the other
 * derived columns. teamRows lists the months of each person from the oldest to the current one.
 */
const byMonth = { group_by: 'MONTH', aggregation: sums };

/**
 * Shared by all boards of this module, so that no two panels get the same id, even on different
 * boards.
 */
let panelCount = 0;
/**
 * The number follows the order in which the calls run: myBoard takes panel-1 to panel-13, cards
 * the next twelve and the person drill-down the last two. Inserting a panel therefore shifts the
 * ids of all later ones, so nothing should refer to a fixed id. The rest is spread last and would
 * win over the id, type and title.
 */
const panel = (component_type: PanelType, title: string, rest: Partial<PanelDefinition> = {}): PanelDefinition => ({
  id: `panel-${++panelCount}`,
  component_type,
  title,
  ...rest,
});

// Drill-downs: a tap on a person opens his own board, a tap on a region the sales of its people.
const toPerson = { link_metadata: '_composite_person', filter_column: 'USER_ID' };
/**
 * The link_metadata of both links repeats a key of drill_downs in the dashboard below; rename them
 * together.
 */
const toRegion = { link_metadata: 'region_team', drillFrom: 'REGION' };

// Columns that cards show, for a person and for a region.
const person = {
  title_column: 'EMP_NAME',
  subtitle_column: 'HEADQUARTERS',
  image_column: 'USER:USER_ID',
  theme_column: 'THEME',
  badge_column: 'SHARE_TEXT',
};
/**
 * THEME, SHARE_TEXT, SHARE and HIT exist only where achievement is among the dataFormats, so use
 * this mapping together with byRegion or byPerson. The person drill-down reuses it with an empty
 * title_column, since its person entry already names the columns for the heading.
 */
const region = {
  title_column: 'REGION',
  theme_column: 'THEME',
  badge_column: 'SHARE_TEXT',
  sales_info_column: 'AMOUNT',
  info_column: 'SHARE',
  info_visible: 'true',
  info_text: 'of the target',
  info_column_val: 'VISITS',
  sub_info_column: 'HIT',
  sub_info_text: 'with an order',
  sub_info_column_val: 'ORDERS',
};

/** Columns that the list under a chart shows. */
const summary = {
  info_column: 'REGION',
  sh_descr: 'SHARE_TEXT',
  sales_growth_val: 'AMOUNT',
  sales_growth_icon: 'TREND',
};
// Figures that charts compare.
const sales = [
  { label: 'Sales', column: 'AMOUNT' },
  { label: 'Target', column: 'TARGET' },
];
/**
 * Counts of a similar size, roughly 9 to 54 a month for one person, so they can share an axis.
 * Sales start at 82,000 and would flatten them to nothing in the same chart.
 */
const activities = [
  { label: 'Visits', column: 'VISITS' },
  { label: 'Calls', column: 'CALLS' },
  { label: 'Orders', column: 'ORDERS' },
];

/**
 * Wraps panels in one tile that takes the full width. All panels of a board read the same source
 * and differ only in how they group its rows. The result serves as a tile of a view and equally as
 * a drill-down.
 */
const board = (id: string, title: string, composite: PanelDefinition[]): TileDefinition => ({
  id,
  kind: 'dashboard-composite',
  title,
  data_source: 'TeamSalesServlet',
  width: 'full',
  composite,
});

/**
 * The share_text column is filled by achievement, so the table belongs in a panel with byPerson.
 * Only amount and target get a sum: share_text is text with a percent sign, and adding percentages
 * would mean nothing. The task column has no data of its own but a cell of the kind "action".
 */
const teamTable = {
  columns: [
    text('emp_name', 'Name'),
    text('region', 'Region', { width: '6em' }),
    number('amount', 'Sales'),
    number('target', 'Target'),
    text('share_text', 'Reached', { width: '6em' }),
    text('action', 'Next step', { width: '17em' }),
    text('task', 'Task', { width: '4em', cell: 'action' }),
  ],
  sum: ['amount', 'target'],
};

/**
 * The main board, with panels of every type that needs its own settings. Each panel spreads a
 * grouping first and its own settings after it. Charts that expect fixed column names, such as
 * DESCR and CNT, get them through withAliases, which adds copies and keeps the original columns.
 * "Next steps" counts rows instead of summing them, so its VISITS column holds a number of
 * person-months, which is why its label is "Months".
 */
const myBoard = board('board', 'My team', [
  panel('CARD', 'Regions', {
    ...byRegion,
    template: 'amount',
    isSelection: true,
    compositeWidth: '100%',
    row: { ...region, ...toRegion },
  }),
  panel('CARD', 'People', {
    ...byPerson,
    template: 'default',
    isSelection: true,
    card_group: 'REGION',
    compositeWidth: '100%',
    row: { ...person, ...toPerson, user_action: 'ADD_TASK', sales_info_column: 'AMOUNT' },
  }),
  panel('LEADERBOARD', 'Where I stand', {
    ...byPerson,
    template: 'leaderboard',
    rank: { score_column: 'AMOUNT', user_column: 'USER_ID', window: '2:2' },
    row: { title_column: 'EMP_NAME', score_column: 'AMOUNT' },
  }),
  panel('CHART', 'Sales by region', {
    ...byRegion,
    dataFormats: [...achievement, withAliases({ DESCR: 'REGION', CNT: 'AMOUNT' })],
    row: toRegion,
    chartConfig: { chartType: 'CUSTOM_DOUGHNUT_CHART', options: { chartCenterText: true } },
    summary,
    formatValue: true,
  }),
  panel('CHART', 'Visits by region', {
    ...byRegion,
    dataFormats: [withAliases({ LABEL: 'REGION', DATA: 'VISITS' })],
    row: toRegion,
    chartConfig: { chartType: 'POLAR_AREA', polar_area_json: { datasets: [{ label: 'Visits' }] } },
  }),
  panel('CHART', 'Sales by month', {
    ...byMonth,
    chartConfig: { chartType: 'line', label_column: 'MONTH', datasets: sales },
  }),
  panel('CHART', 'Work by region', {
    ...byRegion,
    chartConfig: { chartType: 'radar', label_column: 'REGION', datasets: activities, options: { height: 260 } },
  }),
  panel('CHART', 'Orders by person', {
    ...byPerson,
    sort_by: { column: 'ORDERS', type: 'number' },
    row: toPerson,
    chartConfig: {
      chartType: 'horizontalBar',
      label_column: 'EMP_NAME',
      datasets: [{ label: 'Orders', column: 'ORDERS' }],
      options: { displayTopBar: true, scales: { xAxes: [{ gridLines: { display: false } }] } },
    },
  }),
  panel('CHART', 'Next steps', {
    group_by: 'ACTION',
    aggregation: { COUNT: 'VISITS' },
    chartConfig: {
      chartType: 'bar',
      label_column: 'ACTION',
      datasets: [{ label: 'Months', column: 'VISITS', gradient: 'blue' }],
      options: { displayTopBar: true, displayMultiLineLbl: true, height: 260 },
    },
  }),
  panel('PIE', 'What was sold', {
    ...byRegion,
    row: toRegion,
    dataFormats: [withAliases({ DESCR: 'REGION', EXP_DATE: 'MONTH' })],
  }),
  panel('TAB', 'Regions by month', {
    group_by: 'REGION,MONTH',
    aggregation: sums,
    tab_column: 'REGION',
    tabs: [
      {
        title: '',
        chartConfig: { chartType: 'bar', label_column: 'MONTH' },
        datasets: sales,
        summary: {
          sum: 'AMOUNT,TARGET',
          chartdata: 'AMOUNT * 100 / TARGET',
          summary_info_text: '<b>{{amount(AMOUNT)}}</b> sold',
          summary_subinfo_text: 'of a target of {{amount(TARGET)}}',
        },
      },
    ],
  }),
  panel('SERIES_CHART_PANEL', 'Regions at work', {
    ...byRegion,
    dataFormats: [
      ...achievement,
      {
        formatCondition: 'data.VISITS > 0',
        formatExpressions: ["data.PER_VISIT = data.CALLS + data.VISITS + ' contacts'"],
      },
    ],
    compositeWidth: '100%',
    visit_call_column: 'SHARE_TEXT',
    row: { title_column: 'REGION', ...toRegion },
    chartConfig: [
      { chartType: 'doughnut', datasets: activities, chart_info_column: 'PER_VISIT' },
      { chartType: 'horizontalBar', datasets: activities },
    ],
  }),
  panel('TABLE', 'Plan', { ...byPerson, compositeWidth: '100%', table: teamTable }),
]);

/** Every template of a card. */
const cards = board('cards', 'Cards', [
  ...['default', 'person', 'compact', 'amount', 'share', 'shares', 'target', 'sales', 'sales-split'].map((template) =>
    panel('CARD', `Template "${template}"`, {
      ...byRegion,
      template,
      row: { ...region, sub_info_visible: 'true', alt_image_column: 'TREND', image_size: 'Large' },
    }),
  ),
  panel('LEADERBOARD', 'Template "leaderboard"', {
    ...byPerson,
    template: 'leaderboard',
    rank: { score_column: 'AMOUNT', user_column: 'USER_ID', window: '1:3' },
    row: { title_column: 'EMP_NAME', score_column: 'AMOUNT' },
  }),
  panel('CHART_CARD', 'Template "charts"', {
    ...byRegion,
    template: 'charts',
    chartConfig: [
      { chartType: 'doughnut', label_column: 'REGION', datasets: [{ column: 'AMOUNT' }] },
      { chartType: 'bar', label_column: 'REGION', datasets: activities },
    ],
  }),
  panel('BANNER_CARD', 'Template "banner"', {
    group_by: 'REPORT_TO',
    template: 'banner',
    isSelection: true,
    row: { link_metadata: 'sales_order', title_column: 'BANNER', theme_column: 'THEME', image: 'USER_STATIC' },
    dataFormats: [
      { formatCondition: 'true', formatExpressions: ["data.BANNER = 'All orders'", "data.THEME = 'violet'"] },
    ],
  }),
]);

/**
 * Ties the names together: the strings in data_sources repeat the keys of sources, and the keys of
 * drill_downs are those that toPerson and toRegion point to. TeamSalesServlet ignores the company,
 * so every company gets the same team. The region_team table takes the rows ungrouped by month,
 * one per person and month, and adds them up under each name.
 */
export const area: DashboardArea = {
  sources: {
    TeamSalesServlet: teamRows,
    // Adds the name of the assigned person to a copy of each task. When no employee record is
    // found for the user, or it has no name, the user's id is shown instead, so the "Assigned to"
    // column is not left blank for an unknown user.
    UserTasksServlet: (company) =>
      tasksOf(company).map((task) => ({
        ...task,
        EMP_NAME: findMaster(company, 'employee', task.USER_ID__ASSIGNED)?.employee_name ?? task.USER_ID__ASSIGNED,
      })),
  },
  dashboards: [
    {
      result: 'success',
      name: 'team_board',
      title: 'Team Board',
      filters: { filter: [choiceFilter('region', 'Region', regions, { show_ontitle: '1' })] },
      data_sources: ['TeamSalesServlet', 'UserTasksServlet'].map((value) => ({ type: 'servlet', value })),
      views: [
        { name: 'Board', selected: true, tiles: [myBoard] },
        { name: 'Cards', tiles: [cards] },
        {
          name: 'Tasks',
          tiles: [
            {
              id: 'tasks',
              kind: 'qv-table',
              title: 'Tasks that were given',
              data_source: 'UserTasksServlet',
              width: 'full',
              table: {
                columns: [
                  text('task_no', 'Task', { width: '5em' }),
                  text('emp_name', 'Assigned to'),
                  text('task_descr', 'What', { width: '18em' }),
                  text('priority', 'Priority', { width: '6em' }),
                ],
              },
            },
          ],
        },
      ],
      drill_downs: {
        _composite_person: board('person', 'Person', [
          panel('CARD', '', {
            ...byPerson,
            template: 'sales-split',
            person: {
              name: 'EMP_NAME',
              designation: 'DESIGNATION',
              headquarters: 'HEADQUARTERS',
              last_dcr_date: 'LAST_REPORT',
            },
            row: { ...region, title_column: '' },
          }),
          panel('CHART', 'Sales by month', {
            ...byMonth,
            chartConfig: { chartType: 'bar', label_column: 'MONTH', datasets: sales, title_column: 'EMP_NAME' },
          }),
        ]),
        region_team: {
          id: 'region_team',
          kind: 'qv-table',
          title: 'Sales',
          data_source: 'TeamSalesServlet',
          width: 'full',
          table: {
            columns: [text('emp_name', 'Name'), text('month', 'Month', { width: '4em' }), number('amount', 'Sales')],
            group_by: 'emp_name',
            sum: ['amount'],
          },
        },
      },
    },
  ],
};
