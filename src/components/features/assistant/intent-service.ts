import { inject, Injectable, signal } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { equalsIgnoreCase, escapeHtml, getRandomNumber, messageOf, perSession, writeLog } from '../../../base/index.ts';
import {
  intentCatalogue,
  intentService,
  openHomeIntent,
  readCatalogue,
  readIntent,
  type IntentAnswer,
  type IntentArgument,
  type IntentDefinition,
  type IntentRequest,
  type ValueEntry,
} from '../../../contract/index.ts';
import { DataModelService, loadingValue } from '../../core/data-models.ts';
import { page } from '../../core/page.ts';
import { askForJson } from '../../core/server.ts';
import { isWrittenDay } from './dates.ts';
import {
  AssistantInstance,
  fieldOf,
  firstIdentity,
  nameOf,
  type ArgumentSuggestions,
  type AssistantSettings,
} from './instance.ts';
import { sentenceOf } from './invocation.ts';
import { assistantName } from './response.ts';
import { containsWords, ValueSuggestions } from './suggestions.ts';

const instances = perSession(() => new Map<string, AssistantInstance>());
/** How the user prefers to enter sentences: "speech", "text" or empty. */
const preference = perSession(() => signal(''));

const keyOf = (instanceId: string) => `bi_assistant_${instanceId}`;
const newIdentity = () => String(getRandomNumber());

/** Holds the open assistants, by the id of the element around each, and sends their requests to the intent service. */
@Injectable({ providedIn: 'root' })
export class VXQIntentService {
  private readonly dataModels = inject(DataModelService);
  private readonly suggestions = inject(ValueSuggestions);

  /** Makes an instance, in place of an earlier one. */
  loadComponentData(instanceId: string, settings: AssistantSettings): AssistantInstance {
    const instance = new AssistantInstance(settings);
    instances().set(keyOf(instanceId), instance);
    return instance;
  }
  instance(instanceId: string): AssistantInstance {
    const instance = instances().get(keyOf(instanceId));
    if (!instance) throw new Error(`No assistant is open in ${instanceId}.`);
    return instance;
  }

  /** "speech" if the microphone starts as soon as the assistant opens. */
  get userPref(): string {
    return preference()();
  }

  /** Loads the intents, and begins the conversation. Does nothing after the end of the session. */
  async fetchIntentsDM(instanceId: string): Promise<void> {
    const instance = instances().get(keyOf(instanceId));
    if (!instance) return;
    const { objNameDummy } = instance.settings;
    instance.fault.set('');
    try {
      const answers = this.dataModels.getDataModelData(intentCatalogue, '', '', true);
      const answer = await firstValueFrom(answers.pipe(filter((value) => value !== loadingValue)));
      const catalogue = readCatalogue(answer);
      if (!catalogue) throw new Error('The list of what I can do cannot be read.');
      instance.intentDM.set(catalogue);
      preference().set(catalogue.ASSISTANT_PREF_TYPE ?? '');
    } catch (error) {
      instance.fault.set(messageOf(error));
    }
    if (objNameDummy !== 'WELCOME') return instance.multipleSubstrictions.set(objNameDummy);
    // After a failure, the user may load the intents again in the middle of a conversation.
    const isBeginning = instance.converstations().length === 0 && !instance.fault();
    if (isBeginning) await this.ask(instanceId, 'WELCOME');
    // The user may have signed out meanwhile.
    if (instances().get(keyOf(instanceId)) !== instance) return;
    await this.applyNotification(instanceId);
    if (isBeginning) await this.startSpeechListener(instanceId);
  }

  /** Shows the request that the assistant was opened with, and its answer. Without an answer the request is sent. */
  private async applyNotification(instanceId: string): Promise<void> {
    const instance = this.instance(instanceId);
    const { settings } = instance;
    const { notificationRequest: request, notificationResponse } = settings;
    settings.notificationRequest = '';
    if (!request.trim()) return;
    const answer = readAnswer(notificationResponse);
    if (!answer) return this.sendSentence(instanceId, request);
    const identity = answer.Response.identity || newIdentity();
    instance.addUserMsg(request, identity);
    instance.addWaitingMsg(identity);
    this.processIntentResponse({ Response: { ...answer.Response, identity } }, instanceId);
  }

  /** Sends a sentence of the user. */
  async sendSentence(instanceId: string, text: string): Promise<void> {
    this.instance(instanceId).didYouMeanIntents.set([]);
    await this.ask(instanceId, 'FIND', text, text);
  }

  /** Opens the form of an intent. If all its values are known, the intent is carried out at once. */
  async selectIntent(instanceId: string, intent: IntentDefinition): Promise<void> {
    const instance = this.instance(instanceId);
    const entries = intent.VALUES ?? {};
    instance.didYouMeanIntents.set([]);
    instance.formIdentity = newIdentity();
    instance.isSending.set(false);
    instance.openForm(intent);
    if (intent.INTENT_ARGS.every((argument) => entries[fieldOf(argument)])) await this.invoke(instanceId);
  }

  /** Replaces the typed text of an argument by the value that it names. Returns an error message, or an empty text. */
  private async completeValue(instanceId: string, argument: IntentArgument): Promise<string> {
    const instance = this.instance(instanceId);
    const field = fieldOf(argument);
    if (instance.formValueEntities()[field]) return '';
    const typed = instance.formGroup()?.value[field]?.trim() ?? '';
    const name = nameOf(argument);
    if (!typed) return `Please fill in: ${name}.`;
    const isDay = argument.ARG_TYPE === 'date';
    if (isDay ? isWrittenDay(typed) : !argument.data_model_name) {
      instance.enterValue(field, { id: typed, value: typed });
      return '';
    }
    const rows = await this.suggestions.find(argument, instance);
    const same = rows.filter(({ id, value }) => [id, value].some((text) => equalsIgnoreCase(text, typed)));
    const [only, ...others] = same.length ? same : rows.filter(({ value }) => containsWords(value, typed));
    if (only && !others.length) {
      instance.enterValue(field, only);
      return '';
    }
    if (only) return `Several match "${typed}". Please choose one.`;
    return isDay ? `"${typed}" is not a day.` : `Nothing matches "${typed}". Please choose another ${name}.`;
  }

  /** Carries out the intent of the form. Returns the first field with a missing or unclear value, otherwise null. */
  async invoke(instanceId: string): Promise<{ field: string; message: string } | null> {
    const instance = this.instance(instanceId);
    const { formIdentity } = instance;
    const intent = instance.formGroup()?.intent;
    if (!intent || instance.isSending()) return null;
    instance.isSending.set(true);
    try {
      for (const argument of intent.INTENT_ARGS) {
        const message = await this.completeValue(instanceId, argument).catch(messageOf);
        if (message) return { field: fieldOf(argument), message };
      }
      if (instance.formIdentity !== formIdentity || !instance.formGroup()) return null;
      const sentence = sentenceOf(intent, instance.formValueEntities());
      await this.ask(instanceId, intent.VXQ_INTENT_ID, '', sentence, formIdentity);
      return null;
    } finally {
      if (instance.formIdentity === formIdentity) instance.isSending.set(false);
    }
  }

  /**
   * Sends a request, and shows its answer in a message of its own. Never rejects, and does nothing after the end of the
   * session.
   *
   * - `intentId`: "WELCOME" asks for the greeting, "FIND" for the intent that the sentence `inputText` means.
   * - `message`: what the conversation shows as the user's words; empty for none.
   * - `existingIdentity`: that of the form that is sent. Other requests get a new identity.
   */
  private async ask(
    instanceId: string,
    intentId: string,
    inputText = '',
    message = '',
    existingIdentity = '',
  ): Promise<void> {
    const identity = existingIdentity || (intentId === 'WELCOME' ? firstIdentity : newIdentity());
    const instance = instances().get(keyOf(instanceId));
    if (!instance) return;
    // A form that is sent again replaces its failed message. Its values may have changed since.
    instance.requests.delete(identity);
    const failedMessage = instance.requestMap.get(identity);
    if (failedMessage)
      instance.converstations.update((messages) =>
        // The user's sentence stands before the failed message, and is removed as well.
        messages.filter(
          (one, index) =>
            one !== failedMessage && (one.sentBy === assistantName || messages[index + 1] !== failedMessage),
        ),
      );
    if (message) instance.addUserMsg(message, identity);
    instance.addWaitingMsg(identity);
    const record = instance.requestMap.get(identity)!;
    const send = async () => {
      instance.identity = identity;
      record.setWaiting(true);
      try {
        const answer = await this.getIntentResult(instanceId, intentId, inputText, message, identity);
        if (instance.requestMap.get(identity) !== record) return;
        this.processIntentResponse(answer, instanceId);
        if (record.isWaiting) throw new Error('The answer of the server cannot be read. Please try again.');
      } catch (error) {
        writeLog(`The assistant has no answer: ${messageOf(error)}`);
        record.fail(messageOf(error));
        instance.events.emit('end', undefined);
      }
    };
    record.retry = () => void send();
    await send();
  }

  /** Asks the intent service. A repeated request is sent as it was first, so that the server recognises it. */
  async getIntentResult(
    instanceId: string,
    intentId: string,
    inputText = '',
    userMessage = '',
    identity = this.instance(instanceId).identity,
  ): Promise<IntentAnswer> {
    const { settings, requests, formGroup, formValueEntities } = this.instance(instanceId);
    const { isBrowser } = settings;
    const request: IntentRequest = requests.get(identity) ?? {
      ...formGroup()?.value,
      VXQ_INTENT_ID: intentId,
      identity,
      USER_MSG: userMessage,
      IS_BROWSER: isBrowser,
      ...(inputText && { INPUT_TEXT: inputText }),
    };
    requests.set(identity, request);
    if (intentId === openHomeIntent) {
      page.callOpenTransaction(String(request.OBJ_NAME), isBrowser);
      const { value = request.OBJ_NAME } = formValueEntities().OBJ_NAME ?? {};
      return { Response: { identity, response: `Opening ${escapeHtml(String(value))}.` } };
    }
    // A page may name another service.
    const configuredPath = document.querySelector<HTMLMetaElement>('meta[name="intent-service"]')?.content;
    return askForJson<IntentAnswer>({
      servlet: configuredPath || intentService,
      method: 'POST',
      query: { INTENT_PARAM: JSON.stringify(request) },
      json: null,
      isRepeatable: true,
      // A sentence may enter an order or a visit.
      mayChange: intentId !== 'WELCOME',
    });
  }

  /** Shows an answer in the message that waits for it. */
  processIntentResponse({ Response }: Partial<IntentAnswer>, instanceId: string): void {
    if (Response?.identity === undefined) return;
    const instance = this.instance(instanceId);
    // The suite may write it as a number.
    const identity = String(Response.identity);
    const intent = Response.intent && readIntent(Response.intent);
    instance.addTesselMessage(identity, Response);
    const isOfForm = identity === instance.formIdentity && instance.formGroup() !== null;
    // An answer with an intent asks for changes: then the form stays, with its values.
    if (isOfForm && !intent) instance.cancelIntent();
    // An older answer must not replace the open form, nor the suggestions of the latest request.
    else if (identity !== instance.identity || (!isOfForm && instance.formGroup())) return;
    instance.didYouMeanIntents.set((Response.didYouMean ?? []).map(readIntent));
    if (!intent) return;
    if (!isOfForm) instance.formIdentity = newIdentity();
    instance.openForm(intent);
    const empty = intent.INTENT_ARGS.find((argument) => !intent.VALUES?.[fieldOf(argument)]);
    if (intent.VXQ_INTENT_ID === openHomeIntent && !empty)
      void this.ask(instanceId, openHomeIntent, '', '', instance.formIdentity);
    // The field for sentences had the focus, and the form has replaced it.
    const first = empty ?? intent.INTENT_ARGS[0];
    if (instance.hasKeyboard && first) instance.focusField(fieldOf(first));
  }

  /** Returns the argument that a key such as "NEW_VISIT:cust_code" names, or null. */
  getInvokeArg(instanceId: string, key: string): IntentArgument | null {
    const [intentId, name] = key.split(':');
    const { userIntents, formGroup } = this.instance(instanceId);
    // An answer may bring an intent that the catalogue lacks.
    const intents = [...userIntents, formGroup()?.intent].filter((one) => one?.VXQ_INTENT_ID === intentId);
    return intents.flatMap((one) => one!.INTENT_ARGS).findLast(({ ARG_NAME }) => ARG_NAME === name) ?? null;
  }

  /** Suggests the values of an argument that contain the typed words. */
  async filterInputSuggestion(typed: string, argument: IntentArgument, instanceId: string): Promise<void> {
    const instance = this.instance(instanceId);
    const fieldName = fieldOf(argument);
    instance.inputFieldSuggestions.set({ fieldName, values: [] });
    const request = instance.inputFieldSuggestions();
    // While the user has not typed on, nor gone to another field
    const show = (suggestions: Omit<ArgumentSuggestions, 'fieldName'>) =>
      instance.inputFieldSuggestions() === request && instance.inputFieldSuggestions.set({ fieldName, ...suggestions });
    try {
      const values = await this.suggestions.find(argument, instance);
      show({ values: values.filter(({ value }) => containsWords(value, typed)) });
    } catch (error) {
      show({ values: [], fault: `The choices for "${nameOf(argument)}" are missing. ${messageOf(error)}` });
    }
  }

  /** Returns all values of an argument. Rejects if they cannot be loaded. */
  findValues(argument: IntentArgument, instanceId: string): Promise<readonly ValueEntry[]> {
    return this.suggestions.find(argument, this.instance(instanceId));
  }

  /** Starts the microphone if the user prefers speech, or has opened the assistant by voice. */
  async startSpeechListener(instanceId: string): Promise<void> {
    try {
      if (!(await page.hasSpeechPermission())) await page.requestSpeechPermission();
      const { events, settings } = this.instance(instanceId);
      if (this.userPref === 'speech' || settings.isVoiceCommand) events.emit('listen', undefined);
    } catch (error) {
      writeLog(`This device does not listen: ${messageOf(error)}`);
    }
  }

  /** Stores at the server whether the user prefers to speak ("speech") or to type ("text"). */
  async setUserPref(value: string): Promise<void> {
    const parameters = {
      ACTION: 'SET_USER_PREF',
      PREF_VAL: value,
      OBJ_NAME: 'vxq_intent',
      PREF_NAME: 'ASSISTANT_PREF_TYPE',
      PREF_VAL_TYPE: 'String',
    };
    await page.askSuite({ servlet: 'WebQXTRequestHandlerServlet', method: 'POST', parameters, quiet: true });
    preference().set(value);
  }

  /**
   * Sets the height of the input area as a CSS variable, which the page's sheets use. Does nothing after the end of the
   * session: the assistant may still be on the page then, and its size may change.
   */
  changeInvokeInputContainerHeight(instanceId: string, height: number): void {
    const instance = instances().get(keyOf(instanceId));
    if (!instance) return;
    const { settings, events } = instance;
    const header = document.getElementById(instanceId)?.querySelector('#vxq_showHeader');
    const isShown = header instanceof Element && getComputedStyle(header).display !== 'none';
    const fullHeight = settings.callFromMorvaneTessel && isShown ? height + 30 : height;
    document.documentElement.style.setProperty('--invokeInputContainerHeight', `${fullHeight}px`);
    events.emit('end', undefined);
  }
}

/** Parses an answer. Returns null for any other text. */
function readAnswer(text: string): IntentAnswer | null {
  try {
    const answer = JSON.parse(text) as IntentAnswer | null;
    return answer?.Response ? answer : null;
  } catch {
    return null;
  }
}
