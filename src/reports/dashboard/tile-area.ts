import type { ReportComponent, ReportRow } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { textOf } from '../data/cells.ts';
import { DrillChains } from '../data/drill-chain.ts';
import type { SourceAnswer } from '../data/loader.ts';
import type { MetaDataDtl } from '../data/metadata.ts';
import { ReportTile, type TileHost, type TileSettings } from './tile.ts';

/** Functions of the report that its tiles and the area around them call. */
export interface TileAreaHost extends TileHost {
  /** Ignores the second tap of a double tap, which could repeat the action or hit a new element. */
  keepFingersOff(): void;
}

let tileCount = 0;

/** The tiles of a report, and the answers from which they are drawn. */
export class TileArea extends Panel {
  /** The visible tiles. Those that were opened from a row come last. */
  tiles: readonly ReportTile[] = [];
  private metadata: MetaDataDtl | null = null;
  /** Answers by the names of their sources. */
  private readonly answers = new Map<string, SourceAnswer>();
  private readonly chains = new DrillChains();

  constructor(private readonly host: TileAreaHost) {
    super(h('div', { class: 'report-tiles' }));
  }

  override clear(): void {
    super.clear();
    this.tiles = [];
    this.answers.clear();
    this.chains.clear();
  }

  /** Shows a message in place of the tiles, with a button if there is an action. */
  showMessage(words: string, action?: [name: string, run: () => void]): void {
    this.clear();
    const button = action && h('button', { type: 'button', class: 'report-action', onclick: action[1] }, action[0]);
    this.element.append(h('div', { class: 'report-empty', role: 'status' }, words, ...(button ? [button] : [])));
  }

  /** Replaces the tiles by new ones for these components of the report. They wait for their rows. */
  showComponents(metadata: MetaDataDtl, components: readonly ReportComponent[]): void {
    this.clear();
    this.metadata = metadata;
    this.tiles = components
      .filter(({ isDrilled }) => !isDrilled)
      .map((component) => this.add(this.createTile(component)));
    for (const { element } of this.tiles) this.chains.putIdListInMap(element.id);
  }

  private createTile(component: ReportComponent, drilled?: TileSettings['drilled']): ReportTile {
    const { host } = this;
    const tile = new ReportTile({ component, host, hasGroups: this.metadata!.isSmartFilter(), drilled });
    tile.element.id = `report${++tileCount}_${component.id}`;
    return tile;
  }

  /** Draws the rows of a source in its tiles. */
  async showAnswer(answer: SourceAnswer): Promise<void> {
    this.answers.set(answer.source, answer);
    await Promise.all(
      this.tiles.filter(({ component }) => component.source === answer.source).map((tile) => this.fill(tile)),
    );
  }

  private async fill(tile: ReportTile): Promise<void> {
    const answer = this.answers.get(tile.component.source);
    if (!answer) return;
    await tile.show(answer.rows ?? []);
    if (answer.failure && !tile.disposed) tile.showNote(answer.failure);
  }

  /** Empties the tiles whose source the report does not have. */
  clearUnansweredTiles(): void {
    for (const tile of this.tiles) if (!this.answers.has(tile.component.source)) void tile.show([]);
  }

  private get answersWithRows(): SourceAnswer[] {
    return [...this.answers.values()].filter(({ rows }) => rows);
  }

  /** Time when the oldest figures were requested; 0 if it is unknown. */
  get oldestRequestTime(): number {
    const times = this.answersWithRows.map(({ askedAt }) => askedAt).filter(Boolean);
    return times.length ? Math.min(...times) : 0;
  }

  /** Returns the failure that all figures have in common, or the empty text. The tiles no longer show it. */
  removeCommonFailure(): string {
    const answers = this.answersWithRows;
    const failure = answers[0]?.failure ?? '';
    if (!failure || answers.some((answer) => answer.failure !== failure)) return '';
    for (const tile of this.tiles)
      if (this.answers.get(tile.component.source)?.rows) tile.showNote(tile.rows.length ? '' : 'No data found');
    return failure;
  }

  /** Opens another component below a tile, with the rows that belong to the pressed one. */
  openBelow(tile: ReportTile, row: ReportRow, { component: id, column }: NonNullable<ReportComponent['drill']>): void {
    const component = this.metadata?.parts.components.find((one) => one.id === id);
    if (!component) return;
    this.host.keepFingersOff();
    const name = textOf(row[column]);
    const openedBefore = this.chains.openedFrom(tile.element.id);
    if (openedBefore) this.closeDrillDown(openedBefore);
    const drilled = this.createTile(
      { ...component, title: `${component.title}: ${name}` },
      { pressed: [[column, name], ...tile.pressed], close: () => this.closeDrillDown(drilled.element.id) },
    );
    drilled.element.classList.add('outerChartContainerDrillDown');
    this.chains.putIdListInMap(drilled.element.id, tile.element.id);
    this.add(drilled);
    tile.element.after(drilled.element);
    this.tiles = [...this.tiles, drilled];
    void this.fill(drilled).then(() => drilled.element.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  }

  /** Closes a component, and all that were opened from it. */
  private closeDrillDown(id: string): void {
    this.host.keepFingersOff();
    const closed = this.chains.closeDrillDown(id);
    for (const tile of this.tiles.filter(({ element }) => closed.includes(element.id))) tile.dispose();
    this.tiles = this.tiles.filter(({ disposed }) => !disposed);
  }
}
