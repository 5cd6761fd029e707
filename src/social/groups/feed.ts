/*
 * Shows the posts of one group by handing the group's name, picture and description to the general
 * discussion screen, with a head button that depends on who is looking: the owner can edit the
 * group, others can leave it. A footer button offers meetings. After an edit the screen is
 * replaced rather than updated, and after leaving it closes. Failures of these actions are caught
 * here and shown to the user.
 */
import { mdiExitToApp, mdiPencil, mdiVideoOutline } from '@mdi/js';
import type { AppScreen } from '../../base/index.ts';
import type { VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h, icon, VeltoAlertBox } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { Discussion } from '../data/discussion.ts';
import { listGroups, leaveGroup, mayPost } from '../data/groups.ts';
import { isMe } from '../data/user.ts';
import { DiscussionScreen } from '../discussion/screen.ts';
import { groupPicture } from '../people/pictures.ts';
import { VeltoGroupPanel } from './editor.ts';
import { offerMeetings } from './meeting.ts';

/** The screen with the posts of a group. */
export class VeltoMobileCollabFeedDetailPanel extends DiscussionScreen {
  constructor(
    group: VeltoCollabDataWrapper,
    private readonly groups: AppScreen | null,
  ) {
    const { groupId, groupName, description, imageDocId, groupOwner, groupStatus } = group;
    // The picture alone says nothing to a screen reader, so the title doubles as the label.
    const button = (title: string, picture: string, run: () => void) =>
      h('button', { type: 'button', title, 'aria-label': title, onclick: run }, icon(picture));
    super({
      title: groupName,
      parent: groups,
      group,
      discussion: new Discussion(groupId, false),
      canPost: mayPost(group),
      head: [
        groupPicture(imageDocId),
        h(
          'div',
          { class: 'discussion-name' },
          h('b', { class: 'discussion-title' }, groupName),
          h('span', {}, groupStatus === 'Inactive' ? 'This group is inactive.' : description),
        ),
        isMe(groupOwner)
          ? button('Edit group', mdiPencil, () => void this.edit(group))
          : button('Leave group', mdiExitToApp, () => void this.leave(group)),
      ],
    });
  }

  /**
   * The base constructor calls this before the field groups of this class is set, so nothing here
   * may read that field. The discussion is already in place by then.
   */
  protected override createTools(): HTMLElement[] {
    // The handler refers to the button it belongs to, as the anchor for the options. That works
    // because it runs on a click, when the constant has its value.
    const button = this.createTab('Meeting', mdiVideoOutline, () => offerMeetings(this.discussion.id, button));
    return [button];
  }

  private async edit(group: VeltoCollabDataWrapper): Promise<void> {
    try {
      // The editor calls back after a successful save, by which time this method has long ended.
      // For that reason reopen catches its own errors.
      await VeltoGroupPanel.edit(group, () => void this.reopen(group.groupId));
    } catch (error) {
      tellFailure(error);
    }
  }

  /** Opens a new screen for a changed group, because most parts of the screen depend on the group's record. */
  private async reopen(id: string): Promise<void> {
    try {
      // The list is fetched before the screen closes, so a failure leaves the user on the old
      // screen.
      const group = (await listGroups().get()).find(({ groupId }) => groupId === id);
      this.close();
      // The new screen gets the same parent as this one, not this closed screen. If the group is
      // no longer in the list, closing is all that happens.
      if (group) new VeltoMobileCollabFeedDetailPanel(group, this.groups).enter();
    } catch (error) {
      tellFailure(error);
    }
  }

  private async leave(group: VeltoCollabDataWrapper): Promise<void> {
    const question = `You will no longer see what is said in ${group.groupName}.`;
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, 'Leave this group?', 'Leave'))) return;
    try {
      // The screen closes only once leaving has succeeded. After a failure the user stays in the
      // group's screen and sees the message.
      await leaveGroup(group);
      this.close();
    } catch (error) {
      tellFailure(error);
    }
  }
}
