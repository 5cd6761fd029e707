import { figureLanguage } from '../../../base/index.ts';
import type { CardRow, DashboardRow, PanelChart, PanelDefinition, PanelType } from '../../../contract/index.ts';
import { memberColours } from '../engine/colours.ts';
import { textIn } from '../engine/rows.ts';
import { GROUP_BY_KEYS, SUM } from './model/composite-utils.ts';

/** Content made from one `PanelDefinition` of a board. Each field that is set is drawn by panels of its own kind. */
export interface PanelData {
  /** Groups of cards, one card panel each. */
  compObjects?: { title: string; cards: CardRow[] }[];
  tableObjects?: DashboardRow[];
  chartData?: DashboardRow[];
  chartConfig?: PanelChart;
  /** Rows with several charts each, for the kind "SERIES_CHART_PANEL". */
  chart_component_data?: CardRow[];
  /** Colours of the columns in those charts. */
  bgColorArr?: string[];
  tabData?: DashboardRow[];
  /** Heading over panels that have no title bar. */
  heading?: string;
}

type BuildPanel = (rows: CardRow[], config: PanelDefinition) => PanelData;

const firstChart = ({ chartConfig = {} }: PanelDefinition): PanelChart => [chartConfig].flat()[0] ?? {};

function buildCards(rows: CardRow[], { title = '', card_group }: PanelDefinition): PanelData {
  if (!card_group) return { compObjects: [{ title, cards: rows }] };
  const groups = GROUP_BY_KEYS(rows, card_group);
  return { heading: title, compObjects: groups.map((cards) => ({ title: textIn(cards[0]!, card_group), cards })) };
}

/** A doughnut of amounts by their names, with the total and the month in the middle. */
function buildPieChartData(chartData: CardRow[], config: PanelDefinition): PanelData {
  const month = textIn(chartData[0] ?? {}, 'EXP_DATE');
  const chartCenterText = `${SUM(chartData, 'AMOUNT').toLocaleString(figureLanguage)}\n${month}`.trim();
  const { options, ...rest } = firstChart(config);
  const series = { chartType: 'doughnut', label_column: 'DESCR', datasets: [{ column: 'AMOUNT' }] };
  const chartConfig = { ...series, ...rest, options: { chartCenterText, ...options } };
  return { chartData, chartConfig, heading: config.title };
}

/** By kind of panel: the function that makes its content of the rows. */
export const panelKinds: Record<PanelType, BuildPanel> = {
  CARD: buildCards,
  BANNER_CARD: buildCards,
  CHART_CARD: (cards, { title = '' }) => ({ compObjects: [{ title, cards }] }),
  LEADERBOARD: (data, { title = '', row }) => ({ compObjects: [{ title, cards: [{ ...row, data }] }] }),
  CHART: (chartData, config) => ({ chartData, chartConfig: firstChart(config), heading: config.title }),
  PIE: buildPieChartData,
  SERIES_CHART_PANEL(rows, config) {
    const columns = firstChart(config).datasets?.map(({ column = '' }) => column) ?? [];
    return { chart_component_data: rows, bgColorArr: memberColours('', columns), heading: config.title };
  },
  TABLE: (tableObjects, { title }) => ({ tableObjects, heading: title }),
  TAB: (tabData, { title }) => ({ tabData, heading: title }),
};
