import { checkNull, parseXml, xmlElement } from '../base/index.ts';

/**
 * The app's own dashboard and the reports on it.
 *
 * `GET StaticDashboardServlet` gives the pages, whose components stand below each other:
 *
 *   <Root><DASHBOARD_PAGE><PAGE_ID>1</PAGE_ID><COMP_TYPE>GWT</COMP_TYPE><TITLE>Sales</TITLE>
 *     <DASHBOARD_COMPS><COMP id="sales" type="GWT" uri="sales_overview" groups="CRM,SCM"/></DASHBOARD_COMPS>
 *   </DASHBOARD_PAGE></Root>
 *
 * A component of the type "GWT" is a report by its name, one of the type "QV" a dashboard of the component bundle,
 * which has its page to itself. An address, from "http" or "/" on, shows in a frame. `groups` are the application
 * groups whose users begin with the page.
 */
export interface PageComponent {
  id: string;
  type: string;
  uri: string;
  groups: string;
}
/** A page of the app's own dashboard, with what stands on it. */
export interface DashBoardPage {
  id: string;
  type: string;
  title: string;
  components: PageComponent[];
}

export const writeDashboardPages = (pages: readonly DashBoardPage[]): string => {
  const written = pages.map(({ id, type, title, components }) => {
    const parts = components.map((component) => xmlElement('COMP', { ...component })).join('');
    const elements = { PAGE_ID: id, COMP_TYPE: type, TITLE: title, DASHBOARD_COMPS: { xml: parts } };
    const xml = Object.entries(elements).map(([name, value]) => xmlElement(name, {}, value));
    return xmlElement('DASHBOARD_PAGE', {}, { xml: xml.join('') });
  });
  return `<Root>${written.join('')}</Root>`;
};

export function readDashboardPages(text: string): DashBoardPage[] {
  return [...parseXml(text).getElementsByTagName('DASHBOARD_PAGE')].map((page) => {
    const textOf = (name: string) => checkNull([...page.children].find(({ tagName }) => tagName === name)?.textContent);
    const components = [...page.getElementsByTagName('COMP')].map((component) => {
      const attribute = (name: string) => checkNull(component.getAttribute(name));
      return { id: attribute('id'), type: attribute('type'), uri: attribute('uri'), groups: attribute('groups') };
    });
    return { id: textOf('PAGE_ID'), type: textOf('COMP_TYPE'), title: textOf('TITLE') || 'No Page title', components };
  });
}

/**
 * `POST ParentMetaDataServlet` with `fileName` answers a report as JSON. Its member "metaData" is XML:
 *
 *   <Root><page_title>Sales</page_title><sub_title>This year</sub_title><filters display='Y'/><smart_filters/>
 *     <view id='1' name='Overview'/><view id='2' name='Goods'/></Root>
 *
 * `filters` with `display='Y'`: the user sets the filters before anything is asked. `smart_filters`: a component with a
 * group column shows one group at a time. The other members are `ReportParts`.
 */
export interface ReportMetadata extends ReportParts {
  metaData: string;
}
export interface ReportParts {
  /** Filters of the report. The values that a data source gets are theirs, in this order. */
  scope: ScopeParameter[];
  sources: DataSource[];
  components: ReportComponent[];
  /** The report's charts can be sent to the server, which makes a document of them with this title and remark. */
  export?: { title: string; remark: string };
}

/** Members of a report that are numbers: see `parseRecords`. */
export const reportNumbers = ['height', 'innerRadius'];

/**
 * Type of a filter: "1" text, "2" one value of a list, "3" one or several records of a look-up, "4" a date, "5" one
 * record of a look-up, "6" a month as yyyyMM.
 */
export type ScopeType = '1' | '2' | '3' | '4' | '5' | '6';
/** A filter of a report. */
export interface ScopeParameter {
  /** Name of the filter in requests for data. */
  name: string;
  /** Name by which a link of another report sets the filter. */
  linkName: string;
  description: string;
  column: string;
  type: ScopeType;
  /** "1": the value stands in the report's heading. */
  showOnTitle?: string;
  required?: boolean;
  /** Value that the filter begins with. Dates and months may also be days or months from now: "-30", "0". */
  value?: string;
  /** Code and text. */
  options?: [string, string][];
  popHelp?: { objName: string; fieldName: string };
}

/**
 * A source of rows. A servlet is asked for `path` with the scope's values, `dataSourceName`, `reportName` and
 * `viewOptionSelectd`; a data model is found by its name. Rows are `{"0": {"REGION": "North", "SALES": 120}, "1":
 * {…}}`.
 */
export interface DataSource {
  name: string;
  path: string;
  type: 'servlet' | 'datamodel';
}
export type Cell = string | number | boolean | null;
export type ReportRow = Record<string, Cell>;

export const writeReportRows = (rows: readonly ReportRow[]): string => JSON.stringify({ ...rows });
/** Reads the rows of a data source. Throws an error with a message for the user when the text holds none. */
export function readReportRows(text: string): ReportRow[] {
  let rows: unknown;
  try {
    rows = JSON.parse(text);
  } catch {
    // The answer was cut off on the way.
  }
  if (!rows || typeof rows !== 'object') throw new Error('The figures did not arrive whole. Please try again.');
  return Object.values(rows).filter((row): row is ReportRow => Boolean(row) && typeof row === 'object');
}

/**
 * Kind of a report's component: "serial" and "stack" are bars, horizontal bars or lines, "pie" is a doughnut if it has
 * an inner radius, "bubble" takes its value columns for x, y and radius. "heatmap" has a row for each cell, "india" one
 * for each state. "grid" can be sorted and has links, "table" has grouped heads and marked rows, "card" fills a
 * template for each row.
 */
export type ComponentKind = 'serial' | 'stack' | 'pie' | 'bubble' | 'heatmap' | 'india' | 'grid' | 'table' | 'card';

/** A chart, table or list of cards in a report. */
export interface ReportComponent {
  id: string;
  title: string;
  kind: ComponentKind;
  /** Name of its data source. */
  source: string;
  /** Views that it belongs to; all where none are named. */
  views?: string[];
  isWide?: boolean;
  /** In pixels. */
  height?: number;
  /** Columns whose texts name a row; for a heat map the column across, and the one down. */
  labels?: string[];
  values?: ValueColumn[];
  /** How a serial chart draws its values; "lying" means horizontal bars. */
  shape?: 'bar' | 'lying' | 'line';
  innerRadius?: number;
  /** Columns whose sum stands beside the title, and the name of this sum. */
  summary?: string[];
  summaryName?: string;
  /** Column whose values part the rows into groups. */
  group?: string;
  /** For cards: markup with column names in braces. */
  template?: string;
  /** "vertical" puts three cards side by side, "table" makes one table of all rows, "list" one below the other. */
  layout?: 'vertical' | 'table' | 'list';
  /** A press opens another component of the report below, with the rows that agree in this column. */
  drill?: { component: string; column: string };
  /** Whether the component shows only when a press on another one opens it (`drill`). */
  isDrilled?: boolean;
  /**
   * A press leads to another report. `values` has the columns whose values its filters get, by their `linkName`. For
   * columns of codes, `names` has the columns with the names that belong to them.
   */
  link?: { report: string; title: string; values: Record<string, string>; names?: Record<string, string> };
  /** A press offers what can be done with the record of an object, whose key is in the column. */
  record?: { objName: string; column: string };
  /** Column with the name of a person, which opens his compliance grid. */
  person?: string;
}
/** A column of the rows that a component draws. */
export interface ValueColumn {
  column: string;
  title: string;
  /** Heading over neighbouring columns of a table. */
  group?: string;
  align?: 'left' | 'right';
}

/**
 * `POST QCBatchExportPDFServlet` takes the charts of a report as PNG files, each named as in `imgNameList`, with
 * `userID`, `rptTitle` and `remark`. It answers "success".
 */
export const batchExportServlet = 'QCBatchExportPDFServlet';

/** The suite's own page of a person's visits against his plan; asked with `personName` and the report's filters. */
export const compliancePage = 'dwh/GwtDashboardPage.html';

/**
 * Work summaries: data sources about the user's own day and month, without filters. The app adds the work that was
 * entered on the device and that the server does not have yet. It changes these columns:
 *
 * | column | holds |
 * | --- | --- |
 * | `tc`, `pc`, `eco` | calls that were made; outlets that have ordered, on a day and in the month |
 * | `ordval`, `display`, `tlsd` | value of the orders, displays, order lines (in a month: on the average of its days) |
 * | `To_Calls`, `callbal` | planned calls, and those that are left; the app does not change the former |
 * | `sku_name`, `outlet_booked`, `qty_booked` | an item, the outlets that have ordered it, and the quantity |
 * | `event_date`, `Strg_Code` | a day of the month, and the codes of its outlets, with commas |
 * | `day_tlsd`, `day_count` | order lines and days of the month up to that day |
 */
export const workSummaries = [
  'CurrentDayWorkSKUDtlServlet',
  'CurrentDaySummaryDetailServlet',
  'MTDWorkDetailServlet',
  'MTDWorkSummaryServlet',
  'CurrentDayWorkDtlServlet',
  'CurrentDaySummaryServlet',
  'MTDWorkDtlParentServlet',
  'MTDWorkParentServlet',
] as const;
export type WorkSummary = (typeof workSummaries)[number];
