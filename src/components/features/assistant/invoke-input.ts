/*
 * Draws one argument of an intent as a text field with a button, placed within the intent's
 * sentence. The component holds no value of its own: text and chosen entries are read from the
 * assistant's instance, which the service finds by id. Typing writes to that instance and then
 * asks for suggestions, and the button also asks for the full list through a 'list' event. The
 * field takes the focus either after its first render or when a 'focus' event names it.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  viewChild,
  type OnInit,
} from '@angular/core';
import { mdiChevronRight } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';
import { fieldOf, nameOf } from './instance.ts';
import { VXQIntentService } from './intent-service.ts';
import { TouchClickDirective } from './touch-click.ts';

/** The input of an argument, within the sentence of its intent. */
@Component({
  selector: 'vxq-invoke-input',
  imports: [IconComponent, TouchClickDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: inline-flex;
      max-width: 100%;
      margin: 2px 0;
      border-bottom: 2px solid var(--mat-sys-primary);
      border-radius: 8px 8px 0 0;
      background: var(--mat-sys-primary-container);
      vertical-align: middle;
    }
    input {
      min-width: 0;
      max-width: 100%;
      min-height: 44px;
      padding: 0 0 0 var(--space-2);
      border: 0;
      color: var(--ink);
      background: none;
      font-size: var(--text-field);
      font-weight: 600;
    }
    input::placeholder {
      color: var(--ink-soft);
      font-weight: 400;
    }
  `,
  template: `
    <input
      #box
      autocomplete="off"
      enterkeyhint="next"
      maxlength="200"
      [attr.aria-label]="name()"
      [placeholder]="name()"
      [style.width.ch]="width()"
      [readOnly]="instance().isSending()"
      [value]="text()"
      (focus)="suggest()"
      (input)="enter(box.value)"
    />
    <button
      type="button"
      class="qv-icon-button invoke-suggestion"
      touch-click
      [attr.aria-label]="'Choose ' + name()"
      (onTouchClick)="openSuggest()"
    >
      <qv-icon [path]="arrow" />
    </button>
  `,
})
export class InvokeInputComponent implements OnInit {
  /** Id of the assistant's instance. */
  readonly targetid = input.required<string>();
  /** Id of the assistant's element on the page. */
  readonly assistantid = input('');
  /** The intent's id, a colon and the argument's name. */
  readonly userIntentArgKey = input.required<string>();

  protected readonly arrow = mdiChevronRight;
  private readonly service = inject(VXQIntentService);
  private readonly ending = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');
  protected readonly instance = computed(() => this.service.instance(this.targetid()));
  /**
   * The fallback with an empty name gives `fieldOf` and `nameOf` an object to work on when the
   * service finds no argument for the key.
   */
  private readonly argument = computed(
    () => this.service.getInvokeArg(this.targetid(), this.userIntentArgKey()) ?? { ARG_NAME: '' },
  );
  private readonly field = computed(() => fieldOf(this.argument()));
  protected readonly name = computed(() => nameOf(this.argument()));
  /**
   * A chosen entry wins over the raw form text. Only null and undefined fall through, so an entry
   * with an empty value still counts.
   */
  protected readonly text = computed(() => {
    const { formValueEntities, formGroup } = this.instance();
    return formValueEntities()[this.field()]?.value ?? formGroup()?.value[this.field()] ?? '';
  });
  /**
   * Counted in `ch` units: with a text of 10 characters and a name of 4, the box is 13 wide.
   */
  protected readonly width = computed(() => Math.max(this.text().length, this.name().length) + 3);

  constructor() {
    // The box can't be focused before it is rendered, and it is focused only if `claimFocus`
    // agrees for this field.
    afterNextRender(() => this.instance().claimFocus(this.field()) && this.focus());
  }
  ngOnInit(): void {
    // `on` returns the function that ends the subscription, so it goes straight to `onDestroy`.
    this.ending.onDestroy(this.instance().events.on('focus', (field) => field === this.field() && this.focus()));
  }

  private focus(): void {
    // The result is ignored here, because the caller has already decided that this field gets the
    // focus.
    this.instance().claimFocus(this.field());
    this.box().nativeElement.focus();
  }

  protected suggest(): void {
    // A value that is chosen already may be changed for any other one.
    const isChosen = this.field() in this.instance().formValueEntities();
    void this.service.filterInputSuggestion(isChosen ? '' : this.text(), this.argument(), this.targetid());
  }
  protected enter(text: string): void {
    // This must come before `suggest()`, which takes the text from the instance and not from this
    // parameter.
    this.service.instance(this.targetid()).enterValue(this.field(), text);
    this.suggest();
  }
  protected openSuggest(): void {
    this.suggest();
    this.instance().events.emit('list', this.argument());
  }
}
