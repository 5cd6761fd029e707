import { pageStore } from '../base/index.ts';
import type { PanelDefinition } from './boards.ts';

/**
 * Dashboards that the component bundle draws. `GET rest/dashboard/metadata/NAME` answers one as JSON.
 *
 * Settled: a dashboard has views, a view has tiles, and a tile names the data source of its rows. Those of the type
 * "servlet" answer at `/tarvex/` and their `value`, filtered by the parameters of the dashboard's filters:
 * `{"result": {"status": "success"}, "data": [{"REGION": "North", "AMOUNT": 1200}, …]}`; without rows, `result.message`
 * may say why. Those of the type "datamodel" are data models. Column names are compared without regard to case.
 */
export interface ComponentDashboard {
  result?: string;
  name: string;
  title: string;
  /** Separated by commas: CURRENT_MONTH, CURRENT_YEAR, or a text as it stands. */
  sub_title?: string;
  filters?: { filter: FilterDefinition[] };
  views: DashboardView[];
  data_sources: DashboardSource[];
  /** Links of the whole dashboard. A tile has its own. */
  links?: DashboardLink[];
  /** Tiles that open in the place of another one, by the name that its `link_metadata` gives. */
  drill_downs?: Record<string, TileDefinition>;
}

/** Members of metadata that are texts. Servers may write them as numbers: a year, or the flag 1. */
const textMembers = new Set(
  'changedValue data default_value display FormNo link_columns multi_opt show_ontitle sortOrder sub_title title'.split(
    ' ',
  ),
);

const isEmptyValue = (value: unknown) => value === '' || (Array.isArray(value) && !value.length);

/**
 * Copies a part of metadata without members that are `null`, which mean the same as missing ones. An empty
 * `changedValue` is left out, too: only the user can empty a filter, and in metadata the default counts.
 */
function tidyMetadata(value: unknown, name = ''): unknown {
  if (typeof value === 'number' && textMembers.has(name)) return String(value);
  if (Array.isArray(value)) return value.filter((item) => item !== null).map((item) => tidyMetadata(item, name));
  if (value === null || typeof value !== 'object') return value;
  const members = Object.entries(value).filter(
    ([key, member]) => member !== null && !(key === 'changedValue' && isEmptyValue(member)),
  );
  return Object.fromEntries(members.map(([key, member]) => [key, tidyMetadata(member, key)]));
}

/** Reads the metadata of a dashboard. Null for the answer to a name that the suite does not know. */
export function readComponentDashboard(answer: unknown): ComponentDashboard | null {
  const dashboard = tidyMetadata(answer) as Partial<ComponentDashboard> | null;
  const { result = 'success', views } = dashboard ?? {};
  return result === 'success' && Array.isArray(views) ? (dashboard as ComponentDashboard) : null;
}

const dashboardPrefix = 'dashboard_';
/** Returns the name of the dashboard that a menu entry opens, by its object's name. Null for other components. */
export const dashboardNameOf = (objName: string): string | null =>
  objName.startsWith(dashboardPrefix) ? objName.replaceAll(dashboardPrefix, '') : null;

/** Key of the copy that the device keeps of a dashboard; see `componentCopies`. */
export const dashboardCopyKey = (name: string): string => name + (pageStore().getItem('userName') ?? '');

export interface DashboardView {
  name: string;
  /** The dashboard opens with this view. */
  selected?: boolean;
  tiles: TileDefinition[];
}

export interface DashboardSource {
  /** "servlet" or "datamodel", in any letter case. */
  type: string;
  value: string;
  /** Function of the page that gets the data: one of `sourceCallbacks`. */
  callbackJSFunction?: string;
  /** For data models: the filters for which the server picks the rows, separated by "&". The app applies all others. */
  scope_key?: string;
}

/**
 * A filter of a dashboard. Its `type` is "1" for one or several values from a list or a look-up, "2" for visible
 * options to tick, "4" for a date, "5" for a month (MM/yyyy), "6" for a year, "8" for sites.
 */
export interface FilterDefinition {
  col_name: string;
  col_descr: string;
  type: string | number;
  /** A value; for dates CURRENT_DATE or a call of LAST, NEXT or QUARTER, for months and years CURRENT_DATE too. */
  default_value?: string;
  /** "1": stands in the dashboard's subtitle. */
  show_ontitle?: string | number;
  /** Value that the user has set, or that comes from the row of another tile by which this one was opened. */
  changedValue?: string | string[];
  /** Names of the records that the user has looked up, in place of their keys. */
  changedText?: string;
  /** "1": several values. */
  multi_opt?: string;
  values?: FilterValues;
  /** The field whose look-up gives the values, where they don't stand here. */
  pophelp?: {
    obj_name: string;
    field_name: string;
    /** Shows the rows as a tree: columns with the value of a row and of the one above it, and how a row is written. */
    tree?: { value: string; parent: string; template?: string };
  };
  /** For sites: the user's own entity and facility, so that he need not look them up. */
  own?: { finEntity?: string; facilityCode?: string };
}
export interface FilterValues {
  selectAll?: 'true' | 'false';
  item: { data: string; display: string }[];
}

/** Row of a data source: texts and numbers by column. */
export type DashboardRow = Record<string, unknown>;

export interface SourceAnswer {
  result?: { status?: string; message?: string };
  /** Rows; some kinds of tile ask for a record of their own. */
  data?: unknown;
  [key: string]: unknown;
}

/**
 * Reads the answer of a data source. The rows may stand alone, and they may be a JSON text. Throws when such a text is
 * broken, and when there is no answer.
 */
export function readSourceAnswer(answer: unknown): SourceAnswer {
  const parse = (value: unknown) =>
    typeof value === 'string' ? (JSON.parse(value.trim() || 'null') as unknown) : value;
  const content = parse(answer) as unknown[] | SourceAnswer | null;
  if (!content) throw new Error('no answer');
  if (Array.isArray(content)) return { data: content };
  const { data, ...others } = content;
  return data === undefined ? others : { ...others, data: parse(data) };
}

/** Definition of a tile. Each kind of tile reads only its own parts, so that the list may grow. */
export interface TileDefinition {
  id: string;
  /** The element that draws the tile: "chart-component", "qv-table", … */
  kind: string;
  title?: string;
  /** `value` of one of the dashboard's sources. A tile without one is drawn without data. */
  data_source?: string;
  /** "full": as wide as the page; else two and more stand side by side where there is room. */
  width?: 'full';
  height?: number;
  /** Object that the rows are records of, for the links. */
  obj_name?: string;
  links?: DashboardLink[];
  add_link?: DashboardLink;
  /** Filters of a tile that opens in the place of another one. They are filled from the row that was tapped. */
  filters?: { filter: FilterDefinition[] };
  column_group?: ColumnGroup[];

  /** For a chart: "H_BAR", or else a doughnut. */
  chart_type?: string;
  table?: TableDefinition;
  /** For pivot reports: the object that layouts are saved under; "charts" or a grid; the kind of the chart or grid. */
  reportName?: string;
  viewType?: string;
  type?: string;
  columnsList?: SliceField[];
  /** A file of the suite's server that holds the rows. */
  filename?: string;
  slice?: TileSlice;
  /** For a feed or a tree: how a row is written, with placeholders. */
  template?: string;
  feed?: FeedDefinition;
  tree?: TreeDefinition;
  /** For a board of cards, charts, tables and tabs: one entry a panel. */
  composite?: PanelDefinition[];
}

/** A row of a tile of key figures. */
export interface KeyFigure {
  detail: {
    keyValue: string | number;
    keyName: string;
    /** Background colour of the figure's box. */
    color?: string;
    /** A picture of the bundle, or an address. */
    image?: string;
  };
}

/** A field of a pivot report: a column by whose values the rows are grouped. Other properties are kept, too. */
export interface SliceField {
  uniqueName: string;
  caption?: string;
  sort?: 'asc' | 'desc';
  /** Values of the column that come first, in this order. */
  sortOrder?: string[] | '';
  [member: string]: unknown;
}
/** A column of a pivot report whose figures are added up, counted or the like. */
export interface SliceMeasure {
  uniqueName: string;
  caption?: string;
  /** "sum", "average", "count", "min" or "max", in any letter case. */
  aggregation?: string;
  [member: string]: unknown;
}
/** The fields and measures with which a pivot report begins. */
export interface TileSlice {
  rows?: SliceField[];
  columns?: SliceField[];
  measures?: SliceMeasure[];
  /** "on", "off", "rows" or "columns". */
  showGrandTotals?: string;
  showTotals?: string;
}

/**
 * Columns that belong together: what a chart counts or groups by, and where a tap on them leads. Metadata write them in
 * several ways, which `columnGroups` reads.
 */
export interface ColumnGroup extends Partial<GroupColumn> {
  id: string;
  /** Without them the group is its own column. */
  columns?: GroupColumn | GroupColumn[];
  link_metadata?: string;
  /** Columns of the tapped row that filter the opened tile too, separated by commas. */
  link_columns?: string;
}
/** A column of a group as the metadata write it; `TileColumn` is the same as tiles read it. */
export interface GroupColumn {
  id: string;
  /** Column of the rows. In pivot reports the id is the column, and this its caption. */
  value: string;
  /** "COUNT", "GROUP_BY", or the function of a pivot report. Some metadata write `aggrFunction`. */
  aggFunction?: string;
  aggrFunction?: string;
  /** True for the column whose texts label the figures of a chart. */
  key?: boolean | string;
  type?: string;
  /** Values of the column that come first, separated by commas. */
  sortOrder?: string;
}

/** A group as tiles read it. Texts that the metadata lack are empty. */
export interface TileColumnGroup {
  id: string;
  columns: TileColumn[];
  link_metadata: string;
  link_columns: string[];
}
export interface TileColumn {
  id: string;
  value: string;
  aggregation: string;
  isKey: boolean;
  type: string;
  sortOrder: string[];
}

const partsOf = (text = ''): string[] =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

const readColumn = (column: Partial<GroupColumn> & { id: string }): TileColumn => ({
  id: column.id,
  value: column.value ?? '',
  aggregation: column.aggFunction ?? column.aggrFunction ?? '',
  isKey: Boolean(column.key) && column.key !== 'false',
  type: column.type ?? '',
  sortOrder: partsOf(column.sortOrder),
});

/** Reads the column groups of a tile, in whatever form its metadata write them. */
export const columnGroups = ({ column_group = [] }: Pick<TileDefinition, 'column_group'>): TileColumnGroup[] =>
  [column_group].flat().map((group) => ({
    id: group.id,
    columns: [group.columns ?? group].flat().map(readColumn),
    link_metadata: group.link_metadata ?? '',
    link_columns: partsOf(group.link_columns),
  }));

/**
 * A feed lists its rows, each written by the tile's `template`. Rows with a CURR_STATUS ("Y" or "N") have a switch for
 * it. Markup may call `onDrillDown('TILE', context, 'COLUMN')` and `performAction('TITLE OF A LINK', context)`.
 */
export interface FeedDefinition {
  /** Markup over all rows, in place of the list. */
  template?: string;
  /** Links of each row. */
  links?: DashboardLink[];
  /** Column with the key of the row's record; `obj_name` of the tile is its object. */
  key?: string;
}

/** Shows rows as a tree: a row's `parent` is the `value` of the row above it. */
export interface TreeDefinition {
  /** Column with the value of a row, and the one with the value of the row above it. */
  value: string;
  parent: string;
  /** File of the bundle that tells how items are written (`TreeLayoutFile`), where the tile has no `template`. */
  layout?: string;
}
/** `angplugin/assets/NAME.json` */
export interface TreeLayoutFile {
  /** One for each level; the last one serves for all below it. */
  templates?: string[];
  /** Place of the arrow that opens an item. */
  position?: 'left' | 'right';
}

export interface TableDefinition {
  columns: TableColumn[];
  /** Columns with a total under the table. */
  sum?: string[];
  /** Neighbouring rows that agree in this column share its cell. */
  group_by?: string;
  /** Number of columns at the left that stay while the table scrolls sideways. */
  freeze?: number;
  /** Whether the table shows its rows page by page. */
  paginator?: boolean;
}
export interface TableColumn {
  name: string;
  display: string;
  inputType?: 'number' | 'text';
  /** "N": hidden. */
  visible?: string;
  /** Whether the column stays while the table scrolls sideways. */
  sticky?: boolean;
  width?: string;
  /** Product group of the column, and the group's format code. */
  group_id?: string;
  format?: string;
  /** Content of the cell: a button "done", markup (from the column "NAME_html"), the row's total, or an input. */
  cell?: 'action' | 'html' | 'total' | 'edit';
  /** Makes the value a link, by the title of one of the tile's links. */
  link?: string;
}

/**
 * A link of a dashboard. The `LinkType` "CL" runs a function of the page, "A" opens a component over the page, and all
 * others open an object, report or dashboard.
 */
export interface DashboardLink {
  LinkType: string | number;
  LinkTitle: string;
  TargetObject: string;
  /** Key columns of the target, each with a part behind a dot: "order_no.1,site.2". */
  LinkArg?: string;
  /** "LINK" a component, "DASHBOARD" a dashboard. */
  LinkForm?: string;
  /** "1": the entry has a picture, which `Image` names. */
  FormNo?: string;
  Image?: string;
  /** For links that are made in the page. `callBack` gets the events of the component that the link opens. */
  handler?: (link: DashboardLink) => void;
  callBack?: (event: unknown) => void;
  [member: string]: unknown;
}

/** Returns the columns of the target's key, which `LinkArg` names. */
export const keyColumnsOf = ({ LinkArg = '' }: DashboardLink): string[] =>
  LinkArg.split(',')
    .map((entry) => entry.split('.')[0]!.trim())
    .filter(Boolean);

/** A dashboard's request to the app to open a link that leads out of it. */
export interface LinkRequest {
  linkInfo: DashboardLink;
  /** The target's key, each value followed by ":". */
  pkFieldValue: string;
  objName: string;
  isAnyRowSelected: boolean;
  /** The row as JSON without braces and quotes: "order_no:SO-1,amount:12". */
  feedData: string;
  /** The row itself: its values may hold commas. */
  record?: DashboardRow;
}
