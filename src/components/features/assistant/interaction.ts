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
import { containsWords } from './suggestions.ts';
import { TouchClickDirective } from './touch-click.ts';

/** Number of values that are suggested above the sentence. The list that the arrow opens has all of them. */
const maxValues = 10;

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
  /** Id of the assistant's element on the page. */
  readonly assistantID = input.required<string>();
  /** Id of the assistant's instance. */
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
  /** The text in the field for sentences. */
  protected readonly typed = signal('');
  /** The suggestions have yet to come. They get their row at once, so that the field below it keeps its place. */
  protected readonly isLoading = computed(() => !this.instance().intentDM().INTENTS && !this.instance().fault());
  protected readonly filteredIntents = computed(() => {
    const searchText = this.typed().trim() || this.instance().multipleSubstrictions();
    const { userIntents } = this.instance();
    return userIntents.filter((intent) =>
      containsWords(`${intent.INVOC_DESCR} ${sentenceOf(intent)} ${intent.VXQ_INTENT_ID}`, searchText),
    );
  });
  /** Values that suit the field that has the focus. */
  protected readonly filteredArgsData = computed(() => this.instance().inputFieldSuggestions());
  protected readonly firstValues = computed(() => this.filteredArgsData().values.slice(0, maxValues));
  /** Asks again for the values that suit the field at hand. */
  protected retryValues(): void {
    const { fieldName } = this.filteredArgsData();
    const form = this.instance().formGroup();
    const argument = form?.intent.INTENT_ARGS.find((one) => fieldOf(one) === fieldName);
    if (argument) void this.service.filterInputSuggestion(form?.value[fieldName] ?? '', argument, this.targetId());
  }
  /** Message for the user: why the form or the preference could not be sent. */
  protected readonly refusal = signal('');

  protected readonly placeholder = signal('');
  /** True while the microphone fills the field, so that it cannot be typed in. */
  protected readonly isProtected = signal(false);
  /** Which animation shows: that of the listening microphone, or for a moment that of the stopped one. */
  protected readonly isAnimated = signal(false);
  protected readonly hasStopped = signal(false);
  protected readonly prefersSpeech = computed(() => this.service.userPref === 'speech');

  ngOnInit(): void {
    const focusBox = () => this.box()?.nativeElement.focus({ preventScroll: true });
    const onFocus = (field: string) => {
      // When a form closes, the field for sentences appears only with the next drawing.
      if (!field) afterNextRender(focusBox, { injector: this.injector });
    };
    this.ending.onDestroy(this.instance().events.on('focus', onFocus));
    const observer = new ResizeObserver(() =>
      this.service.changeInvokeInputContainerHeight(this.targetId(), this.element.offsetHeight),
    );
    observer.observe(this.element);
    this.ending.onDestroy(() => observer.disconnect());
  }

  /**
   * Opens a chosen intent, or enters a chosen value. `keepsKeyboard` gives the focus to the first empty field. It is
   * false for a choice from the list, so that the keyboard does not open by itself.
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
    this.service.instance(this.targetId()).enterValue(fieldName, entry);
    const entries = this.instance().formValueEntities();
    const empty = this.selectedIntent()?.INTENT_ARGS.find((argument) => !entries[fieldOf(argument)]);
    if (empty) this.instance().focusField(fieldOf(empty));
    else this.instance().inputFieldSuggestions.set({ fieldName, values: [] });
  }

  /** Closes the intent's form, and returns to the field for sentences. */
  onCancel(): void {
    this.refusal.set('');
    this.service.instance(this.targetId()).cancelIntent();
    if (this.instance().hasKeyboard) this.instance().events.emit('focus', '');
  }

  protected async changePreference(): Promise<void> {
    this.refusal.set('');
    await this.service
      .setUserPref(this.prefersSpeech() ? 'text' : 'speech')
      .catch((error) => this.refusal.set(messageOf(error)));
  }

  protected showMoreIntents(): void {
    this.instance().events.emit('list', null);
  }

  /** Sends when Enter is pressed in a field, but not when an input method uses the key to complete a word. */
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
      this.refusal.set(fault.message);
      return this.instance().focusField(fault.field);
    }
    const text = this.typed().trim();
    if (!text) return this.box()?.nativeElement.focus();
    this.typed.set('');
    await this.service.sendSentence(this.targetId(), text);
  }
}

const isIntent = (selection: IntentDefinition | ValueEntry): selection is IntentDefinition =>
  'INTENT_ARGS' in selection;
