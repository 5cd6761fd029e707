import { openScreen } from '../base/index.ts';
import type { ActionInfoBean } from '../contract/index.ts';
import type { Choice } from '../kit/index.ts';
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
   * An action of the object by what it does, "link" for one that leads on from the record, "flow" for the linked
   * transactions, "feature" and "furtherFeature" for what features registered (`RecordAction`).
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
    return { kind, title: action.title, run: () => (perform ? perform(action, kind) : performAll(action)) };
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
    return { kind: 'link', title: link.title, run: () => performLinkAction(link, record) } as const;
  });
  return [
    ...actions,
    ...(details.object?.refSeries ? [linkedTransactions as RecordChoice] : []),
    ...features,
    ...links,
  ];
}
