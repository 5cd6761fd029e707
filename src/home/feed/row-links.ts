import { mdiDotsVertical, mdiLinkVariant } from '@mdi/js';
import { openScreen } from '../../base/index.ts';
import type { LinkActionInfoBean } from '../../contract/index.ts';
import { h, icon, PopupOptions } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import {
  findActions,
  findLinks,
  getActionKind,
  performLinkAction,
  recordActionsOf,
  type FeedHost,
  type FeedPart,
  type FeedRow,
} from '../../objects/index.ts';

/** Kinds that have no place of their own in the bar of the chosen rows. */
const further = ['download', 'remove'];

/** Leads from records to what belongs to them, and offers what can be done with those that are chosen. */
export function create(host: FeedHost): FeedPart {
  const { details } = host;
  const follow = (link: LinkActionInfoBean, row: FeedRow) =>
    performLinkAction(link, { details, key: host.keyOf(row), values: row.values }).catch((error) => tellFailure(error));

  const recordActions = (rows: readonly FeedRow[]) =>
    rows.length === 1 && !rows[0]!.kept ? recordActionsOf(details).filter(({ isFurther }) => isFurther) : [];

  function offerAll(rows: readonly FeedRow[], anchor: Element): void {
    const values = rows.map((row) => row.values);
    const choices = new Map<string, () => unknown>();
    for (const action of findActions(details, values))
      if (further.includes(getActionKind(action)!)) choices.set(action.title, () => host.performAction(action, rows));
    if (rows.length === 1 && details.object?.refSeries)
      choices.set('Linked transactions', () => openScreen('transactionFlow', details.objName, host.keyOf(rows[0]!)));
    for (const { title, run } of recordActions(rows))
      choices.set(title, () => run({ objName: details.objName, key: host.keyOf(rows[0]!) }));
    if (rows.length === 1)
      for (const link of findLinks(details, values[0]!)) choices.set(link.title, () => follow(link, rows[0]!));
    const popup = new PopupOptions((title) => {
      popup.hide();
      void choices.get(title)!();
    });
    popup.options = [...choices.keys()];
    popup.updateCont();
    popup.events.on('hide', () => popup.dispose());
    popup.showAt(anchor);
  }

  return {
    /** The first link that runs by itself stands at each record that it suits. */
    draw(element, row) {
      const link = row.kept ? undefined : findLinks(details, row.values).find(({ autoInvoke }) => autoInvoke === 'Y');
      if (!link) return;
      const open = (event: Event) => {
        event.stopPropagation();
        void follow(link, row);
      };
      // The row itself is what keys and screen readers work on; they find the link among what it offers.
      const sign = h('span', { class: 'feed-link', title: link.title, 'aria-hidden': true, onclick: open });
      sign.append(icon(mdiLinkVariant), link.title);
      element.querySelector('.feed-facts')?.append(sign);
    },
    offer(rows) {
      const values = rows.map((row) => row.values);
      const hasMore =
        recordActions(rows).length > 0 ||
        findActions(details, values).some((action) => further.includes(getActionKind(action)!)) ||
        (rows.length === 1 && (details.object?.refSeries || findLinks(details, values[0]!).length > 0));
      if (!rows.length || !hasMore) return [];
      const more = h('button', { type: 'button', title: 'More', 'aria-label': 'More' }, icon(mdiDotsVertical));
      more.addEventListener('click', () => offerAll(rows, more));
      return [more];
    },
  };
}
