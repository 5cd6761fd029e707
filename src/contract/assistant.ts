import { nullToEmpty } from '../base/index.ts';

/**
 * The assistant finds out what a sentence of the user means: one of the suite's intents, each with arguments. Settled:
 *
 * - A sentence, or an intent with its values, is a POST to the intent service. `INTENT_PARAM` in its address is an
 *   `IntentRequest` as JSON, the answer an `IntentAnswer` with the same `identity`. A request that is sent again with
 *   its `identity` counts once.
 * - The data model "intent_metadata" is an `IntentCatalogue`, or its list of intents alone. Values of an argument come
 *   from a data model too, whose `DETAILS` are an entry without a meaning, a `ValuesHead`, and the values.
 * - Markup passes the sanitiser, and templates are read as `<dynamic-template>` reads them.
 */
export const intentCatalogue = 'intent_metadata';

/** Path of the intent service. A start page may name another one: `<meta name="intent-service" content="/path">`. */
export const intentService = '/tarvex/IntentServiceServlet';

/** A value that an argument may have: its key, and the words for it. Further columns are there for filters. */
export interface ValueEntry {
  id: string;
  value: string;
  [column: string]: string;
}

/** A value that an intent needs: the customer of a new visit, for instance. */
export interface IntentArgument {
  ARG_NAME: string;
  /** Placeholder of the empty field: "customer". */
  ARG_DESCR?: string;
  /** Name of the value in the request; by default the argument's name. */
  fieldName?: string;
  /** Data model that holds the values. Without one the argument takes any text. */
  data_model_name?: string;
  /** A day, in the application's date format. */
  ARG_TYPE?: 'date';
}

/** Something that the suite can do when the user asks for it. */
export interface IntentDefinition {
  VXQ_INTENT_ID: string;
  /** "New visit at :cust_code": each argument by its name, with a colon. */
  INVOC_STRING: string;
  /** A short name. */
  INVOC_DESCR: string;
  INTENT_ARGS: IntentArgument[];
  /** In an answer: the values that are known already, by the names of their fields. */
  VALUES?: Record<string, ValueEntry>;
}

export interface IntentCatalogue {
  INTENTS: IntentDefinition[];
  /** "speech" when the assistant listens as soon as it opens. */
  ASSISTANT_PREF_TYPE?: string;
}

/** Reads an intent, which may lack its arguments and names. */
export const readIntent = (intent: Partial<IntentDefinition>): IntentDefinition => ({
  ...intent,
  VXQ_INTENT_ID: nullToEmpty(intent.VXQ_INTENT_ID),
  INVOC_STRING: nullToEmpty(intent.INVOC_STRING),
  INVOC_DESCR: nullToEmpty(intent.INVOC_DESCR) || nullToEmpty(intent.INVOC_STRING),
  INTENT_ARGS: intent.INTENT_ARGS ?? [],
});

/** Reads the catalogue of intents, which may be a bare list of them. Null for any other answer. */
export function readCatalogue(answer: unknown): IntentCatalogue | null {
  const catalogue = (
    Array.isArray(answer) ? { INTENTS: answer as unknown[] } : answer
  ) as Partial<IntentCatalogue> | null;
  return Array.isArray(catalogue?.INTENTS) ? { ...catalogue, INTENTS: catalogue.INTENTS.map(readIntent) } : null;
}

/**
 * Entry of a data model before its values. Its filter chooses the values that suit the other fields: "item_group
 * == :item_group" compares a column with a field.
 */
export interface ValuesHead {
  FILTER_EXPR?: string;
  /** A further name of this data model. */
  DATAMODEL_NAME?: string;
}

/** A request to the intent service: values by field, and beside them the members that the assistant adds. */
export interface IntentRequest {
  [field: string]: string | boolean;
  /** Id of the intent. "WELCOME" begins a conversation, "FIND" asks the service to find the intent. */
  VXQ_INTENT_ID: string;
  identity: string;
  /** The user's message, as it stands in the conversation. */
  USER_MSG: string;
  IS_BROWSER: boolean;
}

/** The assistant's answer to a sentence or an intent. */
export interface IntentResponse {
  identity: string;
  /** Words or markup, or rows for the template. */
  response?: string | object[];
  /** Draws each row. One that asks for `context.total` is drawn once, over `{ total, rows }`. */
  template?: string;
  /** The model that has worked the answer out. */
  modelName?: string;
  /** Intents that the sentence may mean. */
  didYouMean?: IntentDefinition[];
  /** Intent of the sentence, where the user has to fill in values or the app carries it out. */
  intent?: IntentDefinition;
}
export interface IntentAnswer {
  Response: IntentResponse;
}

/** An intent of the app itself: it opens the list of the object that the field `OBJ_NAME` names. */
export const openHomeIntent = 'OPEN_HOME_SCREEN';

/** Request with which the assistant opens, and its answer where there is one already. */
export interface AssistantStart {
  request: string;
  /** An `IntentAnswer` as JSON. */
  response: string;
}

/**
 * Reads the request with which the assistant opens. Notifications and the native shell write it as `{"REQUEST": "Show
 * my open orders", "RESPONSE": {"Response": {…}}}`. The response may be a text as well. Any other text is a request.
 */
export function readAssistantStart(text: string): AssistantStart {
  try {
    const start = JSON.parse(text) as { REQUEST?: unknown; RESPONSE?: unknown } | null;
    if (typeof start === 'object' && start) {
      const { REQUEST = '', RESPONSE = '' } = start;
      return { request: String(REQUEST), response: typeof RESPONSE === 'string' ? RESPONSE : JSON.stringify(RESPONSE) };
    }
  } catch {
    // The text is no JSON, so that it is the request itself.
  }
  return { request: text, response: '' };
}
export const writeAssistantStart = (request: string, response: IntentAnswer): string =>
  JSON.stringify({ REQUEST: request, RESPONSE: response });
