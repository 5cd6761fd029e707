/*
 * Lists the user's groups and leads to their feeds and to the editor for a new one. One answer
 * object holds the list for the whole screen: entering the screen, saving a new group and looking
 * for a feed each reload it, and its change event draws the rows again. Nothing else draws them,
 * so code that alters the list has to go through that answer.
 */
import { mdiPlus } from '@mdi/js';
import { plainAlert, type AppScreen } from '../../base/index.ts';
import type { VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { AnswerNote, WallToWallPanel } from '../../widgets/index.ts';
import { listGroups } from '../data/groups.ts';
import { groupPicture } from '../people/pictures.ts';
import { drawRows } from '../people/rows.ts';
import { VeltoGroupPanel } from './editor.ts';
import { VeltoMobileCollabFeedDetailPanel } from './feed.ts';

/** The screen that lists the groups of the user. */
export class VeltoCollabFeedPanel extends WallToWallPanel {
  override readonly screenKey = 'M_Colaborate';
  private readonly answer = listGroups();
  private readonly list = h('ul', { class: 'people-rows' });

  constructor(title: string, parent: AppScreen | null) {
    super(title, parent);
    // Returns no words when there are rows, so the remark about having no group appears just for
    // an empty list.
    const describe = () => (this.groups.length ? [] : ['You are in no group yet.']);
    this.addToContent(new AnswerNote(this.answer, { name: 'Your groups', describe }));
    this.addToContent(new Widget(this.list));
    // Runs on each change of the answer, also when loading begins or ends, which is how the
    // title's busy mark follows the loading.
    this.answer.events.on('change', ({ isLoading }) => {
      this.titleLabel.classList.toggle('busy', isLoading);
      drawRows(this.list, this.groups, (group) => this.createRow(group));
    });
    // Errors from opening the editor, such as a failed loading, are told here, because the click
    // handler discards the promise.
    const create = () => VeltoGroupPanel.edit(null, () => void this.refresh()).catch((error) => tellFailure(error));
    this.setFooter(
      h(
        'div',
        { class: 'people-tools' },
        h('button', { type: 'button', onclick: () => void create() }, icon(mdiPlus), 'New group'),
      ),
    );
  }

  /**
   * Before there is a value this gives an empty list, so callers need no check for null.
   */
  private get groups(): readonly VeltoCollabDataWrapper[] {
    return this.answer.value ?? [];
  }

  /**
   * Each entry asks for the list again, so the rows catch up with groups that were changed or left
   * in a feed.
   */
  override enter(): void {
    super.enter();
    void this.refresh();
  }

  refresh(): Promise<void> {
    return this.answer.reload();
  }

  /**
   * The row keeps the record it was drawn with, and the feed opens with that same record.
   */
  private createRow(group: VeltoCollabDataWrapper): HTMLElement {
    const { imageDocId, groupName, description } = group;
    return h(
      'li',
      {},
      h(
        'button',
        { type: 'button', onclick: () => new VeltoMobileCollabFeedDetailPanel(group, this).enter() },
        groupPicture(imageDocId),
        h('span', {}, h('b', {}, groupName.trim()), h('span', {}, description)),
      ),
    );
  }

  /**
   * Creates the screen of a group that a notification or a path names. Null if the user does not belong to the group.
   */
  async findFeed(id: string): Promise<VeltoMobileCollabFeedDetailPanel | null> {
    // The list is reloaded first, as the group may be newer than the rows on the screen.
    await this.refresh();
    const group = this.groups.find(({ groupId }) => groupId === id);
    if (group) return new VeltoMobileCollabFeedDetailPanel(group, this);
    // An empty list gives no alert, since it can also mean that no groups could be loaded. The
    // caller gets null in both cases.
    if (this.groups.length) plainAlert('You do not belong to the group that this led to.');
    return null;
  }
}
