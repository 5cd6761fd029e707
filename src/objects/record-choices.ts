import { checkNull, openScreen } from '../base/index.ts';
import type { ActionInfoBean } from '../contract/index.ts';
import type { Choice } from '../kit/index.ts';
import { suiteAddress } from '../net/index.ts';
import { recordActionsOf } from './record-actions.ts';
import {
  findActions,
  findLinks,
  getActionKind,
  performAction,
  performLinkAction,
  type ActionKind,
  type RecordAtHand,
} from './record-work.ts';

/** Something that can be done with a record. */
export interface RecordChoice extends Choice {
  /**
   * For an action of the object, what it does; else "link" for a link to another object, "flow" for the linked
   * transactions, "feature" or "furtherFeature" for an action that a feature has registered (`RecordAction`).
   */
  kind: ActionKind | 'link' | 'flow' | 'feature' | 'furtherFeature';
}

export interface ChoiceSettings {
  /** Form whose actions and links are meant; the first one otherwise. */
  formNo?: number;
  /** Id of the link that opened the record. It is not offered again. */
  sourceLinkId?: string;
  /** Runs the object's actions in place of `performAction`. */
  perform?(action: ActionInfoBean, kind: ActionKind): unknown;
}

/** Address of the picture that the server names for an action or a link; undefined if there is none. */
function imageOf(path: string): string | undefined {
  const inFolder = checkNull(path).replace(/^\/?(tarvex\/)?/, '');
  return inFolder ? suiteAddress(inFolder) : undefined;
}

/**
 * All that can be done with a record, in the order of its menu. Callers filter by `kind` and pass the rest to
 * `offerOptions`. For several records, these are only the object's actions that suit all of them.
 */
export function choicesOf(
  records: readonly RecordAtHand[],
  { formNo = 1, sourceLinkId, perform }: ChoiceSettings = {},
): RecordChoice[] {
  const [record, ...others] = records;
  if (!record) return [];
  const { details, key, values } = record;
  const { objName } = details;
  const performAll = async (action: ActionInfoBean) => {
    for (const one of records) await performAction(action, one);
  };
  const actions = findActions(
    details,
    records.map((one) => one.values),
    formNo,
  ).map((action): RecordChoice => {
    const kind = getActionKind(action)!;
    const run = () => (perform ? perform(action, kind) : performAll(action));
    return { kind, title: action.title, image: imageOf(action.image), run };
  });
  if (others.length) return actions;
  const linkedTransactions = {
    kind: 'flow',
    title: 'Linked transactions',
    run: () => openScreen('transactionFlow', objName, key),
  };
  const features = recordActionsOf(details).map(({ title, isFurther, run }) => {
    return { kind: isFurther ? 'furtherFeature' : 'feature', title, run: () => run({ objName, key, values }) } as const;
  });
  const links = findLinks(details, values, formNo, sourceLinkId).map((link) => {
    const run = () => performLinkAction(link, record);
    return { kind: 'link', title: link.title, image: imageOf(link.imageUrlNode), run } as const;
  });
  return [
    ...actions,
    ...(details.object?.refSeries ? [linkedTransactions as RecordChoice] : []),
    ...features,
    ...links,
  ];
}
