import { inject, Injectable, signal } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { equalsIgnoreCase, escapeHtml, getRandomNumber, messageOf, perSession, writeLog } from '../../../base/index.ts';
import {
  intentCatalogue,
  intentService,
  openHomeIntent,
  type IntentAnswer,
  type IntentArgument,
  type IntentCatalogue,
  type IntentDefinition,
  type IntentRequest,
  type IntentResponse,
  type ValueEntry,
} from '../../../contract/index.ts';
import { DataModelService, loadingValue } from '../../core/data-models.ts';
import { page } from '../../core/page.ts';
import { askForJson } from '../../core/server.ts';
import { isWrittenDay } from './dates.ts';
import { AssistantInstance, fieldOf, type AssistantSettings } from './instance.ts';
import { sentenceOf } from './invocation.ts';
import { assistantName, VXQResponse } from './response.ts';
import { holdsWords, ValueSuggestions } from './suggestions.ts';

/** Begins a conversation. */
const firstIdentity = '00';

const instances = perSession(() => new Map<string, AssistantInstance>());
const preference = perSession(() => signal(''));

const keyOf = (instanceId: string) => `bi_assistant_${instanceId}`;
const newIdentity = () => String(getRandomNumber());

/** Speaks with the intent service, for every open assistant. Each goes by the id of the element that it stands in. */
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

  /** "speech" when the user wants to be heard as soon as the assistant opens. */
  get userPref(): string {
    return preference()();
  }

  /** Loads the intents, and begins the conversation. */
  async fetchIntentsDM(instanceId: string): Promise<void> {
    const instance = this.instance(instanceId);
    const { objNameDummy } = instance.settings;
    instance.fault.set('');
    try {
      const answers = this.dataModels.getDataModelData(intentCatalogue, '', '', true);
      const answer = await firstValueFrom(answers.pipe(filter((one) => one !== loadingValue)));
      const catalogue = answer as Partial<IntentCatalogue> | null;
      if (!Array.isArray(catalogue?.INTENTS)) throw new Error('The list of what I can do cannot be read.');
      instance.intentDM.set(catalogue);
      preference().set(catalogue.ASSISTANT_PREF_TYPE ?? '');
    } catch (error) {
      instance.fault.set(messageOf(error));
    }
    if (objNameDummy !== 'WELCOME') return instance.multipleSubstrictions.set(objNameDummy);
    // Messages from before the intents were loaded stay.
    const isNew = instance.converstations().length === 0;
    const begins = isNew && !instance.fault();
    if (begins) await this.ask(instanceId, 'WELCOME');
    // The user may have signed out meanwhile.
    if (instances().get(keyOf(instanceId)) !== instance) return;
    await this.applyNotification(instanceId);
    if (begins) await this.startSpeechListener(instanceId);
  }

  /** Shows the request that the assistant was opened with, and its answer. Without an answer the request is sent. */
  private async applyNotification(instanceId: string): Promise<void> {
    const { settings } = this.instance(instanceId);
    const { notificationRequest: request, notificationResponse } = settings;
    settings.notificationRequest = '';
    if (!request.trim()) return;
    const answer = readAnswer(notificationResponse);
    if (!answer) return this.say(instanceId, request);
    const identity = answer.Response.identity || newIdentity();
    this.addUserMsg(instanceId, request, identity);
    this.addWaitingMsg(instanceId, identity);
    this.processIntentResponse({ Response: { ...answer.Response, identity } }, instanceId);
  }

  /** Sends a sentence of the user. */
  async say(instanceId: string, text: string): Promise<void> {
    this.instance(instanceId).didYouMeanIntents.set([]);
    await this.ask(instanceId, 'FIND', text, text);
  }

  /** Opens an intent's form; one that lacks no value is carried out at once. */
  async selectIntent(instanceId: string, intent: IntentDefinition): Promise<void> {
    const instance = this.instance(instanceId);
    const entries = intent.VALUES ?? {};
    instance.didYouMeanIntents.set([]);
    instance.formIdentity = newIdentity();
    instance.isSending.set(false);
    this.openForm(instance, intent);
    if (intent.INTENT_ARGS.every((argument) => entries[fieldOf(argument)])) await this.invoke(instanceId);
  }

  private openForm(instance: AssistantInstance, intent: IntentDefinition): void {
    const entries = intent.VALUES ?? {};
    const value = Object.entries(entries).map(([field, { id }]) => [field, id]);
    instance.intentSelectionSubscr.set(true);
    instance.formValueEntities.set(entries);
    instance.inputFieldSuggestions.set({ fieldName: '', values: [] });
    instance.formGroup.set({ intent, value: Object.fromEntries(value) as Record<string, string> });
  }

  /** Leaves the form. */
  cancelIntent(instanceId: string): void {
    const instance = this.instance(instanceId);
    instance.formGroup.set(null);
    instance.formValueEntities.set({});
    instance.inputFieldSuggestions.set({ fieldName: '', values: [] });
    instance.intentSelectionSubscr.set(false);
    instance.isSending.set(false);
  }

  /** Takes what was typed into a field, or the value that was chosen for it. */
  enterValue(instanceId: string, field: string, entry: ValueEntry | string): void {
    const instance = this.instance(instanceId);
    const { [field]: _, ...others } = instance.formValueEntities();
    const isTyped = typeof entry === 'string';
    const isDay = instance
      .formGroup()
      ?.intent.INTENT_ARGS.some((argument) => fieldOf(argument) === field && argument.ARG_TYPE === 'date');
    // The date is kept in place of its word, because "Tomorrow" is another day after midnight.
    const chosen = isDay && !isTyped ? { id: entry.id, value: entry.id } : entry;
    instance.formValueEntities.set(typeof chosen === 'string' ? others : { ...others, [field]: chosen });
    instance.formGroup.update(
      (form) => form && { ...form, value: { ...form.value, [field]: isTyped ? entry : entry.id } },
    );
  }

  /** Finds the value that a typed text names. Empty when all is well, else the words for what is missing. */
  private async complete(instanceId: string, argument: IntentArgument): Promise<string> {
    const instance = this.instance(instanceId);
    const field = fieldOf(argument);
    if (instance.formValueEntities()[field]) return '';
    const typed = instance.formGroup()?.value[field]?.trim() ?? '';
    const name = argument.ARG_DESCR ?? argument.ARG_NAME;
    if (!typed) return `Please fill in: ${name}.`;
    const isDay = argument.ARG_TYPE === 'date';
    if (isDay ? isWrittenDay(typed) : !argument.data_model_name) {
      this.enterValue(instanceId, field, { id: typed, value: typed });
      return '';
    }
    const rows = await this.suggestions.find(argument, instance);
    const same = rows.filter(({ id, value }) => [id, value].some((text) => equalsIgnoreCase(text, typed)));
    const [only, ...others] = same.length ? same : rows.filter(({ value }) => holdsWords(value, typed));
    if (only && !others.length) {
      this.enterValue(instanceId, field, only);
      return '';
    }
    if (only) return `Several suit "${typed}". Please choose one.`;
    return isDay ? `"${typed}" is no day.` : `Nothing suits "${typed}". Please choose another ${name}.`;
  }

  /** Carries out the intent of the form. Resolves to the first fault in words, with its field, or to null. */
  async invoke(instanceId: string): Promise<{ field: string; words: string } | null> {
    const instance = this.instance(instanceId);
    const { formIdentity } = instance;
    const intent = instance.formGroup()?.intent;
    if (!intent || instance.isSending()) return null;
    instance.isSending.set(true);
    try {
      for (const argument of intent.INTENT_ARGS) {
        const words = await this.complete(instanceId, argument).catch(messageOf);
        if (words) return { field: fieldOf(argument), words };
      }
      if (instance.formIdentity !== formIdentity || !instance.formGroup()) return null;
      const sentence = sentenceOf(intent, instance.formValueEntities());
      await this.ask(instanceId, intent.VXQ_INTENT_ID, '', sentence, formIdentity);
      return null;
    } finally {
      if (instance.formIdentity === formIdentity) instance.isSending.set(false);
    }
  }

  /** Sends a request, and shows its answer in a message of its own. Never rejects. */
  private async ask(instanceId: string, intentId: string, inputText = '', message = '', known = ''): Promise<void> {
    const identity = known || (intentId === 'WELCOME' ? firstIdentity : newIdentity());
    const instance = this.instance(instanceId);
    // A form that is sent again, changed or not, takes the place of what has failed before.
    instance.requests.delete(identity);
    const failed = instance.requestMap.get(identity);
    if (failed)
      instance.converstations.update((messages) =>
        // The user's sentence stands before the failed message, and goes with it.
        messages.filter(
          (one, place) => one !== failed && (one.sentBy === assistantName || messages[place + 1] !== failed),
        ),
      );
    if (message) this.addUserMsg(instanceId, message, identity);
    this.addWaitingMsg(instanceId, identity);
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
        instance.news.emit('end', undefined);
      }
    };
    record.retry = () => void send();
    await send();
  }

  /** Asks the intent service. A request that comes again under its identity is the same as before. */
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
    const named = document.querySelector<HTMLMetaElement>('meta[name="intent-service"]')?.content;
    return askForJson<IntentAnswer>({
      servlet: named || intentService,
      method: 'POST',
      query: { INTENT_PARAM: JSON.stringify(request) },
      json: null,
      isRepeatable: true,
    });
  }

  /** Shows an answer in the message that waits for it. */
  processIntentResponse({ Response }: Partial<IntentAnswer>, instanceId: string): void {
    if (typeof Response?.identity !== 'string') return;
    const instance = this.instance(instanceId);
    const { identity, intent, didYouMean = [] } = Response;
    this.addTesselMessage(instanceId, identity, Response);
    const isOfForm = identity === instance.formIdentity && instance.formGroup() !== null;
    // An answer with an intent asks for changes: then the form stays, with its values.
    if (isOfForm && !intent) this.cancelIntent(instanceId);
    // An older answer must not replace the form or the request that the user is at now.
    else if (identity !== instance.identity || (!isOfForm && instance.formGroup())) return;
    instance.didYouMeanIntents.set(didYouMean);
    if (!intent) return;
    if (!isOfForm) instance.formIdentity = newIdentity();
    this.openForm(instance, intent);
    const empty = intent.INTENT_ARGS.find((argument) => !intent.VALUES?.[fieldOf(argument)]);
    if (intent.VXQ_INTENT_ID === openHomeIntent && !empty)
      void this.ask(instanceId, openHomeIntent, '', '', instance.formIdentity);
    // The field for sentences had the focus, and is gone.
    const first = empty ?? intent.INTENT_ARGS[0];
    if (instance.hasKeyboard && first) instance.focusField(fieldOf(first));
  }

  /** Adds the message that waits for the answer of a new request. */
  addWaitingMsg(instanceId: string, identity: string): void {
    const instance = this.instance(instanceId);
    instance.identity = identity;
    const record = new VXQResponse(assistantName, 'Please wait...', true);
    instance.requestMap.set(identity, record);
    if (identity === firstIdentity) instance.converstations.set([]);
    this.updateMessage(instanceId, record);
  }

  /** Fills the message that waits for the answer of that identity. */
  addTesselMessage(instanceId: string, identity: string, response: IntentResponse): void {
    const instance = this.instance(instanceId);
    const record = instance.requestMap.get(identity);
    record?.setWaiting(false);
    record?.setTemplateResponse(response);
    instance.news.emit('end', undefined);
    if (instance.hasKeyboard) instance.news.emit('focus', '');
  }

  addUserMsg(instanceId: string, text: string, identity: string): void {
    this.instance(instanceId).identity = identity;
    this.updateMessage(instanceId, new VXQResponse('user', text));
  }

  updateMessage(instanceId: string, record: VXQResponse): void {
    const { converstations, news } = this.instance(instanceId);
    converstations.update((messages) => [...messages, record]);
    news.emit('end', undefined);
  }

  /** The argument that a key names, "NEW_VISIT:cust_code". Null when there is none. */
  getInvokeArg(instanceId: string, key: string): IntentArgument | null {
    const [intentId, name] = key.split(':');
    const { userIntents, formGroup } = this.instance(instanceId);
    // An answer may bring an intent that the catalogue lacks.
    const intents = [...userIntents, formGroup()?.intent].filter((one) => one?.VXQ_INTENT_ID === intentId);
    return intents.flatMap((one) => one!.INTENT_ARGS).findLast(({ ARG_NAME }) => ARG_NAME === name) ?? null;
  }

  /** Shows the values that suit what stands in a field. */
  async filterInputSuggestion(typed: string, argument: IntentArgument, instanceId: string): Promise<void> {
    const instance = this.instance(instanceId);
    const fieldName = fieldOf(argument);
    instance.inputFieldSuggestions.set({ fieldName, values: [] });
    const request = instance.inputFieldSuggestions();
    const values = await this.suggestions.find(argument, instance).catch((error) => {
      writeLog(`No values for ${fieldName}: ${messageOf(error)}`);
      return [];
    });
    // The user has typed on, or is in another field.
    if (instance.inputFieldSuggestions() !== request) return;
    instance.inputFieldSuggestions.set({ fieldName, values: values.filter(({ value }) => holdsWords(value, typed)) });
  }

  /** All values of an argument, for a list. Rejects when they cannot be had. */
  findValues(argument: IntentArgument, instanceId: string): Promise<readonly ValueEntry[]> {
    return this.suggestions.find(argument, this.instance(instanceId));
  }

  /** Listens at once, where the user prefers that and lets the app listen. */
  async startSpeechListener(instanceId: string): Promise<void> {
    try {
      if (!(await page.hasSpeechPermission())) await page.requestSpeechPermission();
      const { news, settings } = this.instance(instanceId);
      if (this.userPref === 'speech' || settings.isVoiceCommand) news.emit('listen', undefined);
    } catch (error) {
      writeLog(`This device does not listen: ${messageOf(error)}`);
    }
  }

  /** Has the server keep whether the user wants to speak ("speech") or to type ("text"). */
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

  /** Tells the page's sheets how high the input area is, header included. */
  changeInvokeInputContainerHeight(instanceId: string, height: number): void {
    const { settings, news } = this.instance(instanceId);
    const header = document.getElementById(instanceId)?.querySelector('#vxq_showHeader');
    const isShown = header instanceof Element && getComputedStyle(header).display !== 'none';
    const whole = settings.callFromMorvaneTessel && isShown ? height + 30 : height;
    document.documentElement.style.setProperty('--invokeInputContainerHeight', `${whole}px`);
    news.emit('end', undefined);
  }
}

/** Null for a text that is no answer. */
function readAnswer(text: string): IntentAnswer | null {
  try {
    const answer = JSON.parse(text) as IntentAnswer | null;
    return answer?.Response ? answer : null;
  } catch {
    return null;
  }
}
