import { Injectable } from '@angular/core';
import type { Chart, Plugin } from 'chart.js';
import { figureLanguage } from '../../../../base/index.ts';
import type { PanelChartOptions } from '../../../../contract/index.ts';
import { chartColour, writeCentreText, writeValues } from '../../../../media/index.ts';
import { formatPieColors, rgba, type Colour, type ColourSet } from '../../tiles/chart/colour-sets.ts';

/** The part of a chart's element that the drawing hooks read. */
export interface ChartElement {
  options(): PanelChartOptions;
  /** Each series with its values. */
  series(): { data: unknown[] }[];
}

const formatValue = (value: unknown): string =>
  typeof value === 'number' ? value.toLocaleString(figureLanguage) : String(value ?? '');

function addTextInsideDoughnut(this: ChartElement, chart: Chart): void {
  const text = this.options().chartCenterText;
  const total = () => (this.series()[0]?.data ?? []).reduce<number>((sum, value) => sum + (Number(value) || 0), 0);
  writeCentreText(chart, typeof text === 'string' ? text : formatValue(total()));
}

function addTextAfterBars(this: ChartElement, chart: Chart): void {
  writeValues(chart, (series, index) => formatValue(this.series()[series]?.data[index]));
}

/** Most letters in a line of a label. A longer word stays whole. */
const lineLength = 12;
function addMultiLineLbl(this: ChartElement, { data }: Chart): void {
  const lines = new RegExp(`(?=\\S).{1,${lineLength}}(?=\\s|$)|\\S+`, 'g');
  data.labels = data.labels?.map((label) => {
    const parts = String(label).match(lines) ?? [''];
    return parts.length > 1 ? parts : parts[0];
  });
}

const linearGradients: Record<string, [light: string, dark: string]> = {
  blue: ['#00c9ff', '#007bab'],
  violet: ['#c3b3f7', '#7053cc'],
  green: ['#00e1af', '#01a27f'],
  orange: ['#ffac83', '#e47842'],
  gray: ['#666666', '#333333'],
  default: ['#666666', '#333333'],
};

/** Colours and drawing hooks for the charts of boards, by the names that their metadata have for them. */
@Injectable({ providedIn: 'root' })
export class QVCustomChartService {
  /** Drawing hooks for a type of chart. They run bound to the element of the chart. */
  getPlugins(type: string, options: PanelChartOptions, chart: ChartElement): Plugin[] {
    const plugin: Plugin = { id: 'board-texts' };
    if (type === 'pie' || type === 'doughnut') {
      if (options.chartCenterText) plugin.afterDraw = addTextInsideDoughnut.bind(chart);
    } else if (type === 'bar' || type === 'horizontalBar') {
      if (options.displayTopBar) plugin.afterDatasetsDraw = addTextAfterBars.bind(chart);
      if (options.displayMultiLineLbl) plugin.beforeInit = addMultiLineLbl.bind(chart);
    }
    return Object.keys(plugin).length > 1 ? [plugin] : [];
  }

  /**
   * Colours of the data set with this index. `count` is the number of its values, which slices have a colour each for.
   */
  getColors(type: string, index: number, count: number, opacity = 1): ColourSet {
    if (type === 'pie' || type === 'doughnut') return this.formatPieColors(this.generateColors(count), opacity);
    if (type === 'polarArea') return this.formatPolarAreaColors(this.generateColors(count), opacity);
    const colour = this.generateColor(index);
    if (type === 'line' || type === 'radar') return this.formatLineColor(colour, type === 'radar' ? 0.3 : 0.15);
    return this.formatBarColor(colour, opacity);
  }

  readonly formatPieColors = formatPieColors;
  formatPolarAreaColors = (colours: readonly Colour[], opacity: number): ColourSet =>
    formatPieColors(colours, opacity * 0.7, 1);
  formatLineColor = (colour: Colour, opacity: number): ColourSet => ({
    backgroundColor: rgba(colour, opacity),
    borderColor: rgba(colour, 1),
    borderWidth: 2,
    pointBackgroundColor: rgba(colour, 1),
    pointBorderColor: '#fff',
    pointHoverBackgroundColor: '#fff',
    pointHoverBorderColor: rgba(colour, 1),
  });
  formatBarColor = (colour: Colour, opacity: number): ColourSet => ({
    backgroundColor: rgba(colour, opacity),
    borderColor: rgba(colour, 1),
    borderWidth: 0,
  });

  generateColor = chartColour;
  generateColors = (count: number): string[] => Array.from({ length: count }, (_, index) => chartColour(index));

  /** The gradient of this name for a canvas; undefined for an unknown name. */
  getGradient(context: CanvasRenderingContext2D, name: string): CanvasGradient | undefined {
    const colours = Object.hasOwn(linearGradients, name) ? linearGradients[name] : undefined;
    if (!colours) return undefined;
    const gradient = context.createLinearGradient(200, 0, 0, -200);
    colours.forEach((colour, offset) => gradient.addColorStop(offset, colour));
    return gradient;
  }
}
