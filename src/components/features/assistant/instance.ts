import { computed, signal } from '@angular/core';
import { Events } from '../../../base/index.ts';
import type {
  IntentArgument,
  IntentCatalogue,
  IntentDefinition,
  IntentRequest,
  IntentResponse,
  ValueEntry,
} from '../../../contract/index.ts';
import { assistantName, VXQResponse } from './response.ts';

/** Identity of the request that begins a conversation. */
export const firstIdentity = '00';

/** The settings that an assistant is opened with. */
export interface AssistantSettings {
  isBrowser: boolean;
  osType: string;
  /** True for an assistant that the app itself shows, in its menu or over the page. */
  callFromMorvaneTessel: boolean;
  /** "WELCOME" begins with a greeting. */
  objNameDummy: string;
  /** True when the user wants to speak at once. */
  isVoiceCommand: boolean;
  /** A request with which a notification or the shell has opened the assistant; empty for none. */
  notificationRequest: string;
  /** The answer to it, an `IntentAnswer` as JSON; empty when the request has none yet. */
  notificationResponse: string;
}

/** An intent whose values the user fills in. */
export interface IntentForm {
  intent: IntentDefinition;
  /** Values by field: the key of a chosen value, else the typed text. */
  value: Record<string, string>;
}

/** Values that suit the text in the field of an argument. */
export interface ArgumentSuggestions {
  fieldName: string;
  values: readonly ValueEntry[];
  /** The error message when the values cannot be loaded. */
  fault?: string;
}

interface InstanceEvents {
  /** Scrolls to the newest message. */
  end: void;
  /** Gives the focus to the field of that name; without a name, to the field for sentences. */
  focus: string;
  /** Opens a list of all values of an argument; without an argument, of all intents. */
  list: IntentArgument | null;
  /** Starts the microphone. */
  listen: void;
}

/** The state of one open assistant. Nothing of it is shared with another one. */
export class AssistantInstance {
  /** An object's name, by which the offered intents are filtered until the user types. Empty after a greeting. */
  readonly multipleSubstrictions = signal('');
  /** True if the send button carries out the chosen intent instead of sending a sentence. */
  readonly invokeIntentOnSubmit = computed(() => this.formGroup() !== null);
  readonly inputFieldSuggestions = signal<ArgumentSuggestions>({ fieldName: '', values: [] });
  /** The conversation, its oldest message first. */
  readonly converstations = signal<readonly VXQResponse[]>([]);
  /** The intents that the user may choose from. Empty until they are loaded. */
  readonly intentDM = signal<Partial<IntentCatalogue>>({});
  /** True once an intent has been chosen. The microphone stops then. */
  readonly intentSelectionSubscr = signal(false);
  /** Values that were chosen for the form, by field. */
  readonly formValueEntities = signal<Readonly<Record<string, ValueEntry>>>({});
  /** True while the recogniser of an iPhone is busy. So far the app only notes it. */
  readonly iOSBusyError = signal(false);

  readonly events = new Events<InstanceEvents>();
  /** The form of the chosen intent; null while the user writes sentences. */
  readonly formGroup = signal<IntentForm | null>(null);
  /** Identity of the request that carries out the form's intent. It stays until the server has accepted the request. */
  formIdentity = '';
  readonly isSending = signal(false);
  readonly didYouMeanIntents = signal<readonly IntentDefinition[]>([]);
  /** The error message when the intents cannot be loaded. */
  readonly fault = signal('');
  /** Identity of the current request. */
  identity = '';
  /** Messages by the identity of the request whose answer they show. */
  readonly requestMap = new Map<string, VXQResponse>();
  /** Requests as they were first sent, by identity. They are repeated without a change. */
  readonly requests = new Map<string, IntentRequest>();

  /** Name of the field that gets the focus as soon as it appears. */
  private awaitedField = '';

  constructor(readonly settings: AssistantSettings) {}

  focusField(field: string): void {
    this.awaitedField = field;
    this.events.emit('focus', field);
  }
  /** Returns true, once, for the field that is waiting for the focus. */
  claimFocus(field: string): boolean {
    const isAwaited = this.awaitedField !== '' && this.awaitedField === field;
    if (isAwaited) this.awaitedField = '';
    return isAwaited;
  }

  /** Shows the form of an intent, filled with the values that the intent has already. */
  openForm(intent: IntentDefinition): void {
    const entries = intent.VALUES ?? {};
    const value = Object.entries(entries).map(([field, { id }]) => [field, id]);
    this.intentSelectionSubscr.set(true);
    this.formValueEntities.set(entries);
    this.inputFieldSuggestions.set({ fieldName: '', values: [] });
    this.formGroup.set({ intent, value: Object.fromEntries(value) as Record<string, string> });
  }
  /** Leaves the form. */
  cancelIntent(): void {
    this.formGroup.set(null);
    this.formValueEntities.set({});
    this.inputFieldSuggestions.set({ fieldName: '', values: [] });
    this.intentSelectionSubscr.set(false);
    this.isSending.set(false);
  }
  /** Sets the value of a field: a typed text, or an entry that was chosen from the suggestions. */
  enterValue(field: string, entry: ValueEntry | string): void {
    const { [field]: _, ...others } = this.formValueEntities();
    const isTyped = typeof entry === 'string';
    const isDay = this.formGroup()?.intent.INTENT_ARGS.some(
      (argument) => fieldOf(argument) === field && argument.ARG_TYPE === 'date',
    );
    // The date is kept in place of its word, because "Tomorrow" is another day after midnight.
    const chosen = isDay && !isTyped ? { id: entry.id, value: entry.id } : entry;
    this.formValueEntities.set(typeof chosen === 'string' ? others : { ...others, [field]: chosen });
    this.formGroup.update((form) => form && { ...form, value: { ...form.value, [field]: isTyped ? entry : entry.id } });
  }

  addUserMsg(text: string, identity: string): void {
    this.identity = identity;
    this.updateMessage(new VXQResponse('user', text));
  }
  /** Adds the message that waits for the answer of a new request. */
  addWaitingMsg(identity: string): void {
    this.identity = identity;
    const record = new VXQResponse(assistantName, 'Please wait...', true);
    this.requestMap.set(identity, record);
    if (identity === firstIdentity) this.converstations.set([]);
    this.updateMessage(record);
  }
  /** Shows an answer in the message that waits for it. */
  addTesselMessage(identity: string, response: IntentResponse): void {
    const record = this.requestMap.get(identity);
    record?.setWaiting(false);
    record?.setTemplateResponse(response);
    if (!record?.response.length) record?.setTemplateResponse({ response: 'There is no answer to this.' });
    this.events.emit('end', undefined);
    if (this.hasKeyboard) this.events.emit('focus', '');
  }
  private updateMessage(record: VXQResponse): void {
    this.converstations.update((messages) => [...messages, record]);
    this.events.emit('end', undefined);
  }

  /** Whether fields take the focus by themselves. On a phone the keyboard would cover the answer. */
  get hasKeyboard(): boolean {
    return this.settings.isBrowser || matchMedia('(hover: hover) and (pointer: fine)').matches;
  }

  get userIntents(): readonly IntentDefinition[] {
    return this.intentDM().INTENTS ?? [];
  }
}

export const fieldOf = ({ fieldName, ARG_NAME }: IntentArgument): string => fieldName || ARG_NAME;
/** Returns the words for an argument, as its empty field shows them. */
export const nameOf = ({ ARG_DESCR, ARG_NAME }: IntentArgument): string => ARG_DESCR ?? ARG_NAME;
