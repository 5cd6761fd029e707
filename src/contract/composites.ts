/** Rules that change a tile's rows before they are drawn. Their expressions see the row as `data`. */
export interface DataFormat {
  formatCondition: string;
  formatExpressions: string[];
}

/** Options of the chart library, and those that the suite adds to them. */
export interface CompositeChartOptions {
  chartCenterText?: string | boolean;
  /** Each bar has its value beside it. */
  displayTopBar?: boolean;
  displayMultiLineLbl?: boolean;
  /** In pixels. */
  height?: number;
  [option: string]: unknown;
}

export interface CompositeChart {
  /** "pie", "doughnut", "polarArea", "bar", "horizontalBar", "line", "radar", or the kind of a chart panel. */
  chartType?: string;
  labels?: string[];
  datasets?: { label?: string; data: unknown[]; [member: string]: unknown }[];
  colors?: number[][];
  options?: CompositeChartOptions;
  polar_area_json?: { datasets: { data?: unknown[]; [member: string]: unknown }[] };
  /** A picture of the bundle, or an address. */
  image?: string;
  /** Columns of the parent data, or texts. */
  table_header?: string;
  title_column?: string;
  chart_info_column?: string;
  [member: string]: unknown;
}

export interface CompositeTab {
  title: string;
  chartConfig?: CompositeChart;
  datasets?: CompositeChart['datasets'];
  labels?: string[];
  summary?: { chartdata?: unknown; summary_info_text?: string; summary_subinfo_text?: string };
}

/** One panel of a composite tile, or several of one kind. Which members count depends on `component_type`. */
export interface CompositeDefinition {
  id: string;
  component_type: string;
  /** Class, width and height of the element. */
  compositeCss?: string;
  compositeWidth?: string;
  compositeHeight?: string;
  dataFormats?: DataFormat[];
  /** Of a chart panel; cards and series panels have a list. */
  chartConfig?: CompositeChart | CompositeChart[];
  customCss?: boolean;
  /** Columns of a chart panel's summary. */
  summary?: Partial<
    Record<'info_column' | 'subinfo_column' | 'sh_descr' | 'sales_growth_val' | 'sales_growth_icon', string>
  >;
  formatValue?: boolean | string;
  tabs?: CompositeTab[];
  [member: string]: unknown;
}
