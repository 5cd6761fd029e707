/*
 * Draws the rows of a report component into its tile, in a way chosen by the component's kind. A
 * creator first sets up what outlasts a single drawing, such as a chart view or `Portions`, and
 * the body that it returns gets the rows later through `draw`. Charts and the map hand figures to
 * a view, while cards and tables fill the container with elements. In charts, maps and cards a
 * press goes to the tile's host together with the row behind it, provided that the tile is
 * pressable.
 */
import type { ComponentKind, ReportRow } from '../../contract/index.ts';
import { actAsButton, h, loadPurifier, ServedPage } from '../../kit/index.ts';
import { ChartView, CountryMap, keepFiguresWhole, type ChartMark } from '../../media/index.ts';
import { tellFailure } from '../../net/index.ts';
import { fillCard, fillTable } from '../data/cards.ts';
import { formatWithSuffix, numberOf } from '../data/cells.ts';
import { drawingOf, heightOf, labelOf, rowOfMark } from '../data/drawing.ts';
import { CustomGrid, creatFlxTbl } from './grid.ts';
import type { CardLink } from './popups.ts';
import { Portions } from './portions.ts';
import type { ReportTile } from './tile.ts';

/** Draws the rows of a component into its tile. */
export interface TileBody {
  draw(rows: ReportRow[]): Promise<void> | void;
  /**
   * Cards and tables have no picture, so a caller must check that this method exists.
   */
  toPng?(): Promise<Blob | null>;
  dispose?(): void;
}
type CreateBody = (place: HTMLElement, tile: ReportTile) => TileBody;

const chart: CreateBody = (container, tile) => {
  // A chart with many bars is higher than its place, and scrolls in it.
  const chartElement = h('div');
  container.replaceChildren(chartElement);
  const view = new ChartView(chartElement);
  const { component, host } = tile;
  const onSelect = (rows: ReportRow[]) => (mark: ChartMark) => {
    const row = rowOfMark(component, rows, mark);
    if (row) host.press(tile, row, { column: mark.name });
  };
  // Draws as many rows as the width allows, or all of them if `isComplete`. The action that it
  // offers calls it again with the same rows and the opposite choice.
  const draw = async (rows: ReportRow[], isComplete = false): Promise<void> => {
    // A screen that is hidden behind another one has no width yet.
    const width = container.clientWidth || document.documentElement.clientWidth;
    // Larger text leaves room for fewer bars: with a root font of 20px the scale is 1.25, and a
    // width of 400 counts as 320.
    const textScale = parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
    const drawing = drawingOf(component, rows, isComplete ? Infinity : width / textScale)!;
    const offerDrawing = (name: string, all: boolean) =>
      tile.showAction(name, () => void draw(rows, all).catch(tellFailure));
    if (isComplete) offerDrawing('Show fewer', false);
    else if (drawing.zoom) offerDrawing(`Show all ${rows.length}`, true);
    // The chart fills its place at least, and grows beyond it when its rows need more height.
    chartElement.style.height = `max(100%, ${heightOf(component, rows)}rem)`;
    // `onSelect` is bound to the rows of this drawing, so a mark is looked up among the rows that
    // the user sees.
    await view.draw({ ...drawing, ...(tile.isPressable && { onSelect: onSelect(rows) }) });
  };
  return {
    draw: (rows) => draw(rows),
    toPng: () => view.toPng(),
    dispose: () => view.dispose(),
  };
};

const india: CreateBody = (container, tile) => {
  const map = new CountryMap(container);
  const { component, host } = tile;
  const { title, values: [value] = [] } = component;
  return {
    draw(rows) {
      // Of several rows with the same label the last one counts, both for the figure on the map
      // and for the press.
      const states = new Map(rows.map((row) => [labelOf(component, row), row]));
      const onSelect = (name: string) => host.press(tile, states.get(name)!, { column: value?.title ?? '' });
      return map.draw({
        title,
        values: new Map([...states].map(([label, row]) => [label, numberOf(row[value?.column ?? '']) ?? 0])),
        format: formatWithSuffix,
        onSelect: tile.isPressable ? onSelect : undefined,
      });
    },
    toPng: () => map.toPng(),
  };
};

/** Lets the user press an element to open what its row leads to, if the component leads anywhere. */
function makePressable(element: HTMLElement, tile: ReportTile, row: ReportRow): void {
  if (!tile.isPressable) return;
  element.classList.add('cardTable');
  element.addEventListener('click', ({ target }) => {
    // A link in the card leads elsewhere.
    const link = (target as Element).closest('a, button, [data-onclick]');
    // `closest` also finds the element itself or something around it. Neither is a link inside the
    // card, so the press still counts.
    if (!link || !element.contains(link) || link === element) tile.host.press(tile, row, { element });
  });
  // Screen readers would take a button's cells and links for one text.
  element.role ??= element.matches('tr') ? 'row' : 'group';
  actAsButton(element);
}

const cards: CreateBody = (container, tile) => {
  const { template = '', layout = 'list' } = tile.component;
  const portions = new Portions(container);
  container.classList.add(layout === 'vertical' ? 'report-cards' : 'cardVPnl');
  return {
    async draw(rows) {
      // Loaded here, because cards that scroll into sight must be drawn without a delay.
      await loadPurifier();
      // Links in the template's markup reach the host under this name.
      const functions = { linkFunction: (...link: CardLink) => tile.host.openLink(...link) };
      const context = { containerId: tile.element.id, parameters: tile.host.parameters };
      if (layout === 'table') {
        // The table must stand in the container before its rows can be looked up below.
        await new ServedPage(container).show(fillTable(template, rows, context), functions);
        const tableRows = container.querySelectorAll<HTMLElement>('tbody > tr');
        // Table rows and records are matched by position, so the template has to give one body row
        // for each record, in the same order.
        for (const [index, row] of rows.entries()) if (tableRows[index]) makePressable(tableRows[index], tile, row);
        return;
      }
      portions.start(container, rows.length, (index) => {
        const style = layout === 'vertical' ? 'cardContainer1of3' : 'cardhorizontalPnl';
        const card = h('div', { class: style, role: tile.isPressable && 'button' });
        // The card is returned at once and its content is shown without waiting, so a failure is
        // reported here for this card alone.
        new ServedPage(card).show(fillCard(template, rows[index]!, context), functions).catch(tellFailure);
        makePressable(card, tile, rows[index]!);
        return card;
      });
    },
  };
};

/** Creates the content of a tile, by the kind of its component. */
export const bodies: Record<ComponentKind, CreateBody> = {
  serial: chart,
  stack: chart,
  pie: chart,
  bubble: chart,
  heatmap: chart,
  india,
  grid: (container, tile) => new CustomGrid(container, tile),
  table: (container, { component }) => {
    container.classList.add('report-table', 'fades-sideways');
    keepFiguresWhole(container);
    const portions = new Portions(container);
    return { draw: (rows) => container.replaceChildren(creatFlxTbl(component, rows, portions)) };
  },
  card: cards,
};
