import type { AppScreen } from '../../base/index.ts';
import type { Entity } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { Discussion } from '../data/discussion.ts';
import { isMe } from '../data/user.ts';
import { DiscussionScreen } from '../discussion/screen.ts';
import { userPicture } from '../people/pictures.ts';

/** The screen with the posts of a user's own space. Only the owner can post; colleagues can comment. */
export class VeltoMySpace extends DiscussionScreen {
  override readonly screenKey: string;

  constructor(title: string, parent: AppScreen | null, { id, name }: Entity) {
    super({
      title,
      parent,
      discussion: new Discussion(id, true),
      canPost: isMe(id),
      head: [userPicture(id), h('div', { class: 'discussion-name' }, h('b', { class: 'discussion-title' }, name))],
    });
    // A colleague's space must not replace the user's own.
    this.screenKey = isMe(id) ? 'M_MySpace' : '';
  }
}
