import { mdiDotsVertical, mdiLinkVariant } from '@mdi/js';
import type { LinkActionInfoBean } from '../../contract/index.ts';
import { h, icon } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import {
  choicesOf,
  findLinks,
  performLinkAction,
  type FeedHost,
  type FeedPart,
  type FeedRow,
  type RecordChoice,
} from '../../objects/index.ts';
import { offerOptions } from '../../widgets/index.ts';

/** Kinds that have no place of their own in the bar of the chosen rows. */
const further: readonly RecordChoice['kind'][] = ['download', 'remove', 'flow', 'furtherFeature', 'link'];

/** Adds the object's links to its records, and its further actions to the bar of the chosen rows. */
export function create(host: FeedHost): FeedPart {
  const { details } = host;
  const recordOf = (row: FeedRow) => ({ details, key: host.keyOf(row), values: row.values });
  const follow = (link: LinkActionInfoBean, row: FeedRow) =>
    performLinkAction(link, recordOf(row)).catch((error) => tellFailure(error));

  const furtherChoices = (rows: readonly FeedRow[]) => {
    // Features know records by keys, which those that wait on the device may lack.
    const hasKeys = rows.every(({ kept }) => !kept);
    return choicesOf(rows.map(recordOf), { perform: (action) => host.performAction(action, rows) }).filter(
      ({ kind }) => further.includes(kind) && (hasKeys || kind !== 'furtherFeature'),
    );
  };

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
      const choices = furtherChoices(rows);
      if (!choices.length) return [];
      const more = h('button', { type: 'button', title: 'More', 'aria-label': 'More' }, icon(mdiDotsVertical));
      more.addEventListener('click', () => offerOptions(more, choices));
      return [more];
    },
  };
}
