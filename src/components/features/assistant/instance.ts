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

/** What an assistant is opened with. */
export interface AssistantSettings {
  isBrowser: boolean;
  osType: string;
  /** Shown by the app itself, in its menu or over the page. */
  callFromMorvaneTessel: boolean;
  /** "WELCOME" begins with a greeting. */
  objNameDummy: string;
  /** The user has asked to be heard. */
  isVoiceCommand: boolean;
  notificationRequest: string;
  /** An `IntentAnswer` as JSON; empty when the request has none yet. */
  notificationResponse: string;
}

/** An intent whose values the user fills in. */
export interface IntentForm {
  intent: IntentDefinition;
  /** By field: the key of a chosen value, else what was typed. */
  value: Record<string, string>;
}

/** Values that suit what stands in the field of an argument. */
export interface ArgumentSuggestions {
  fieldName: string;
  values: readonly ValueEntry[];
}

interface InstanceNews {
  /** The newest message is to be seen. */
  end: void;
  /** The field of that name takes the keys; without a name the one for sentences. */
  focus: string;
  /** All values of an argument are wanted in a list; without one, all intents. */
  list: IntentArgument | null;
  /** The microphone is wanted. */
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
  /** An intent has been chosen: nobody listens any more. */
  readonly intentSelectionSubscr = signal(false);
  /** Values that were chosen for the form, by field. */
  readonly formValueEntities = signal<Readonly<Record<string, ValueEntry>>>({});
  readonly iOSBusyError = signal(false);

  readonly news = new Events<InstanceNews>();
  readonly formGroup = signal<IntentForm | null>(null);
  /** Names the save of the form until the server has accepted it. */
  formIdentity = '';
  readonly isSending = signal(false);
  readonly didYouMeanIntents = signal<readonly IntentDefinition[]>([]);
  /** Why the intents could not be had. */
  readonly fault = signal('');
  /** Of the current request. */
  identity = '';
  /** Messages by the identity of the request whose answer they show. */
  readonly requestMap = new Map<string, VXQResponse>();
  /** Requests as they were sent first: they are repeated without a change. */
  readonly requests = new Map<string, IntentRequest>();

  /** A field that takes the keys as soon as it is there. */
  private awaited = '';

  constructor(readonly settings: AssistantSettings) {}

  focusField(field: string): void {
    this.awaited = field;
    this.news.emit('focus', field);
  }
  /** Whether a field that has just appeared takes the keys. */
  takeFocus(field: string): boolean {
    const isAwaited = this.awaited !== '' && this.awaited === field;
    if (isAwaited) this.awaited = '';
    return isAwaited;
  }

  /** Fields take the keys unasked. On a phone the keyboard would cover the answer. */
  get hasKeyboard(): boolean {
    return this.settings.isBrowser || matchMedia('(hover: hover) and (pointer: fine)').matches;
  }

  get userIntents(): readonly IntentDefinition[] {
    return this.intentDM().INTENTS ?? [];
  }
}

export const fieldOf = ({ fieldName, ARG_NAME }: IntentArgument): string => fieldName || ARG_NAME;
