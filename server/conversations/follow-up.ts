/*
 * Lists and adds follow-up actions and sets the codes of their mail and text formats. The actions
 * live in memory, one store per company, which `followUpsOf` fills with samples at first use. An
 * action is identified by its object and line number, and the handlers change the stored actions
 * in place, so the next search shows the result.
 */
import { mdiEmailOutline } from '@mdi/js';
import {
  errorAnswer,
  followUpEvents,
  followUpServlet,
  type EmailFormat,
  type FollowUpAction,
  type FollowUpAnswer,
  type SmsFormat,
} from '../../src/contract/index.ts';
import { may, type Company } from '../company/index.ts';
import { drawPicture } from '../company/pictures.ts';
import type { Conversation } from '../suite.ts';

/** Follow-up actions, which the suite runs after a record was added or confirmed: it sends an e-mail, for instance. */
interface FollowUps {
  actions: FollowUpAction[];
  /** Actions by the reference of the request that has added them. A request that comes again changes its action. */
  saved: Map<string, FollowUpAction>;
}
/**
 * The weak keys let a company's actions go when the company itself is dropped.
 */
const stores = new WeakMap<Company, FollowUps>();

function followUpsOf(company: Company): FollowUps {
  let followUps = stores.get(company);
  if (!followUps) {
    // The events are the keys of `followUpEvents`.
    const line = (OBJ_NAME: string, LINE_NO: string, DESCR: string, EVENT: string, EMAIL_FORMAT = '') => ({
      OBJ_NAME,
      LINE_NO,
      DESCR,
      EVENT,
      EMAIL_FORMAT,
      SMS_FORMAT: '',
    });
    const actions = [
      line('sales_order', '1', 'Thank the customer for the order', 'A', 'ORDER_THANKS'),
      line('sales_order', '2', 'Tell the depot what to pack', 'C'),
      line('visit', '1', 'Send the leaflets that were promised', 'A'),
    ];
    // The store is kept before it is returned, so later calls get the same array and map and see
    // earlier changes.
    stores.set(company, (followUps = { actions, saved: new Map() }));
  }
  return followUps;
}

/**
 * Line numbers are compared as numbers, so "1" and "01" are the same line.
 */
const isSameLine = (one: FollowUpAction, { OBJ_NAME, LINE_NO }: Pick<FollowUpAction, 'OBJ_NAME' | 'LINE_NO'>) =>
  one.OBJ_NAME === OBJ_NAME && Number(one.LINE_NO) === Number(LINE_NO);

/** Saves a format for mails or text messages: the follow-up action gets its code. */
const savingFormat =
  (column: 'EMAIL_FORMAT' | 'SMS_FORMAT'): Conversation['answer'] =>
  ({ suite: { company }, get }) => {
    const format = JSON.parse(get('JSON_DATA')) as EmailFormat | SmsFormat;
    // The pattern covers the whole code, so an empty one or one with a space or hyphen is refused.
    if (!/^\w+$/.test(format.FORMAT_CODE)) return errorAnswer({ message: 'A code is made of letters and digits.' });
    const action = followUpsOf(company).actions.find((one) => isSameLine(one, format));
    if (!action) return errorAnswer({ message: `There is no line ${format.LINE_NO} any more.` });
    action[column] = format.FORMAT_CODE;
    return 'Success';
  };

const conversation = (action: string, answer: Conversation['answer']): Conversation => ({
  path: followUpServlet,
  action,
  answer,
});

export const conversations: Conversation[] = [
  conversation('OBJNAME_LIST', ({ suite: { company }, session: { user } }) => {
    const names = company.objects.filter((object) => object.forms.length && may(object, user, 'V'));
    // The names are not quoted, as in [customer, visit], so this text is not JSON.
    return `[${names.map(({ name }) => name).join(', ')}]`;
  }),
  conversation('SEARCH_FOLLOW_UP_ACTIONS', ({ suite: { company }, get }) => {
    const FOLLOW_UP_ACTION = followUpsOf(company).actions.filter(({ OBJ_NAME }) => OBJ_NAME === get('OBJ_NAME'));
    return JSON.stringify({ ROOT: { FOLLOW_UP_ACTION } } satisfies FollowUpAnswer);
  }),
  conversation('ADD_FOLLOW_UP_ACTION', ({ suite: { company }, get }) => {
    const { actions, saved } = followUpsOf(company);
    const action = JSON.parse(get('JSON_DATA')) as FollowUpAction;
    const before = saved.get(get('randomStr'));
    // The negated comparison refuses 0, negative numbers and text that is no number alike.
    if (!(Number(action.LINE_NO) > 0)) return 'Lines are counted from 1.';
    if (!(action.EVENT in followUpEvents)) return 'Please choose when it follows.';
    // The action that this same request added earlier is left out. Otherwise a request that comes
    // again would be refused because of its own line.
    if (actions.some((one) => one !== before && isSameLine(one, action)))
      return `Line ${action.LINE_NO} is there already.`;
    // `actions` and `saved` hold the same object, so assigning to it changes the listed action
    // too. A new object would have to be replaced in both.
    if (before) Object.assign(before, action);
    else {
      // A new action starts without formats, whatever the request says; `savingFormat` sets them
      // later.
      const added = { ...action, EMAIL_FORMAT: '', SMS_FORMAT: '' };
      actions.push(added);
      saved.set(get('randomStr'), added);
    }
    return 'Success';
  }),
  conversation('EMAIL_FORMAT', savingFormat('EMAIL_FORMAT')),
  conversation('SMS_FORMAT', savingFormat('SMS_FORMAT')),
  {
    path: 'resource/objaction/email.svg',
    answer: () => ({ type: 'image/svg+xml', body: drawPicture(mdiEmailOutline) }),
  },
];
