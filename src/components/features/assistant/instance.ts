import { computed, signal } from '@angular/core';
import { Events } from '../../../base/index.ts';
import type {
  IntentArgument,
  IntentCatalogue,
  IntentDefinition,
  IntentRequest,
  ValueEntry,
} from '../../../contract/index.ts';
import type { VXQResponse } from './response.ts';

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
  notificationRequest: string;
  /** An `IntentAnswer` as JSON; empty when the request has none yet. */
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
}

interface InstanceNews {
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
  /** An object's name, where the assistant begins without a greeting. */
  readonly multipleSubstrictions = signal('');
  /** The send button carries out the chosen intent, and not a sentence. */
  readonly invokeIntentOnSubmit = computed(() => this.formGroup() !== null);
  readonly inputFieldSuggestions = signal<ArgumentSuggestions>({ fieldName: '', values: [] });
  /** The conversation, its oldest message first. */
  readonly converstations = signal<readonly VXQResponse[]>([]);
  readonly intentDM = signal<Partial<IntentCatalogue>>({});
  /** True once an intent has been chosen. The microphone stops then. */
  readonly intentSelectionSubscr = signal(false);
  /** Values that were chosen for the form, by field. */
  readonly formValueEntities = signal<Readonly<Record<string, ValueEntry>>>({});
  readonly iOSBusyError = signal(false);

  readonly news = new Events<InstanceNews>();
  readonly formGroup = signal<IntentForm | null>(null);
  /** Identity of the form's save. It stays until the server has accepted the save. */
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

  /** Name of a field that takes the focus as soon as it appears. */
  private awaited = '';

  constructor(readonly settings: AssistantSettings) {}

  focusField(field: string): void {
    this.awaited = field;
    this.news.emit('focus', field);
  }
  /** Whether a field that has just appeared takes the focus. */
  takeFocus(field: string): boolean {
    const isAwaited = this.awaited !== '' && this.awaited === field;
    if (isAwaited) this.awaited = '';
    return isAwaited;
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
