import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { mdiArrowLeft, mdiEarHearing, mdiFormatListBulleted, mdiSend } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import type { IntentDefinition, ValueEntry } from '../../../contract/index.ts';
import { DynamicTemplateComponent } from '../../core/dynamic-template.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { ChipComponent } from './chip.ts';
import { fieldOf } from './instance.ts';
import { VXQIntentService } from './intent-service.ts';
import { getInvocationTemplate, sentenceOf } from './invocation.ts';
import { InvokeInputComponent } from './invoke-input.ts';
import { SelectionListComponent } from './selection-list.ts';
import { SpeechListenerComponent } from './speech.ts';
import { holdsWords } from './suggestions.ts';
import { TouchClickDirective } from './touch-click.ts';

/** Number of values that are offered above the sentence. The list has all of them. */
const mostValues = 10;

/**
 * The input area of the assistant. The user writes a sentence of his own, or fills in the values in the sentence of an
 * intent.
 */
@Component({
  selector: 'vxq-interaction',
  imports: [
    ChipComponent,
    DynamicTemplateComponent,
    IconComponent,
    MessageComponent,
    SelectionListComponent,
    SpeechListenerComponent,
    TouchClickDirective,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(window:resize)': 'list().onKeyboardInvoke()' },
  styleUrl: './interaction.css',
  templateUrl: './interaction.html',
})
export class InteractionComponent implements OnInit {
  readonly assistantID = input.required<string>();
  /** The assistant's instance. */
  readonly targetId = input.required<string>();

  protected readonly icons = { back: mdiArrowLeft, list: mdiFormatListBulleted, send: mdiSend, ear: mdiEarHearing };
  protected readonly elements = { 'vxq-invoke-input': InvokeInputComponent };
  private readonly service = inject(VXQIntentService);
  private readonly ending = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  protected readonly list = viewChild.required(SelectionListComponent);
  private readonly speech = viewChild.required(SpeechListenerComponent);

  protected readonly instance = computed(() => this.service.instance(this.targetId()));
  protected readonly callFromMorvaneTessel = computed(() => this.instance().settings.callFromMorvaneTessel);
  protected readonly selectedIntent = computed(() => this.instance().formGroup()?.intent);
  protected readonly invocation = computed(() => {
    const intent = this.selectedIntent();
    return intent ? getInvocationTemplate(this.assistantID(), this.targetId(), intent) : '';
  });
  protected readonly didYouMeanIntents = computed(() => this.instance().didYouMeanIntents());
  protected readonly typed = signal('');
  protected readonly filteredIntents = computed(() => {
    const wanted = this.typed().trim() || this.instance().multipleSubstrictions();
    const { userIntents } = this.instance();
    return userIntents.filter((one) =>
      holdsWords(`${one.INVOC_DESCR} ${sentenceOf(one)} ${one.VXQ_INTENT_ID}`, wanted),
    );
  });
  protected readonly filteredArgsData = computed(() => this.instance().inputFieldSuggestions());
  protected readonly firstValues = computed(() => this.filteredArgsData().values.slice(0, mostValues));
  /** The reason why the form cannot be sent, in words for the user. */
  protected readonly refusal = signal('');

  protected readonly placeholder = signal('');
  protected readonly isProtected = signal(false);
  protected readonly isAnimated = signal(false);
  protected readonly hasStopped = signal(false);
  protected readonly prefersSpeech = computed(() => this.service.userPref === 'speech');

  ngOnInit(): void {
    // When a form closes, the field for sentences appears only with the next drawing.
    const take = () => this.box()?.nativeElement.focus({ preventScroll: true });
    const focus = (field: string) => field || afterNextRender(take, { injector: this.injector });
    this.ending.onDestroy(this.instance().news.on('focus', focus));
    const observer = new ResizeObserver(() =>
      this.service.changeInvokeInputContainerHeight(this.targetId(), this.element.offsetHeight),
    );
    observer.observe(this.element);
    this.ending.onDestroy(() => observer.disconnect());
  }

  /**
   * Opens a chosen intent, or takes a chosen value. `keepsKeyboard` gives the focus to the first empty field. A choice
   * from the list does not, so that no keyboard comes up unasked.
   */
  protected onSelectIntent(selection: IntentDefinition | ValueEntry, keepsKeyboard = true): void {
    if (!isIntent(selection)) return this.onSelectArgument(selection, fieldOf(this.list().argument()!));
    this.typed.set('');
    this.refusal.set('');
    if (keepsKeyboard) {
      const empty = selection.INTENT_ARGS.find((argument) => !selection.VALUES?.[fieldOf(argument)]);
      if (empty) this.instance().focusField(fieldOf(empty));
    }
    void this.service.selectIntent(this.targetId(), selection);
  }

  protected onSelectArgument(entry: ValueEntry, fieldName = this.filteredArgsData().fieldName): void {
    this.refusal.set('');
    this.service.enterValue(this.targetId(), fieldName, entry);
    const entries = this.instance().formValueEntities();
    const empty = this.selectedIntent()?.INTENT_ARGS.find((argument) => !entries[fieldOf(argument)]);
    if (empty) this.instance().focusField(fieldOf(empty));
    else this.instance().inputFieldSuggestions.set({ fieldName, values: [] });
  }

  /** Goes from the intent's form back to the field for sentences. */
  onCancel(): void {
    this.refusal.set('');
    this.service.cancelIntent(this.targetId());
    if (this.instance().hasKeyboard) this.instance().news.emit('focus', '');
  }

  protected async changePreference(): Promise<void> {
    this.refusal.set('');
    await this.service
      .setUserPref(this.prefersSpeech() ? 'text' : 'speech')
      .catch((error) => this.refusal.set(messageOf(error)));
  }

  protected showMoreIntents(): void {
    this.instance().news.emit('list', null);
  }

  /** Sends at Enter, unless the key ends a word of an input method or presses a button. */
  protected enter(event: Event): void {
    const isTyping = event.target instanceof HTMLInputElement && !(event as KeyboardEvent).isComposing;
    if (isTyping) void this.onInvokeEnter();
  }

  protected async onInvokeEnter(): Promise<void> {
    if (this.speech().listenAnimationFlag) return this.speech().callToOnInvokeEnter();
    if (this.instance().invokeIntentOnSubmit()) {
      this.refusal.set('');
      const fault = await this.service.invoke(this.targetId());
      if (!fault) return;
      this.refusal.set(fault.words);
      return this.instance().focusField(fault.field);
    }
    const text = this.typed().trim();
    if (!text) return this.box()?.nativeElement.focus();
    this.typed.set('');
    await this.service.say(this.targetId(), text);
  }
}

const isIntent = (selection: IntentDefinition | ValueEntry): selection is IntentDefinition =>
  'INTENT_ARGS' in selection;
