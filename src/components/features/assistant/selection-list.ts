/*
 * Lets the user pick an intent, or a value of one argument, in an overlay. A 'list' event of the
 * assistant's instance opens it, and the event's payload, an argument or null, decides which of
 * the two is listed. Values come from the service and are narrowed here by the typed words. A
 * pressed value closes the overlay at once, while an intent or a day waits in `chosen` for the
 * done button. Either way the selection travels through the closing overlay back to `open()`,
 * which emits it.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
  type TemplateRef,
} from '@angular/core';
import { mdiCheck } from '@mdi/js';
import type { IntentArgument, IntentDefinition, ValueEntry } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { VXQIntentService } from './intent-service.ts';
import { sentenceOf } from './invocation.ts';
import { containsWords } from './suggestions.ts';

/** Number of values that are shown. The others are found by typing. */
const maxShownValues = 100;

/**
 * A chosen day is a `ValueEntry` too, with the same string as id and value.
 */
type Selection = IntentDefinition | ValueEntry;

/** A list of all intents, or of all values of an argument, in a window over the assistant. */
@Component({
  selector: 'vxq-selection-list',
  imports: [IconComponent, MessageComponent, QVDateInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .vxq-content {
      padding: 0 var(--space-3) var(--space-3);
    }
    details,
    .vxq-value {
      border-bottom: 1px solid var(--line);
    }
    /* Room for the button that appears below the list. */
    details {
      scroll-margin-bottom: 72px;
    }
    summary,
    .vxq-value {
      min-height: 48px;
      padding: var(--space-3) 0;
      cursor: pointer;
    }
    summary {
      font-weight: 600;
    }
    p {
      margin: 0 0 var(--space-3);
      color: var(--ink-soft);
    }
    .vxq-value {
      display: block;
      width: 100%;
      border-width: 0 0 1px;
      color: var(--ink);
      background: none;
      text-align: start;
    }
    .vxq-value:is(:hover, :focus-visible) {
      background: var(--mat-sys-primary-container);
    }
    .vxq-cancel {
      display: flex;
      align-items: center;
      justify-self: end;
      gap: var(--space-2);
    }
  `,
  template: `
    <ng-template #list>
      <div class="vxq-content">
        @if (argument(); as listed) {
          @if (listed.ARG_TYPE === 'date') {
            <qv-date-input [label]="title()" (qvChange)="chosen.set($event ? { id: $event, value: $event } : null)" />
          } @else {
            <input
              #box
              type="search"
              class="qv-field"
              placeholder="Search"
              aria-label="Search"
              [value]="typed()"
              (input)="typed.set(box.value)"
            />
          }
          @for (entry of shownValues(); track entry.id) {
            <button type="button" class="vxq-value" (click)="choose(entry)">{{ entry.value }}</button>
          }
          <qv-message
            [loading]="loading.isRunning()"
            [failure]="loading.failure()"
            [empty]="shownValues().length ? '' : 'Nothing matches.'"
            (retry)="load(listed)"
          />
        } @else {
          @for (intent of pophelpData(); track intent.VXQ_INTENT_ID) {
            <details #panel name="vxq-intents" (toggle)="toggleIntent(intent, panel)">
              <summary>{{ intent.INVOC_DESCR }}</summary>
              <p>{{ sentenceOf(intent) }}</p>
            </details>
          } @empty {
            <qv-message
              [failure]="instance().fault()"
              [loading]="!instance().intentDM().INTENTS"
              (retry)="service.fetchIntentsDM(targetId())"
            />
          }
        }
        @if (chosen() && !dateInput()?.invalidText()) {
          <div class="qv-end">
            <button type="button" class="qv-main-button vxq-cancel" (click)="onDone()">
              <qv-icon [path]="tick" />Done
            </button>
          </div>
        }
      </div>
    </ng-template>
  `,
})
export class SelectionListComponent implements OnInit {
  /** Id of the assistant's element on the page. */
  readonly assistantId = input.required<string>();
  /** Id of the assistant's instance. */
  readonly targetId = input.required<string>();
  /**
   * Stays silent when the window is closed without a selection.
   */
  readonly selectionChange = output<Selection>({ alias: 'onSelectionChange' });

  protected readonly tick = mdiCheck;
  protected readonly sentenceOf = sentenceOf;
  protected readonly service = inject(VXQIntentService);
  private readonly ending = inject(DestroyRef);
  private readonly list = viewChild.required<TemplateRef<unknown>>('list');
  /**
   * Undefined unless a date argument is listed, so the check for invalid text doesn't hold back
   * the done button for intents.
   */
  protected readonly dateInput = viewChild(QVDateInputComponent);
  /**
   * Set only while the window is open. `open()` uses it as a lock, and `choose()` and
   * `onKeyboardInvoke()` do nothing without it.
   */
  private overlay: OpenOverlay<Selection> | undefined;

  /** The argument whose values the list shows; null for intents. */
  readonly argument = signal<IntentArgument | null>(null);
  /**
   * Prefers the description to the name and raises its first letter, so "visit day" becomes "Visit
   * day". It also labels the date input.
   */
  protected readonly title = computed(() => {
    const name = this.argument()?.ARG_DESCR ?? this.argument()?.ARG_NAME ?? 'What I can do';
    return name.charAt(0).toUpperCase() + name.slice(1);
  });
  protected readonly instance = computed(() => this.service.instance(this.targetId()));
  protected readonly pophelpData = computed(() => this.instance().userIntents);
  private readonly values = signal<readonly ValueEntry[]>([]);
  protected readonly loading = new Attempt();
  protected readonly typed = signal('');
  /**
   * Filters before cutting: if 120 of 250 values match, the first 100 of those 120 are shown.
   * Cutting first would make values after the hundredth impossible to find by typing.
   */
  protected readonly shownValues = computed(() =>
    this.values()
      .filter(({ value }) => containsWords(value, this.typed()))
      .slice(0, maxShownValues),
  );
  /** The selected intent or day. The done button emits it. */
  protected readonly chosen = signal<Selection | null>(null);

  /**
   * Subscribes here and not in a constructor, because the required `targetId` has no value until
   * the inputs are set.
   */
  ngOnInit(): void {
    const { events } = this.service.instance(this.targetId());
    this.ending.onDestroy(events.on('list', (argument) => void this.open(argument)));
  }

  private async open(argument: IntentArgument | null): Promise<void> {
    // A second 'list' event is ignored while the window is open. Otherwise the first call would
    // later clear the reference to the second window.
    if (this.overlay) return;
    this.argument.set(argument);
    // The component outlives its window, so what was chosen, typed and loaded last time must be
    // cleared before the next opening.
    this.chosen.set(null);
    this.typed.set('');
    this.values.set([]);
    // The load is not awaited, so the window opens at once and shows the progress itself. A list
    // of intents needs no values.
    if (argument) void this.load(argument);
    else this.loading.dropLoad();
    // The title is computed from `argument`, which therefore has to be set before this line.
    this.overlay = openOverlay<Selection>(this.list(), { title: this.title(), height: '560px' });
    const selection = await this.overlay.closed;
    // Cleared before the selection is emitted, so that a listener can cause the next 'list' event
    // and the window opens again.
    this.overlay = undefined;
    if (selection) this.selectionChange.emit(selection);
  }

  /**
   * Runs on opening and again from the retry button. The values arrive through the callback, and
   * until then the list keeps what it had, which is nothing after `open()`.
   */
  protected async load(argument: IntentArgument): Promise<void> {
    const ask = () => this.service.findValues(argument, this.targetId());
    await this.loading.load(ask, (values) => this.values.set(values));
  }

  /** Selects the intent that the user has unfolded. */
  protected toggleIntent(intent: IntentDefinition, panel: HTMLDetailsElement): void {
    // The panels share one name, so unfolding B folds A, and both report a toggle. If A reports
    // last, `chosen` is already B and the comparison below leaves it alone. Only folding the
    // chosen intent itself clears the choice and hides the done button.
    if (panel.open) {
      this.chosen.set(intent);
      // With 'nearest' the list moves only as far as needed, and not at all if the panel is
      // already in full view.
      panel.scrollIntoView({ block: 'nearest' });
    } else if (this.chosen() === intent) this.chosen.set(null);
  }
  /**
   * Only closes the window with the selection. The output is emitted by `open()`, which is waiting
   * for that.
   */
  protected choose(selection: Selection): void {
    this.overlay?.close(selection);
  }
  onDone(): void {
    const chosen = this.chosen();
    if (chosen) this.choose(chosen);
  }

  /** Keeps the focused element in sight when the keyboard has changed the height of the window. */
  onKeyboardInvoke(): void {
    const active = document.activeElement;
    // The focus may be elsewhere on the page, and such elements are not scrolled. Without a
    // focused element `contains` gets null and returns false.
    if (this.overlay?.element.contains(active)) active?.scrollIntoView({ block: 'nearest' });
  }
}
