import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import {
  busyStack,
  compileCondition,
  getRandomNumber,
  messageOf,
  plainAlert,
  type Scope,
} from '../../../base/index.ts';
import type { DashboardLink, DashboardRow, PanelDefinition } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { textIn, valueIn } from '../engine/rows.ts';
import type { BoardDrillDownEvent, TileData } from '../engine/tile-kind.ts';
import type { CellAction } from '../tiles/table/table.ts';
import { QVCustomCardPanelComponent } from './cards/card-panel.ts';
import { QVCustomChartPanelComponent } from './charts/chart-panel.ts';
import { QVCustomSeriesChartPanelComponent } from './charts/series-chart-panel.ts';
import { openBannerLink } from './model/composite-utils.ts';
import { readRows, shapeRows } from './model/panel-rows.ts';
import { taskOf } from './model/user-task.ts';
import { panelKinds, type PanelData } from './panel-kinds.ts';
import { QVCustomTabPanelComponent } from './tables/tab-panel.ts';
import { QVCustomTablePanelComponent } from './tables/table-panel.ts';
import { UserTaskService } from './user-task-service.ts';

interface Content extends PanelData {
  /** The record that the panels take their titles from: the row that was tapped, or else the first one. */
  parentData: DashboardRow;
  isDataAvailable: boolean;
  failure?: string;
}

/** One panel of a board, or several of one kind. */
@Component({
  selector: 'dashboard-composite',
  imports: [
    MessageComponent,
    QVCustomCardPanelComponent,
    QVCustomChartPanelComponent,
    QVCustomSeriesChartPanelComponent,
    QVCustomTablePanelComponent,
    QVCustomTabPanelComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    '[class]': 'compositeConfig().compositeCss',
    '[style.width]': 'compositeConfig().compositeWidth',
    // A minimum height, because text at twice its size needs more.
    '[style.min-height]': 'compositeConfig().compositeHeight',
  },
  templateUrl: './composite.html',
  styleUrl: './composite.css',
})
export class DashboardCompositeComponent {
  readonly reportData = input.required<Pick<TileData, 'id' | 'data'>>();
  readonly compositeConfig = input.required<PanelDefinition>();
  /** The event that has opened the board over another tile. */
  readonly drillDownCompositeInfo = input<BoardDrillDownEvent>();
  /**
   * Has an entry for each panel whose preselected card has opened its link. When the user comes back, the link does not
   * open again.
   */
  readonly openedPanels = input(new Map<string, unknown>());
  /** Asks for the tile or board that a tapped row leads to. */
  readonly onDrillDown = output<BoardDrillDownEvent>();
  /** A link to follow, for a new task about a card for instance. */
  readonly onPerformAction = output<DashboardLink>();

  private readonly tasks = inject(UserTaskService);

  protected readonly content = computed((): Content => {
    const config = this.compositeConfig();
    try {
      const kind = Object.hasOwn(panelKinds, config.component_type) ? panelKinds[config.component_type] : undefined;
      if (!kind) throw new Error('This part of the board needs a newer version of the app.');
      const rows = shapeRows(readRows(this.reportData().data), config);
      const parentData = { ...rows[0], ...this.drillDownCompositeInfo()?.rowData };
      return { ...kind(rows, config), parentData, isDataAvailable: rows.length > 0 };
    } catch (error) {
      return { parentData: {}, isDataAvailable: false, failure: messageOf(error) };
    }
  });

  /** Follows the links of a row that was pressed, or of a preselected one. */
  protected _onDrillDown(row: DashboardRow): void {
    const key = `selected ${this.reportData().id} ${this.compositeConfig().id}`;
    if (Number(row.selected) === 1) {
      // A preselected card becomes an ordinary one, so that it can be tapped.
      row.selected = 0;
      if (this.openedPanels().has(key)) return;
      this.openedPanels().set(key, true);
    }
    const links = String(row.link_metadata || row.LINK_METADATA || '').split(',');
    try {
      for (const link of links) if (link.trim()) this.__onDrillDown(link.trim(), row, textIn(row, 'link_condition'));
    } catch (error) {
      plainAlert(`This cannot be opened: ${messageOf(error)}`);
    }
  }

  /** Compiled conditions of rows, by their texts. */
  private readonly conditions = new Map<string, (scope: Scope) => boolean>();
  private isConditionMet(condition: string, scope: Scope): boolean {
    let evaluate = this.conditions.get(condition);
    if (!evaluate) this.conditions.set(condition, (evaluate = compileCondition(condition)));
    return evaluate(scope);
  }

  /** Follows one link: a banner's address or list, another board ("_composite…"), or a tile. */
  private __onDrillDown(link: string, rowData: DashboardRow, condition: string): void {
    if (this.compositeConfig().component_type === 'BANNER_CARD') return openBannerLink(link);
    if (link.startsWith('_composite')) {
      const filtercolumn = textIn(rowData, 'filter_column');
      return this.onDrillDown.emit({ isDrillDownFromComposite: true, filtercolumn, compositeId: link, rowData });
    }
    if (condition && !this.isConditionMet(condition, { rowData, link })) return;
    const column = textIn(rowData, 'drillFrom');
    const value = valueIn(rowData, column);
    this.onDrillDown.emit({ isDrillDownFromComposite: false, column, value, linkMetadata: link, rowData });
  }

  /** Handles a press in a table: buttons create tasks, and links open other tiles. */
  protected performCustomCellAction({ row, column }: CellAction): void {
    if (column.cell === 'action') void this.saveTask(row);
    else this._onDrillDown(row);
  }

  /** References of tasks that the server has not accepted yet, by the task as JSON. A second try uses the same one. */
  private readonly taskReferences = new Map<string, string>();
  private readonly savingTasks = new Set<string>();

  protected async saveTask(row: DashboardRow): Promise<void> {
    const task = taskOf(row);
    const key = JSON.stringify(task);
    if (this.savingTasks.has(key)) return;
    const reference = this.taskReferences.get(key) ?? String(getRandomNumber());
    this.taskReferences.set(key, reference);
    this.savingTasks.add(key);
    // The user may go on working while the task is saved. The result is shown in any case.
    const end = busyStack.begin('Saving the task', { title: 'Keep working', leave: () => end() });
    try {
      const words = await this.tasks.saveUserTask(task, reference);
      this.taskReferences.delete(key);
      plainAlert(words || `Task created/changed for ${textIn(row, 'EMP_NAME')}`);
    } catch (error) {
      plainAlert(messageOf(error));
    }
    end();
    this.savingTasks.delete(key);
  }
}
