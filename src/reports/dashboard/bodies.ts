import type { ComponentKind, ReportRow } from '../../contract/index.ts';
import { actAsButton, h, loadPurifier, ServedPage } from '../../kit/index.ts';
import { ChartView, CountryMap, type ChartMark } from '../../media/index.ts';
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
  toPng?(): Promise<Blob | null>;
  dispose?(): void;
}
type CreateBody = (place: HTMLElement, tile: ReportTile) => TileBody;

const chart: CreateBody = (place, tile) => {
  // A chart with many bars is higher than its place, and scrolls in it.
  const sheet = h('div');
  place.replaceChildren(sheet);
  const view = new ChartView(sheet);
  const { component, host } = tile;
  const onSelect = (rows: ReportRow[]) => (mark: ChartMark) => {
    const row = rowOfMark(component, rows, mark);
    if (row) host.press(tile, row, { column: mark.name });
  };
  const draw = async (rows: ReportRow[], isComplete = false): Promise<void> => {
    // A screen that waits behind another one has no width yet.
    const width = place.clientWidth || document.documentElement.clientWidth;
    const letters = parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
    const drawing = drawingOf(component, rows, isComplete ? Infinity : width / letters)!;
    const offer = (name: string, all: boolean) => tile.offer(name, () => void draw(rows, all).catch(tellFailure));
    if (isComplete) offer('Show fewer', false);
    else if (drawing.zoom) offer(`Show all ${rows.length}`, true);
    sheet.style.height = `max(100%, ${heightOf(component, rows)}rem)`;
    await view.draw({ ...drawing, ...(tile.leadsOn && { onSelect: onSelect(rows) }) });
  };
  return {
    draw: (rows) => draw(rows),
    toPng: () => view.toPng(),
    dispose: () => view.dispose(),
  };
};

const india: CreateBody = (place, tile) => {
  const map = new CountryMap(place);
  const { component, host } = tile;
  const { title, values: [value] = [] } = component;
  return {
    draw(rows) {
      const states = new Map(rows.map((row) => [labelOf(component, row), row]));
      const onSelect = (name: string) => host.press(tile, states.get(name)!, { column: value?.title ?? '' });
      return map.draw({
        title,
        values: new Map([...states].map(([label, row]) => [label, numberOf(row[value?.column ?? '']) ?? 0])),
        format: formatWithSuffix,
        onSelect: tile.leadsOn ? onSelect : undefined,
      });
    },
    toPng: () => map.toPng(),
  };
};

/** Makes an element open the details of its row when it is pressed. */
function leadOn(element: HTMLElement, tile: ReportTile, row: ReportRow): void {
  if (!tile.leadsOn) return;
  element.classList.add('cardTable');
  element.addEventListener('click', ({ target }) => {
    // A link in the card leads elsewhere.
    const link = (target as Element).closest('a, button, [data-onclick]');
    if (!link || !element.contains(link) || link === element) tile.host.press(tile, row, { element });
  });
  // Screen readers would take a button's cells and links for one text.
  element.role ??= element.matches('tr') ? 'row' : 'group';
  actAsButton(element);
}

const cards: CreateBody = (place, tile) => {
  const { template = '', layout = 'list' } = tile.component;
  const portions = new Portions(place);
  place.classList.add(layout === 'vertical' ? 'report-cards' : 'cardVPnl');
  return {
    async draw(rows) {
      // Loaded here, because cards that scroll into sight must be drawn without a delay.
      await loadPurifier();
      const functions = { linkFunction: (...link: CardLink) => tile.host.openLink(...link) };
      const at = { containerId: tile.element.id, parameters: tile.host.parameters };
      if (layout === 'table') {
        await new ServedPage(place).show(fillTable(template, rows, at), functions);
        const lines = place.querySelectorAll<HTMLElement>('tbody > tr');
        for (const [index, row] of rows.entries()) if (lines[index]) leadOn(lines[index], tile, row);
        return;
      }
      portions.start(place, rows.length, (index) => {
        const style = layout === 'vertical' ? 'cardContainer1of3' : 'cardhorizontalPnl';
        const card = h('div', { class: style, role: tile.leadsOn && 'button' });
        new ServedPage(card).show(fillCard(template, rows[index]!, at), functions).catch(tellFailure);
        leadOn(card, tile, rows[index]!);
        return card;
      });
    },
  };
};

export const bodies: Record<ComponentKind, CreateBody> = {
  serial: chart,
  stack: chart,
  pie: chart,
  bubble: chart,
  heatmap: chart,
  india,
  grid: (place, tile) => new CustomGrid(place, tile),
  table: (place, { component }) => {
    place.classList.add('report-table');
    const portions = new Portions(place);
    return { draw: (rows) => place.replaceChildren(creatFlxTbl(component, rows, portions)) };
  },
  card: cards,
};
