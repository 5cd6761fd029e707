import type { ArcElement, Chart, ChartConfiguration } from 'chart.js';

type Write = (text: string, x: number, y: number, colour?: string) => void;

/** Runs a function that writes texts on a chart, in the chart's font and colour. */
function drawTexts(chart: Chart, run: (write: Write, setFont: (size: number, weight?: string) => void) => void) {
  const { ctx: context, options } = chart;
  context.save();
  const setFont = (size: number, weight = '') =>
    (context.font = `${weight} ${size}px ${options.font?.family ?? 'sans-serif'}`.trim());
  setFont(Number(options.font?.size));
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  run((text, x, y, colour = String(options.color)) => {
    context.fillStyle = colour;
    context.fillText(text, x, y);
  }, setFont);
  context.restore();
}

/** Writes a text into the middle of a doughnut or pie. The first line is a figure that stands out from the others. */
export function writeCentreText(chart: Chart, text: string): void {
  const { chartArea } = chart;
  const ring = chart.getDatasetMeta(0).data[0] as ArcElement | undefined;
  const { x, y, innerRadius, outerRadius } = ring ?? {
    x: (chartArea.left + chartArea.right) / 2,
    y: (chartArea.top + chartArea.bottom) / 2,
    innerRadius: Infinity,
    outerRadius: Infinity,
  };
  const room = (innerRadius || outerRadius) * 1.5;
  const size = Number(chart.options.font?.size);
  drawTexts(chart, (write, setFont) =>
    text.split('\n').forEach((line, index, lines) => {
      const fullSize = index ? size : size * 1.6;
      const weight = index ? '' : 'bold';
      setFont(fullSize, weight);
      // A small ring gets a smaller text.
      setFont(fullSize * Math.min(1, room / chart.ctx.measureText(line).width), weight);
      write(line, x, y + (index - (lines.length - 1) / 2) * size * 1.5);
    }),
  );
}

/**
 * Writes the values of a chart: beside horizontal bars, above others, in the middle of slices. A value that has no room
 * beside its bar stands in the bar, because the edge would cut it.
 */
export function writeValues(chart: Chart, textAt: (series: number, index: number) => string): void {
  const isRound = ['pie', 'doughnut', 'polarArea'].includes((chart.config as ChartConfiguration).type);
  const isHorizontal = chart.options.indexAxis === 'y';
  drawTexts(chart, (write) => {
    for (const { data, index: seriesIndex } of chart.getSortedVisibleDatasetMetas())
      data.forEach((element, index) => {
        const text = textAt(seriesIndex, index);
        const { x, y } = element.tooltipPosition(true) as { x: number; y: number };
        const { width: room = Infinity, base } = element as { width?: number; base?: number };
        const { width } = chart.ctx.measureText(text);
        // A bar below zero ends at its left or lower side.
        const right = isHorizontal ? Math.max(x, base ?? x) : x;
        const top = isHorizontal ? y : Math.min(y, base ?? y);
        if (isRound) write(text, x, y, '#fff');
        else if (isHorizontal && right + 6 + width > chart.width) write(text, right - width / 2 - 6, y, '#fff');
        else if (isHorizontal) write(text, right + width / 2 + 6, y);
        else if (width <= room + 4) write(text, x, top - 10);
      });
  });
}
