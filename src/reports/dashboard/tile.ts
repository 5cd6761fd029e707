import { messageOf } from '../../base/index.ts';
import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { createCloseButton, h, Panel } from '../../kit/index.ts';
import { buildChartDataMSSG, getFltrDataJson, textOf } from '../data/cells.ts';
import { summaryOf } from '../data/drawing.ts';
import { bodies, type TileBody } from './bodies.ts';
import type { CardLink } from './popups.ts';
import { findHeight, keepHeight } from './tile-heights.ts';

/** Functions of the report that a tile calls. */
export interface TileHost {
  /** Name of the report. */
  readonly report: string;
  /** Handles a press on a row. The target is an element, or the chart's mark for a column, by the column's title. */
  press(tile: ReportTile, row: ReportRow, target: { element: HTMLElement } | { column: string }): void;
  /** Shows how a person has kept to his plan of visits. */
  showPerson(name: string): void;
  /** Opens the target of a link in a card. */
  openLink(...link: CardLink): void;
  /** The report's filters as they go into an address. */
  readonly parameters: string;
}

export interface TileSettings {
  component: ReportComponent;
  host: TileHost;
  /** Only one group of the rows shows at a time, which the user chooses. */
  hasGroups: boolean;
  /**
   * Set if another component has opened this one: the values pressed on the way to it, the last one first, and the
   * function that closes it.
   */
  drilled?: { pressed: readonly [column: string, text: string][]; close(): void };
}

/** A component of a report with its title and sum. */
export class ReportTile extends Panel {
  readonly component: ReportComponent;
  private readonly sum = h('span', { class: 'titleValLabel' });
  /** The server's text about how the rows were selected. */
  private readonly criteria = h('small', { class: 'designationLable' });
  private readonly groupSelect: HTMLSelectElement;
  private readonly container: HTMLElement;
  private readonly note = h('p', { class: 'report-note', role: 'status' });
  private readonly actions = h('p', { class: 'report-note', hidden: true });
  private body: TileBody | null = null;
  private allRows: ReportRow[] = [];
  private group = '';

  constructor(private readonly settings: TileSettings) {
    super(h('section', { class: 'outerChartContainer report-tile' }));
    const { component, drilled } = settings;
    this.component = component;
    const { title, kind, height = 300, isWide } = component;
    this.element.classList.toggle('report-tile-wide', Boolean(isWide));
    this.element.ariaLabel = title;
    this.groupSelect = h('select', { 'aria-label': `Part of ${title}`, hidden: true });
    this.groupSelect.addEventListener('change', () => this.draw(this.groupSelect.value));
    const isChart = kind !== 'grid' && kind !== 'table' && kind !== 'card';
    // A tile without buttons needs the focus, so that keys can scroll it.
    const scrolls = !isChart && { tabindex: 0, role: 'group', 'aria-label': title };
    const style = `${isChart ? '' : 'max-'}height: ${height}px`;
    this.container = h('div', { class: `report-tile-body${isChart ? ' report-chart' : ''}`, style, ...scrolls });
    const head = h(
      'header',
      { class: isChart ? 'chartContainerHead' : 'chartContainerGridHead' },
      h('h3', { class: 'componantTtl' }, title, this.criteria),
      this.groupSelect,
      this.sum,
    );
    if (drilled) head.append(createCloseButton(() => drilled.close()));
    this.element.append(head, this.note, this.actions, this.container);
    this.onDispose(() => this.body?.dispose?.());
    this.showNote('Loading data...');
    // The height of a chart is known. For tables and cards, that of the last time is the best guess.
    if (!isChart) this.element.style.minHeight = `${findHeight(this.host.report, component.id) ?? height}px`;
  }

  get host(): TileHost {
    return this.settings.host;
  }

  /** True if a press on a row opens something. */
  get isPressable(): boolean {
    const { drill, link, record } = this.component;
    return Boolean(drill ?? link ?? record);
  }

  /** The values that were pressed on the way to this component, the last one first. */
  get pressed(): readonly [column: string, text: string][] {
    return this.settings.drilled?.pressed ?? [];
  }

  /** The rows that show: those of the chosen group if the tile has groups, or else all. */
  get rows(): ReportRow[] {
    const { group } = this.component;
    if (!this.settings.hasGroups || !group) return this.allRows;
    const [, rows] = getFltrDataJson(this.allRows, group, this.group);
    return rows;
  }

  /** Shows a note about the rows; an empty text removes it. */
  showNote(note: string): void {
    this.note.textContent = note;
    this.note.hidden = !note;
  }

  /** Shows a button above the drawing. It disappears when it is pressed. */
  showAction(name: string, run: () => void): void {
    const press = () => {
      this.actions.hidden = true;
      run();
    };
    this.actions.replaceChildren(h('button', { type: 'button', class: 'complianceLable', onclick: press }, name));
    this.actions.hidden = false;
  }

  show(rows: ReportRow[]): Promise<void> {
    // The last pressed value must match. Earlier ones only count if the rows have their columns.
    const hasPressedValues = (row: ReportRow) =>
      this.pressed.every(([column, text], at) => textOf(row[column]) === text || (at > 0 && !(column in row)));
    this.allRows = rows.filter(hasPressedValues);
    const { group } = this.component;
    if (this.settings.hasGroups && group) {
      const names = [...new Set(this.allRows.map((row) => textOf(row[group])))];
      if (!names.includes(this.group)) this.group = '';
      this.groupSelect.replaceChildren(...names.map((name) => new Option(name, name, false, name === this.group)));
      this.groupSelect.hidden = names.length < 2;
    }
    return this.draw(this.group);
  }

  private async draw(group: string): Promise<void> {
    if (this.disposed) return;
    this.group = group;
    const { component, rows } = this;
    // Without rows there is no sum, not a sum of zero: they may only be missing on this device.
    this.sum.textContent = rows.length ? summaryOf(component, rows) : '';
    this.criteria.textContent = buildChartDataMSSG(rows);
    this.showNote(rows.length ? '' : 'No data found');
    this.actions.hidden = true;
    this.container.hidden = !rows.length;
    if (!rows.length) return this.fitHeight();
    try {
      // A newer server may know other kinds.
      if (!Object.hasOwn(bodies, component.kind)) throw new Error('Nothing to Display');
      this.body ??= bodies[component.kind](this.container, this);
      await this.body.draw(rows);
    } catch (error) {
      if (this.disposed) return;
      this.showNote(messageOf(error));
      this.container.hidden = true;
    }
    this.fitHeight();
  }

  /** Gives up the room that was held for the rows. */
  private fitHeight(): void {
    const { element, component, host } = this;
    if (!element.style.minHeight) return;
    element.style.minHeight = '';
    keepHeight(host.report, component.id, element.offsetHeight);
  }

  toPng(): Promise<Blob | null> {
    return this.container.hidden ? Promise.resolve(null) : (this.body?.toPng?.() ?? Promise.resolve(null));
  }
}
