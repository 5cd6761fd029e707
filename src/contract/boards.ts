import type { DashboardRow, TableDefinition } from './component-dashboards.ts';

/**
 * Boards: tiles of the kind "dashboard-composite", made of panels. Each panel takes the rows of the tile, shapes them
 * by its own definition, and draws them. Lists of columns are separated by commas.
 */
export interface PanelDefinition extends RowShape {
  id: string;
  component_type: PanelType;
  title?: string;
  /** Message in the place of a panel that has nothing to show. */
  no_data_message?: string;
  /** Class, width and least height of the element. */
  compositeCss?: string;
  compositeWidth?: string;
  compositeHeight?: string;
  /** For cards: the name of their template, and whether a tap on one leads on. */
  template?: string;
  isSelection?: boolean;
  /** Column whose values part the cards into groups with a title each. */
  card_group?: string;
  /** Class of every card, or "custom" for each row's `CARD_COL_CSS`. */
  card_css?: string;
  /** Columns of the person that the cards are about. */
  person?: Partial<Record<'name' | 'designation' | 'headquarters' | 'last_dcr_date', string>>;
  /** Charts of a panel. "CHART_CARD" and "SERIES_CHART_PANEL" have a list. */
  chartConfig?: PanelChart | PanelChart[];
  /** Cards get a coloured border, and series chart panels a coloured icon and figure. */
  customCss?: boolean;
  /** Column of a figure over the charts of a row. */
  visit_call_column?: string;
  /** Columns of the list under a chart. */
  summary?: Partial<
    Record<'info_column' | 'subinfo_column' | 'sh_descr' | 'sales_growth_val' | 'sales_growth_icon', string>
  >;
  /** Figures of that list are written as amounts. */
  formatValue?: boolean | string;
  table?: TableDefinition;
  tabs?: PanelTab[];
  /** Column whose values have a tab each, all of them made like the first one of `tabs`. */
  tab_column?: string;
}

/**
 * "CARD": a card for each row. "BANNER_CARD": the same, but a tap opens an address or an object's list.
 * "LEADERBOARD": one card that lists the rows. "CHART_CARD": one card with several charts. "CHART": a chart and its
 * summary. "PIE": the `AMOUNT` of each `DESCR`, with their total. "SERIES_CHART_PANEL": charts for each row. "TABLE",
 * "TAB": as they say.
 */
export type PanelType =
  'CARD' | 'BANNER_CARD' | 'LEADERBOARD' | 'CHART_CARD' | 'CHART' | 'PIE' | 'SERIES_CHART_PANEL' | 'TABLE' | 'TAB';

/** How a panel gets its rows from those of the tile, in the order of these members. */
export interface RowShape {
  /** One row for each combination of values, with the aggregates that `aggregation` names. */
  group_by?: string;
  aggregation?: Aggregation;
  /** Values that rows have unless they bring their own: how they are drawn, and where a tap on them leads. */
  row?: CardRow;
  /** "number" sorts down, unless `order` is "ASC"; "date" and texts always sort up. */
  sort_by?: { column: string; type?: 'number' | 'date' | 'text'; order?: string };
  /** Ranks the rows by a score; `window` "2:3" keeps two rows above the user's own and three below it. */
  rank?: { score_column: string; user_column: string; window?: string; sequential?: boolean };
  dataFormats?: DataFormat[];
}

/** Columns that are aggregated into a whole number. */
export type Aggregation = Partial<Record<'SUM' | 'AVG' | 'MIN' | 'MAX' | 'COUNT', string>>;

/** A rule that changes rows before they are drawn. Its expressions see a row as `data`. */
export interface DataFormat {
  formatCondition: string;
  formatExpressions: string[];
}

/** A row with the way it is drawn. Members that end in "_column" name another column of the same row. */
export interface CardRow extends DashboardRow {
  /** Links that a tap follows. One that begins with "_composite" opens another board. */
  link_metadata?: string;
  /** An expression over `rowData` and `link`. */
  link_condition?: string;
  filter_column?: string;
  /** Column whose value a link takes along. */
  drillFrom?: string;
  title_column?: string;
  subtitle_column?: string;
  /** Figure of a row in a leaderboard. */
  score_column?: string;
  /** Column with the numbers by which cards are sorted. */
  order_column?: string;
  /** 1: the card is chosen when the board opens. */
  selected?: number | string;
  /** "ADD_TASK": the card has a button for a new task. */
  user_action?: string;
  /** Column with the card's colour: "blue", "violet", "green", "orange", "red" or "gray". */
  theme_column?: string;
  badge_column?: string;
  /** An address, "USER_STATIC", or "USER:" and a user's id. */
  image?: string;
  /** Column of an address or, with "USER:" before its name, of a user's id. */
  image_column?: string;
  /** Object whose pictures the column's values name. */
  thumb_obj?: string;
  /** A second picture of the card, from the bundle. */
  alt_image_column?: string;
  alt_image?: string;
  /** Sizes of the two pictures: "Large", for instance. */
  image_size?: string;
  alt_image_size?: string;
  /**
   * A percentage with a small chart: its column, whether it shows, and its caption. `info_column_val` is the column of
   * a heading over it. The members that begin with "sub_info" describe a second one.
   */
  info_column?: string;
  info_visible?: boolean | string;
  info_text?: string;
  sub_info_column?: string;
  sub_info_visible?: boolean | string;
  sub_info_text?: string;
  info_column_val?: string;
  sub_info_column_val?: string;
  /** Column of an amount. */
  sales_info_column?: string;
  chartType?: string;
  labels?: string[];
  options?: PanelChartOptions;
  /** Entries of a leaderboard. */
  data?: unknown;
  CARD_COL_CSS?: string;
  /** Key in web storage, and the column of this row that gets the value stored there. */
  _STORAGE_KEY?: string;
  _OBJECT_KEY?: string;
}

/** Options of the chart library, also in the words of its older versions, and those that the suite adds to them. */
export interface PanelChartOptions {
  /** True stands for the total. */
  chartCenterText?: string | boolean;
  /** Each bar has its value beside it. */
  displayTopBar?: boolean;
  /** Long labels take several lines. */
  displayMultiLineLbl?: boolean;
  /** In pixels. */
  height?: number;
  [option: string]: unknown;
}

export interface PanelSeries {
  label?: string;
  data?: unknown[];
  /** Column of the rows that holds the values, where `data` doesn't. */
  column?: string;
  /** "blue", "violet", "green", "orange" or "gray". */
  gradient?: string;
  [member: string]: unknown;
}

export interface PanelChart {
  /**
   * "pie", "doughnut", "polarArea", "bar", "horizontalBar", "line" or "radar". "POLAR_AREA" draws the columns `LABEL`
   * and `DATA`; "CUSTOM_DOUGHNUT_CHART" and "SERIES_CHART_PANEL" draw `DESCR` and `CNT`.
   */
  chartType?: string;
  labels?: string[];
  /** Column of the labels, where the rows have them. */
  label_column?: string;
  datasets?: PanelSeries[];
  /** Red, green and blue of each slice or series. */
  colors?: number[][];
  options?: PanelChartOptions;
  /** For "POLAR_AREA": the first series takes the values of the rows. */
  polar_area_json?: { datasets: PanelSeries[] };
  /** A picture of the bundle, or an address. */
  image?: string;
  /** Columns of the row that the board is about, or texts. */
  table_header?: string;
  title_column?: string;
  /** Column whose value stands under the chart. */
  chart_info_column?: string;
}

export interface PanelTab {
  title: string;
  chartConfig?: Pick<PanelChart, 'chartType' | 'options' | 'label_column'>;
  datasets?: PanelSeries[];
  labels?: string[];
  summary?: TabSummary;
}
/**
 * Texts are templates, and the figure is an expression, over the tab's totals: `<b>{{AMOUNT}}</b>`, `DONE * 100 /
 * PLAN`.
 */
export interface TabSummary {
  /** Columns that are totalled. */
  sum?: string;
  chartdata?: number | string;
  summary_info_text?: string;
  summary_subinfo_text?: string;
}
