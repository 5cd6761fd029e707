/*
 * Shows presentations as cards and passes the user's choices to the parent through outputs; it
 * loads and saves nothing itself. A card whose object also belongs to a waiting entry gets a
 * footer, which tells either why its save failed or that it still waits. The button that saves at
 * once exists only while something waits. Cards and the button for a new one both emit a
 * presentation, so a parent can open either in the same way.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { mdiPlus } from '@mdi/js';
import { blankPresentation, readAudience, type Presentation } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { BackButtonComponent } from './back-button.ts';
import type { WaitingPresentation } from './pres-manager-service.ts';
import { SelectableCardComponent } from './selectable-card.ts';

/** Presentations that the user has composed of the brands' documents. */
@Component({
  selector: 'presentation-list',
  imports: [BackButtonComponent, IconComponent, MessageComponent, SelectableCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './pages.css',
  styles: `
    .qv-pres-cards {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 280px), 1fr));
      gap: var(--space-3);
    }
    .qv-pres-face {
      display: grid;
      gap: 4px;
      width: 100%;
      min-height: 72px;
      padding: var(--space-3);
      border: 0;
      border-radius: var(--radius);
      color: var(--ink);
      background: none;
      text-align: start;
      overflow-wrap: anywhere;
      cursor: pointer;
    }
    .qv-pres-title {
      font-size: var(--text-field);
      font-weight: 600;
    }
    .qv-pres-note {
      color: var(--ink-soft);
      font-size: var(--text-s);
    }
    .qv-pres-waits {
      color: var(--warning);
    }
    .qv-pres-fault {
      color: var(--danger);
    }
  `,
  template: `
    <div class="qv-pres-body">
      <div class="qv-pres-cards">
        @for (presentation of presentations(); track presentation) {
          @let entry = waitingOf(presentation);
          <selectable-card>
            <button type="button" class="qv-pres-face" (click)="onSelect.emit(presentation)">
              <span class="qv-pres-title">{{ presentation.presDescr || presentation.presPurpose }}</span>
              @for (line of linesOf(presentation); track $index) {
                <span class="qv-pres-note">{{ line }}</span>
              }
            </button>
            @if (entry?.fault; as fault) {
              <span footer class="qv-pres-fault" role="alert">Not saved. {{ fault }}</span>
            } @else if (entry) {
              <span footer class="qv-pres-waits">Waits on this device for the server</span>
            }
          </selectable-card>
        }
      </div>
      <qv-message [empty]="presentations().length ? '' : 'There are no presentations yet. Compose the first one.'" />
    </div>
    <div class="qv-pres-foot">
      <back-button [isMobile]="isMobile()" (click)="onAbort.emit()" />
      @if (waiting().length) {
        <button type="button" class="qv-pres-second" [disabled]="isSaving()" (click)="onFinish.emit()">Save now</button>
      }
      <button type="button" class="qv-main-button" aria-label="New presentation" (click)="onAddNew.emit(create())">
        <qv-icon [path]="plus" />New
      </button>
    </div>
  `,
})
export class PresentationListComponent {
  /**
   * The cards keep the order of this array. The objects matter as well as their contents, because
   * waitingOf() matches them by identity.
   */
  readonly presentations = input.required<readonly Presentation[]>();
  readonly isMobile = input(false);
  /** Presentations that the server doesn't have yet. */
  readonly waiting = input<readonly WaitingPresentation[]>([]);
  /**
   * Disables the button that saves at once, so that a running save isn't asked for again.
   */
  readonly isSaving = input(false);
  /**
   * Emits the very object from the input, so the parent can find its waiting entry by identity
   * too.
   */
  readonly onSelect = output<Presentation>();
  readonly onAddNew = output<Presentation>();
  /** Emits when the user wants to save the waiting presentations. */
  readonly onFinish = output<void>();
  readonly onAbort = output<void>();

  protected readonly plus = mdiPlus;
  /**
   * Makes a new object for each press, so the shared blank one is never handed out and two new
   * presentations can be told apart by identity.
   */
  protected readonly create = (): Presentation => ({ ...blankPresentation });

  /**
   * Finds the entry by identity, not by presId. A copy of a waiting presentation would get no
   * footer, so the parent must put the entries' own objects in the list.
   */
  protected waitingOf(presentation: Presentation): WaitingPresentation | undefined {
    return this.waiting().find((entry) => entry.presentation === presentation);
  }
  /**
   * Gives the lines below the title: purpose, audience, period. Two audience members "A" and "B"
   * share the line "A, B".
   */
  protected linesOf({ presPurpose, presAudience, presFromDate, presToDate }: Presentation): string[] {
    const audience = readAudience(presAudience).map(({ display }) => display);
    // With both dates the line reads "from to to", such as "1 May to 3 May"; with only one of them
    // it is that date alone, without the joining word.
    const period = [presFromDate, presToDate].filter(Boolean).join(' to ');
    // Empty parts are dropped, so a card without an audience has no blank line in its place.
    return [presPurpose, audience.join(', '), period].filter(Boolean);
  }
}
