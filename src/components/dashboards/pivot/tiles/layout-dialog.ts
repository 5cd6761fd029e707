import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  type OnInit,
} from '@angular/core';
import { mdiCheck, mdiTrashCanOutline } from '@mdi/js';
import { filter } from 'rxjs';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MessageComponent } from '../../../core/message.ts';
import { OpenOverlay } from '../../../core/open-overlay.ts';
import { whileSaving } from '../../../core/server.ts';
import { AlertDialogService } from '../../../kit/alert-dialog.ts';
import { ExploreReportStore, type LayoutsAnswer, type ReportLayout } from '../../engine/explore-reports.ts';

export const layoutIdOf = ({ objName, prefName, userId }: Omit<ReportLayout, 'prefValue'>): string =>
  objName + prefName + userId;

export interface LayoutDialogData {
  template: 'SAVE_DIALOG' | 'OPEN_DIALOG';
  /** Name of the report that the layouts belong to. */
  objName: string;
  /** Name that the field begins with when a layout is saved. */
  reportName?: string;
  /** The layouts of the report; null until they have loaded. */
  layoutReport: LayoutsAnswer | null;
  /** Id of the layout that shows. */
  selectedLayout?: string;
}

const isNamed = (layouts: ReportLayout[], name: string) => layouts.some(({ prefName }) => prefName === name);

/** Dialog that closes with the name for a layout to be saved, or with the layout to open. */
@Component({
  selector: 'qv-pivot-layout-dialog',
  imports: [IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--space-3);
      padding: var(--space-4);
    }
    .qv-layout-title {
      margin: 0;
      font-size: var(--text-l);
    }
    input {
      box-sizing: border-box;
      width: 100%;
      min-height: 44px;
      padding: 0 var(--space-2);
      border: 1px solid var(--line);
      border-radius: 8px;
      font-size: var(--text-field);
    }
    ul {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      display: flex;
      align-items: center;
      border-bottom: 1px solid var(--line);
    }
    .qv-layout {
      display: flex;
      flex: 1;
      align-items: center;
      gap: var(--space-2);
      min-width: 0;
      min-height: 48px;
      padding: 0 var(--space-2);
      border: 0;
      background: none;
      overflow-wrap: anywhere;
      text-align: start;
      cursor: pointer;
    }
    .qv-layout > span {
      flex: 1;
      min-width: 0;
    }
    .qv-layout:hover {
      background: var(--hovered);
    }
    .qv-layout-buttons {
      display: flex;
      padding-top: var(--space-3);
      justify-content: flex-end;
      gap: var(--space-2);
    }
  `,
  template: `
    <h2 class="qv-layout-title">{{ overlay.settings.title }}</h2>
    @if (data().template === 'SAVE_DIALOG') {
      <form (submit)="$event.preventDefault(); save()">
        <label>
          Name
          <input autofocus maxlength="60" [value]="name()" (input)="setName($any($event.target).value)" />
        </label>
        @if (isNameTaken()) {
          <p role="status">Replaces the layout of this name.</p>
        }
        @if (isSaving()) {
          <qv-message [loading]="listing.isRunning()" [failure]="saveFailure()" />
        }
        <div class="qv-layout-buttons">
          <button type="button" class="qv-plain-button" (click)="overlay.close()">Cancel</button>
          <button class="qv-main-button" [disabled]="!name().trim() || (isSaving() && listing.isRunning())">
            Save
          </button>
        </div>
      </form>
    } @else {
      @if (!data().layoutReport) {
        <qv-message [loading]="listing.isRunning()" [failure]="listing.failure()" (retry)="loadList()" />
      } @else if (isEmptyLayout()) {
        <p class="qv-message">No layouts available</p>
      } @else {
        <ul>
          @for (layout of layoutData(); track layout.prefName) {
            <li>
              <button
                type="button"
                class="qv-layout"
                [attr.aria-current]="isSelected(layout) || null"
                (click)="overlay.close(layout)"
              >
                <span>{{ layout.prefName }}</span>
                @if (isSelected(layout)) {
                  <qv-icon [path]="check" />
                }
              </button>
              <button
                type="button"
                class="qv-icon-button"
                [attr.aria-label]="'Delete ' + layout.prefName"
                (click)="ondelete(layout.objName, layout.prefName)"
              >
                <qv-icon [path]="bin" />
              </button>
            </li>
          }
        </ul>
      }
      <div class="qv-layout-buttons">
        <button type="button" class="qv-plain-button" (click)="overlay.close()">Cancel</button>
      </div>
    }
  `,
})
export class PivotLayoutDialogComponent implements OnInit {
  readonly data = input.required<LayoutDialogData>();
  protected readonly overlay = inject<OpenOverlay<string | ReportLayout>>(OpenOverlay);
  protected readonly check = mdiCheck;
  protected readonly bin = mdiTrashCanOutline;
  private readonly store = inject(ExploreReportStore);
  private readonly questions = inject(AlertDialogService);

  protected readonly layoutData = computed(() => this.data().layoutReport?.allLayoutPref?.MY_LAYOUT ?? []);
  protected readonly isEmptyLayout = computed(() => !this.layoutData().length);
  /** The load of the layouts. They come in with `data`. */
  protected readonly listing = new Attempt();
  /** True from the first press on Save. */
  protected readonly isSaving = signal(false);
  protected readonly saveFailure = computed(() => {
    const reason = this.listing.failure();
    return reason && `The layout is not saved, because the names of the others could not be loaded. ${reason}`;
  });
  /** A signal of its own, so that a typed name stays when the layouts arrive. */
  private readonly firstName = computed(() => this.data().reportName ?? '');
  protected readonly name = linkedSignal(this.firstName);
  protected readonly isNameTaken = computed(() => isNamed(this.layoutData(), this.name().trim()));
  protected isSelected = (layout: ReportLayout): boolean => layoutIdOf(layout) === this.data().selectedLayout;

  /** Sets the name to the typed text. A "/" is replaced, because it would end the name in an address. */
  protected setName(text: string): void {
    this.name.set(text.replace(/[/\\]/g, '-'));
  }
  ngOnInit(): void {
    if (!this.data().layoutReport) void this.loadList();
  }
  protected loadList(use: (layouts: ReportLayout[]) => void = () => {}): Promise<boolean> {
    return this.listing.load(() => this.store.loadLayouts(this.data().objName), use);
  }

  /**
   * Closes with the name. Before that it loads the layouts again, since another device may have saved one of this name:
   * the user is told, and replaces it by pressing Save once more.
   */
  protected async save(): Promise<void> {
    const name = this.name().trim();
    const wasTaken = this.isNameTaken();
    if (!name || (this.isSaving() && this.listing.isRunning())) return;
    this.isSaving.set(true);
    await this.loadList((layouts) => {
      const mayClose = wasTaken || !isNamed(layouts, name);
      if (mayClose && this.name().trim() === name) this.overlay.close(name);
    });
  }

  /** Deletes a layout after a question. The list changes when the server has deleted it. */
  protected ondelete(objName: string, prefName: string): void {
    this.questions
      .confirm('Delete', `Delete the layout "${prefName}"?`)
      .pipe(filter((answer) => answer === 'YES'))
      .subscribe(() => {
        whileSaving((signal) => this.store.deleteExploreReport(objName, prefName, signal), 'Deleting').then(
          (words) => words && plainAlert(words),
          (error: unknown) => plainAlert(messageOf(error)),
        );
      });
  }
}
