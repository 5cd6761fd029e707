/*
 * Answers typed sentences about customers, visits, orders and items. `answerSentence` tries small
 * talk first, then takes the first skill whose pattern fits and looks for the values of its
 * arguments in the sentence. A complete question is answered at once; an intent that saves, lacks
 * a value or has no `answer` goes back to the client with the values found so far. `executeIntent`
 * carries out an intent with values that are already chosen, and returns it for correction if it
 * is refused. The numbers of entered visits are kept per company, so that a repeated request
 * changes its visit instead of adding one.
 */
import { escapeHtml, formatDate } from '../../src/base/index.ts';
import type {
  IntentArgument,
  IntentDefinition,
  IntentResponse,
  RowValues,
  ValueEntry,
  ValuesHead,
} from '../../src/contract/index.ts';
import { may, savedRow } from './definitions.ts';
import type { Company, User } from './index.ts';
import { findMaster, findObject, headOf, recordsOf } from './records.ts';
import { dayFromToday } from './samples.ts';
import { saveRows } from './transactions.ts';

/**
 * What a skill needs to answer. `values` holds the ids of the entries, such as a customer's code,
 * not the names that the user sees.
 */
interface Question {
  company: Company;
  user: User;
  /** Values of the intent's arguments, by name: the keys of the chosen records. */
  values: Record<string, string>;
  /** Identity of the request. A request that comes again changes the record that it created the first time. */
  identity: string;
}
type Answer = Omit<IntentResponse, 'identity'>;

/** Numbers of the visits that the assistant has entered, by the identity of the request. */
const visitNumbers = new WeakMap<Company, Map<string, string>>();
/**
 * Creates the map of a company at its first use. The weak map does not keep a company in memory,
 * so the numbers go when the company is no longer used.
 */
function visitNumbersOf(company: Company): Map<string, string> {
  if (!visitNumbers.has(company)) visitNumbers.set(company, new Map());
  return visitNumbers.get(company)!;
}

/** Something that the assistant can do, with the pattern of the sentences that ask for it. */
interface Skill {
  intent: IntentDefinition;
  /**
   * Tested against the sentence in lower case, so capitals in a pattern would not match. Leave out
   * the flag "g": `test` would then remember its position from one sentence to the next.
   */
  pattern: RegExp;
  /** The intent saves something, so the user confirms it in a form first. */
  saves?: boolean;
  /** Answers a complete intent. Without it, the client carries the intent out itself. */
  answer?(question: Question): Answer & { isRefused?: true };
}

/**
 * Turns the options of a column into entries, with the stored code as id and the name as value. If
 * several forms have the column, the first one counts. An unknown object or column gives an empty
 * list.
 */
const optionsOf = (company: Company, objName: string, name: string): ValueEntry[] => {
  const columns = findObject(company, objName)?.forms.flatMap((form) => form.columns) ?? [];
  const options = columns.find((column) => column.name === name)?.options ?? {};
  return Object.entries(options).map(([id, value]) => ({ id, value }));
};

/** Data models that offer the values of the arguments, by name. */
export const valueModels: Record<string, { head?: ValuesHead; rows(company: Company, user: User): ValueEntry[] }> = {
  assistant_customers: {
    rows: (company) =>
      recordsOf(company, 'customer')
        .map(headOf)
        .map(({ cust_code = '', cust_name = '' }) => ({ id: cust_code, value: cust_name })),
  },
  assistant_items: {
    head: { FILTER_EXPR: 'item_group == :item_group' },
    // Each entry carries its `item_group` because the filter expression of the head compares it
    // with the chosen group. `findValue` does not apply that filter: it searches all items.
    rows: (company) =>
      recordsOf(company, 'item')
        .map(headOf)
        .map(({ item_code = '', item_descr = '', item_group = '' }) => ({
          id: item_code,
          value: item_descr,
          item_group,
        })),
  },
  assistant_item_groups: { rows: (company) => optionsOf(company, 'item', 'item_group') },
  assistant_purposes: { rows: (company) => optionsOf(company, 'visit', 'purpose') },
  assistant_regions: { rows: (company) => optionsOf(company, 'customer', 'region') },
  assistant_lists: {
    // Offers only lists that the user may view, so the assistant does not suggest others.
    rows: ({ objects }, user) =>
      objects
        .filter((object) => ['T', 'W'].includes(object.type) && object.application === 'SFA' && may(object, user, 'V'))
        .map(({ name, title }) => ({ id: name, value: title })),
  },
};

/**
 * The name serves as field name as well, so `values` and `VALUES` use one key for both.
 */
const argument = (ARG_NAME: string, ARG_DESCR: string, data_model_name: string): IntentArgument => ({
  ARG_NAME,
  fieldName: ARG_NAME,
  ARG_DESCR,
  data_model_name,
});
const customer = argument('cust_code', 'customer', 'assistant_customers');
/**
 * Has no data model. `findValue` therefore reads the day from the sentence itself, and
 * `executeIntent` shows it as it was sent.
 */
const date: IntentArgument = { ARG_NAME: 'event_date', fieldName: 'event_date', ARG_DESCR: 'day', ARG_TYPE: 'date' };

const intent = (
  VXQ_INTENT_ID: string,
  INVOC_DESCR: string,
  INVOC_STRING: string,
  ...INTENT_ARGS: IntentArgument[]
): IntentDefinition => ({ VXQ_INTENT_ID, INVOC_DESCR, INVOC_STRING, INTENT_ARGS });

/**
 * Without a customer, or with an empty code, it returns the open orders of all customers.
 */
const openOrders = (company: Company, cust_code?: string): RowValues[] =>
  recordsOf(company, 'sales_order')
    .map(headOf)
    .filter((head) => head.order_status === 'O' && (!cust_code || head.cust_code === cust_code));

/** An answer that shows each row by a template, or the text `none` if there are no rows. */
const listAnswer = (response: RowValues[], template: string, none: string): Answer =>
  response.length ? { response, template } : { response: none };

/**
 * No space or comma stands before `delivery`, because `listOrders` puts the comma into the text.
 * An order without a delivery date then ends right after its total.
 */
const orderTemplate = '<b>{{order_no}}</b> {{cust_name}}<br>{{total}}{{delivery}}';
/**
 * Copies each head before it adds `delivery`, so the text does not get into the saved records.
 */
const listOrders = (heads: RowValues[], none: string): Answer => {
  const deliveryOf = ({ delivery_date }: RowValues) => (delivery_date ? `, to be delivered on ${delivery_date}` : '');
  return listAnswer(
    heads.map((head) => ({ ...head, delivery: deliveryOf(head) })),
    orderTemplate,
    none,
  );
};

/**
 * The order matters, because the first pattern that fits wins. "Show my open orders" also fits the
 * pattern of OPEN_HOME_SCREEN through the word "open", so the skills for orders must come before
 * it. The first pattern leaves out sentences with "of", "for", "from" or "how", which lets "Show
 * the open orders of ..." reach CUSTOMER_ORDERS and "How many orders are open?" reach ORDER_TOTAL.
 * The first four skills are also the suggestions when nothing else fits.
 */
export const skills: Skill[] = [
  {
    intent: intent('OPEN_ORDERS', 'My open orders', 'Show my open orders'),
    pattern: /^(?!.*\b(of|for|from|how)\b).*\borders\b/,
    answer: ({ company }) => listOrders(openOrders(company), 'No order is open.'),
  },
  {
    intent: intent(
      'NEW_VISIT',
      'New visit',
      'New visit at :cust_code on :event_date for :purpose',
      ...[customer, date, argument('purpose', 'purpose', 'assistant_purposes')],
    ),
    pattern: /\b(new|plan|add|enter).*visit/,
    saves: true,
    answer({ company, user, values, identity }) {
      const { cust_code = '', event_date = '', purpose = '' } = values;
      const enteredNumbers = visitNumbersOf(company);
      // Empty for a new request. For a repeated one it is the number given the first time, so the
      // row stands for the same visit.
      const visit_no = enteredNumbers.get(identity) ?? '';
      const row = savedRow(1, 1, { visit_no, cust_code, event_date, purpose, place: '' }, ['visit_no']);
      const { tranId, errors } = saveRows(company, user, findObject(company, 'visit')!, [row]);
      // Without a number nothing is remembered for this identity, so the corrected request is
      // entered as a new visit.
      if (!tranId) return { response: errors.map(({ message }) => message).join(' '), isRefused: true };
      enteredNumbers.set(identity, tranId);
      // The answer is HTML, so the customer's name is escaped before it goes in.
      const name = findMaster(company, 'customer', cust_code)?.cust_name ?? '';
      return { response: `Visit <b>${tranId}</b> at ${escapeHtml(name)} is entered for ${event_date}.` };
    },
  },
  {
    intent: intent('CUSTOMER_ORDERS', 'Open orders of a customer', 'Show the open orders of :cust_code', customer),
    pattern: /\borders? (of|for|from)\b/,
    answer: ({ company, values }) =>
      listOrders(openOrders(company, values.cust_code), 'This customer has no open orders.'),
  },
  {
    intent: intent('ORDER_TOTAL', 'How much is ordered', 'How many orders are open?'),
    pattern: /how (many|much).*order/,
    // The template here reads the rows as a whole through `context`, unlike those of `listAnswer`,
    // which are written for one row. No open orders gives an empty array, not a text.
    answer: ({ company }) => ({
      response: openOrders(company),
      template:
        '<b>{{context.total}} orders are open.</b>' +
        '<div *ngFor="let row of context.rows">{{row.order_no}}: {{row.total}}</div>',
      modelName: 'Order figures',
    }),
  },
  {
    intent: intent('VISITS_ON', 'Visits of a day', 'Show the visits on :event_date', date),
    pattern: /\b(show|which|what|list).*visits?\b/,
    // Compares the days as text, so the argument must have the same format as the date in the
    // visits.
    answer: ({ company, values }) =>
      listAnswer(
        recordsOf(company, 'visit')
          .map(headOf)
          .filter(({ event_date }) => event_date === values.event_date),
        '<b>{{cust_name}}</b><br>{{visit_no}}',
        'Nobody is visited that day.',
      ),
  },
  {
    intent: intent(
      'OPEN_HOME_SCREEN',
      'Go to a list',
      'Go to :OBJ_NAME',
      argument('OBJ_NAME', 'list', 'assistant_lists'),
    ),
    pattern: /\b(go to|open the|open)\b/,
  },
  {
    intent: intent('CUSTOMER_CONTACT', 'Reach a customer', 'How do I reach :cust_code?', customer),
    pattern: /\b(reach|call|phone|e-?mail|contact)\b/,
    // The list has one row in any case, so the text for an empty list is left empty.
    answer: ({ company, values }) =>
      listAnswer(
        [findMaster(company, 'customer', values.cust_code) ?? {}],
        '<b>{{cust_name}}</b>, {{city}}<br><a href="tel:{{phone}}">{{phone}}</a><br><a href="mailto:{{email}}">{{email}}</a>',
        '',
      ),
  },
  {
    intent: intent(
      'CUSTOMERS_IN',
      'Customers of a region',
      'Show the customers in the :region',
      argument('region', 'region', 'assistant_regions'),
    ),
    pattern: /\bcustomers? (in|of)\b/,
    // `values.region` is the code of the option, the same that the customer's record holds, not
    // the region's name.
    answer: ({ company, values }) =>
      listAnswer(
        recordsOf(company, 'customer')
          .map(headOf)
          .filter(({ region }) => region === values.region),
        '<b>{{cust_name}}</b>, {{city}}',
        'There are no customers.',
      ),
  },
  {
    intent: intent(
      'ITEM_PRICE',
      'Price of an item',
      'Of our :item_group, what does :item_code cost?',
      argument('item_group', 'goods', 'assistant_item_groups'),
      argument('item_code', 'item', 'assistant_items'),
    ),
    pattern: /\b(price|cost|costs)\b/,
    // The group is not read here; it serves to narrow the choice of items in the form. It still
    // counts as an argument, so a sentence that names only the item is answered with the form.
    answer({ company, values }) {
      const { item_descr = '', rate = '' } = findMaster(company, 'item', values.item_code) ?? {};
      return { response: `${item_descr} costs <b>${rate}</b>.`, modelName: 'Price list' };
    },
  },
];

/**
 * Tested before the skills, so a sentence that begins with a greeting gets the greeting and
 * nothing more. "thank" has no word end after it, which lets "thanks" match too.
 */
const smallTalk: [pattern: RegExp, response: string][] = [
  [/^(hello|hi|good (morning|afternoon|evening))\b/, 'Hello! What do you need?'],
  [/\bthank/, 'You are welcome.'],
];

const days: [pattern: RegExp, away: number][] = [
  [/\btoday\b/, 0],
  [/\btomorrow\b/, 1],
  [/\byesterday\b/, -1],
];

/**
 * The value of an argument that a sentence mentions: by its whole name, or else by a word that only one of the names
 * has.
 */
function findValue(text: string, intentArgument: IntentArgument, company: Company, user: User): ValueEntry | undefined {
  if (intentArgument.ARG_TYPE === 'date') {
    // Compares with `undefined` and not by truth, because "today" has the offset 0. A written date
    // counts only if none of the three words occurs.
    const dayOffset = days.find(([pattern]) => pattern.test(text))?.[1];
    const day = dayOffset === undefined ? /\b\d\d\/\d\d\/\d{4}\b/.exec(text)?.[0] : dayFromToday(dayOffset);
    return day ? { id: day, value: day } : undefined;
  }
  const entries = valueModels[intentArgument.data_model_name!]!.rows(company, user);
  const fullMatches = entries.filter(({ value }) => text.includes(value.toLowerCase()));
  // The longest name wins, since a short name may be part of a longer one: where both "Olive oil"
  // and "Olive oil 5 l" occur in the sentence, the second is meant.
  if (fullMatches.length) return fullMatches.sort((one, other) => other.value.length - one.value.length)[0];
  // Splits at everything but letters and digits of any script, so a name with an accent stays one
  // word.
  const words = new Set(text.split(/[^\p{L}\d]+/u));
  // "visits" for the object "visit"
  const exact = entries.find(({ id }) => words.has(id) || words.has(`${id}s`));
  if (exact) return exact;
  // The last attempt compares single words, and only those of more than three letters, so that
  // "the" or "of" does not pick an entry.
  const similarEntries = entries.filter(({ value }) =>
    value
      .toLowerCase()
      .split(/[^\p{L}\d]+/u)
      .some((word) => word.length > 3 && words.has(word)),
  );
  // If two names share the word, the choice is open. Nothing is returned then, and the user is
  // asked to fill in the value.
  return similarEntries.length === 1 ? similarEntries[0] : undefined;
}

/** Answers a sentence. The answer asks for missing values, or suggests intents if no pattern fits. */
export function answerSentence(sentence: string, company: Company, user: User): Answer {
  // Patterns, ids and names are all compared with this lower-case text.
  const text = sentence.toLowerCase();
  const talk = smallTalk.find(([pattern]) => pattern.test(text));
  if (talk) return { response: talk[1] };
  const skill = skills.find(({ pattern }) => pattern.test(text));
  if (!skill) {
    // Suggests the list that the sentence names, and intents that share a word with it.
    const { INTENT_ARGS, ...goTo } = skills.find(({ intent: one }) => one.VXQ_INTENT_ID === 'OPEN_HOME_SCREEN')!.intent;
    const list = findValue(text, INTENT_ARGS[0]!, company, user);
    const words = text.split(/[^a-z]+/).filter((word) => word.length > 3);
    // Drops a final "s" and searches inside the sample sentences: "visits" becomes "visit" and
    // finds "New visit at ...". Words of up to three letters are left out above, as they would fit
    // almost anywhere.
    const similarIntents = skills
      .map((one) => one.intent)
      .filter(({ INVOC_STRING }) => words.some((word) => INVOC_STRING.toLowerCase().includes(word.replace(/s$/, ''))));
    // The named list comes first and has its value filled in already, so the user need not choose
    // it again.
    const suggestions = list
      ? [{ ...goTo, INTENT_ARGS, INVOC_DESCR: `Go to ${list.value}`, VALUES: { OBJ_NAME: list } }, ...similarIntents]
      : similarIntents;
    return {
      response: list ? `What do you need from ${escapeHtml(list.value)}?` : 'I have not understood that.',
      didYouMean: suggestions.length ? suggestions : skills.slice(0, 4).map((one) => one.intent),
    };
  }
  // Keeps a pair of name and entry for each value found and drops the others, so the length tells
  // below whether something is missing.
  const found = skill.intent.INTENT_ARGS.flatMap((one) => {
    const value = findValue(text, one, company, user);
    return value ? [[one.ARG_NAME, value] as const] : [];
  });
  const VALUES = Object.fromEntries(found);
  // An intent without arguments is complete at once, as 0 equals 0.
  const isComplete = found.length === skill.intent.INTENT_ARGS.length;
  // With an intent in the answer, the client goes on: it shows the intent's form, or carries the intent out itself.
  if (!skill.answer || skill.saves || !isComplete) {
    const confirmation = skill.saves ? 'Is this right? Then send it.' : '';
    return {
      response: isComplete ? confirmation : 'Please fill in what is missing.',
      intent: { ...skill.intent, VALUES },
    };
  }
  // The client gets whole entries in `VALUES`, but a skill gets only the ids. The identity can
  // stay empty, because skills that save have returned above.
  const values = Object.fromEntries(found.map(([name, { id }]) => [name, id]));
  return skill.answer({ company, user, values, identity: '' });
}

/**
 * Carries out an intent with its values. A refusal returns the intent and its values, so that the user can correct
 * them.
 */
export function executeIntent({ intent: requested, answer }: Skill, question: Question): Answer {
  // The caller must pass a skill that has an `answer`; without one this throws. The mark
  // `isRefused` is taken off here, so it does not reach the client.
  const { isRefused, ...answered } = answer!(question);
  if (!isRefused) return answered;
  const { company, user, values } = question;
  // Turns the ids back into entries, so that the form shows names again. A date, or an id that the
  // model does not contain, stands for itself as both id and value.
  const chosen = requested.INTENT_ARGS.map((one) => {
    const id = values[one.ARG_NAME] ?? '';
    const entries = one.data_model_name ? valueModels[one.data_model_name]!.rows(company, user) : [];
    return [one.ARG_NAME, entries.find((entry) => entry.id === id) ?? { id, value: id }] as const;
  });
  return { ...answered, intent: { ...requested, VALUES: Object.fromEntries(chosen) } };
}

/**
 * Morning lasts until 11, afternoon from 12 to 17, evening from 18 on; the hours after midnight
 * count as morning. The name is cut at its first space.
 */
export const greetingFor = ({ name }: User): Answer => {
  const hour = Number(formatDate(new Date(), 'HH'));
  const time = hour < 12 ? 'morning' : hour < 18 ? 'afternoon' : 'evening';
  return { response: `Good ${time}, ${name.split(' ')[0]}. What can I do for you?` };
};
