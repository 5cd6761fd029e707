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

/** Kinds of choices that stand in the menu "More", because the bar of the selected rows has no button for them. */
const menuKinds: readonly RecordChoice['kind'][] = ['download', 'remove', 'flow', 'furtherFeature', 'link'];

/** Adds the object's links to its rows, and the menu "More" to the bar of the selected rows. */
export function create(host: FeedHost): FeedPart {
  const { details } = host;
  const recordOf = (row: FeedRow) => ({ details, key: host.keyOf(row), values: row.values });
  const followLink = (link: LinkActionInfoBean, row: FeedRow) =>
    performLinkAction(link, recordOf(row)).catch((error) => tellFailure(error));

  const furtherChoices = (rows: readonly FeedRow[]) => {
    // These features need the record's key, which a transaction that waits on the device may lack.
    const hasKeys = rows.every(({ waiting }) => !waiting);
    return choicesOf(rows.map(recordOf), { perform: (action) => host.performAction(action, rows) }).filter(
      ({ kind }) => menuKinds.includes(kind) && (hasKeys || kind !== 'furtherFeature'),
    );
  };

  return {
    /** Shows the first link with automatic invocation in each row that it applies to. */
    draw(element, row) {
      const link = row.waiting
        ? undefined
        : findLinks(details, row.values).find(({ autoInvoke }) => autoInvoke === 'Y');
      if (!link) return;
      const open = (event: Event) => {
        event.stopPropagation();
        void followLink(link, row);
      };
      // Hidden from screen readers, because they find the link in the menu "More".
      const label = h('span', { class: 'feed-link', title: link.title, 'aria-hidden': true, onclick: open });
      label.append(icon(mdiLinkVariant), link.title);
      element.querySelector('.feed-facts')?.append(label);
    },
    createButtons(rows) {
      const choices = furtherChoices(rows);
      if (!choices.length) return [];
      const more = h('button', { type: 'button', title: 'More', 'aria-label': 'More' }, icon(mdiDotsVertical));
      more.addEventListener('click', () => offerOptions(more, choices));
      return [more];
    },
  };
}
