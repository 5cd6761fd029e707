/*
 * Draws the rows of a tile through server markup, either in one template over all of them or row
 * by row with a switch and a links menu. `feedData` holds the rows on screen. A status change puts
 * a new object in place of a row, both for the user's own switch and for saves announced by
 * `savedStatuses`. Rows are not altered in place, because the signals, the cached names and the
 * undoing of a refused save all go by the identity of the row object. Drill-downs and links leave
 * as outputs for the host to answer.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormsModule } from '@angular/forms';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import type { DashboardLink, DashboardRow } from '../../../../contract/index.ts';
import { DynamicTemplateComponent } from '../../../core/dynamic-template.ts';
import { QVSwitchComponent } from '../../../kit/selection.ts';
import { isInUse, savedStatuses, saveStatus, statusOf } from '../../engine/record-status.ts';
import { rowsOf, textIn } from '../../engine/rows.ts';
import type { DrillDownEvent, TileData } from '../../engine/tile-kind.ts';
import { LinksMenuComponent } from '../../page/links-menu.ts';

/** Rows as the server's markup writes them: in one template, or one by one with their links and a status switch. */
@Component({
  selector: 'feed-component',
  imports: [DynamicTemplateComponent, FormsModule, LinksMenuComponent, QVSwitchComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-feed-list {
      height: 300px;
      overflow: auto;
    }
    .qv-feed-row {
      display: flex;
      gap: var(--space-2);
      align-items: center;
      min-height: 52px;
      border-bottom: 1px solid var(--line);
      /* Rows further down are drawn when they come into view. */
      content-visibility: auto;
      contain-intrinsic-height: auto 60px;
    }
    .qv-feed-row > dynamic-template {
      flex: 1;
      min-width: 0;
      padding: var(--space-2) 0;
      overflow-wrap: anywhere;
    }
    .qv-feed-row > :not(dynamic-template) {
      flex: none;
    }
  `,
  template: `
    @if (shHtml()) {
      <div class="feed-component">
        <dynamic-template
          [template]="shHtml()"
          [context]="feedData()"
          [functions]="functions"
          (onDrillDown)="_onDrillDown($event)"
        />
      </div>
    } @else {
      <div class="qv-feed-list" role="list" tabindex="0" [attr.aria-label]="reportData().title">
        @for (row of feedData(); track $index) {
          <div class="qv-feed-row" role="listitem">
            <dynamic-template
              [template]="rowTemplate()"
              [context]="row"
              [functions]="namesFor(row)"
              (onDrillDown)="_onDrillDown($event)"
            />
            @if ('CURR_STATUS' in row) {
              <qv-switch
                name="CURR_STATUS"
                isRounded
                [qvName]="'In use: ' + keyOf(row)"
                [ngModel]="isInUse(row.CURR_STATUS)"
                [disabled]="saving().has(keyOf(row))"
                (qvChange)="changeCurrentStatus($event, row)"
              />
            }
            @if (links().length) {
              <qv-links-menu [label]="'Links: ' + keyOf(row)" [links]="links()" (choose)="performAction($event, row)" />
            }
          </div>
        }
      </div>
    }
  `,
})
export class FeedComponent {
  readonly reportData = input.required<TileData>();
  readonly onDrillDown = output<DrillDownEvent>();
  /** A link with the row that it is for as its `feedData`. */
  readonly onPerformAction = output<DashboardLink>();

  /**
   * Writable, so that statuses can change on screen, yet computed afresh when `reportData`
   * changes: new data from the host replaces local changes.
   */
  protected readonly feedData = linkedSignal(() => rowsOf(this.reportData().data));
  /** Markup over all rows. Without it, each row is drawn by `rowTemplate`. */
  protected readonly shHtml = computed(() => this.reportData().feed?.template ?? '');
  protected readonly rowTemplate = computed(() => this.reportData().template ?? '');
  protected readonly links = computed(() => this.reportData().feed?.links ?? []);
  /** Keys of the records whose status is being saved. */
  protected readonly saving = signal<ReadonlySet<string>>(new Set());
  protected readonly isInUse = isInUse;
  /**
   * The same text marks a row as being saved, names the record to `saveStatus` and finds it again
   * in `savedStatuses`. With the key "CODE", a row with CODE "C1001" gives "C1001".
   */
  protected readonly keyOf = (row: DashboardRow): string => textIn(row, this.reportData().feed?.key ?? '');

  /** Functions for the markup: `performAction` follows the link with a title. */
  protected readonly functions = {
    performAction: (title: string, row: DashboardRow) => {
      // The first link with the title is taken, and an unknown title does nothing.
      const link = this.links().find(({ LinkTitle }) => LinkTitle === title);
      if (link) this.performAction(link, row);
    },
  };

  /**
   * Held by row object: a row replaced after a status change gets new names with the new
   * `feedData`, and the entry of the old one can be freed with it.
   */
  private readonly namesByRow = new WeakMap<DashboardRow, Record<string, unknown>>();

  /**
   * Names that the markup of a row sees: the functions, and the row as `feedData`. The object stays the same, so that
   * the row is drawn once.
   */
  protected namesFor(row: DashboardRow): Record<string, unknown> {
    const names = this.namesByRow.get(row) ?? { ...this.functions, feedData: row };
    this.namesByRow.set(row, names);
    return names;
  }

  constructor() {
    // `takeUntilDestroyed` without an argument needs an injection context, so this has to be
    // called during construction.
    savedStatuses.pipe(takeUntilDestroyed()).subscribe(({ objName, key, status }) => {
      if (objName !== this.reportData().obj_name) return;
      // A row that has the status already keeps its object, and so its `UPD_STATUS` and its drawn
      // markup.
      const isOther = (row: DashboardRow) =>
        'CURR_STATUS' in row && this.keyOf(row) === key && row.CURR_STATUS !== status;
      this.feedData.update((rows) => rows.map((row) => (isOther(row) ? { ...row, CURR_STATUS: status } : row)));
    });
  }

  protected performAction(link: DashboardLink, row: DashboardRow): void {
    this.onPerformAction.emit({ ...link, feedData: row });
  }

  _onDrillDown(event: DrillDownEvent): void {
    this.onDrillDown.emit(event);
  }

  /** Saves at once. `UPD_STATUS` tells the row's markup of the change. A refusal sets the row back. */
  async changeCurrentStatus(isActive: boolean, row: DashboardRow): Promise<void> {
    // A copy, because the untouched `row` is what a refusal puts back. Switching off a row with
    // "Y" gives a copy with "N".
    const changed = { ...row, CURR_STATUS: statusOf(isActive), UPD_STATUS: true };
    const key = this.keyOf(row);
    this.replace(row, changed);
    // A new set each time, since a signal does not notice a change inside the same one. While the
    // key is in it, the row's switch is disabled, so a second save cannot overtake the first from
    // here.
    this.saving.update((keys) => new Set(keys).add(key));
    try {
      await saveStatus(this.reportData().obj_name ?? '', key, isActive);
    } catch (error) {
      // Looks for the `changed` object itself. If new data has replaced the rows during the save,
      // nothing matches and the newer rows stay.
      this.replace(changed, row);
      plainAlert(messageOf(error));
    }
    // Reached after a refusal too, because the error is caught above. Only this key is removed, so
    // other rows still being saved stay disabled.
    this.saving.update((keys) => new Set([...keys].filter((one) => one !== key)));
  }

  private replace(row: DashboardRow, other: DashboardRow): void {
    this.feedData.update((rows) => rows.map((one) => (one === row ? other : one)));
  }
}
