/*
 * Shows one post of a discussion and keeps its row up to date while newer copies of the post
 * arrive. The constructor builds the fixed parts once, and update then fills in what can change.
 * Reactions or comments that a copy lacks are fetched when the row scrolls into view, with a pause
 * between fetches. Deleting goes through the discussion, and a copy marked as deleted greys out
 * the row.
 */
import { mdiCommentOutline, mdiTrashCanOutline } from '@mdi/js';
import { messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import { postObject, type CollabPost, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h, icon, Panel, Slot, VeltoAlertBox, type Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { AttachmentsPlugin } from '../../plugins/attachments/index.ts';
import type { Discussion } from '../data/discussion.ts';
import { isMe } from '../data/user.ts';
import { userPicture } from '../people/pictures.ts';
import { CommentsPlugin, ofPost } from './comments.ts';
import { VeltoReactionPlugin } from './reactions.ts';
import { timeText } from './time.ts';

/** The documents of a post, which can only be viewed. */
export function viewAttachmentPanel({ postId, groupId }: CollabPost, group?: VeltoCollabDataWrapper): Widget {
  const plugin = new AttachmentsPlugin();
  plugin.init({
    OBJ_NAME: postObject.objName,
    REF_SERIES: postObject.refSeries,
    REF_ID: `${postId}~${groupId}`,
    LAYOUT: 'THUMBNAIL',
    PLUGIN_MODE: 'MANUAL',
    DOC_TYPE: 'Attachments',
    THUMBNAIL_HEIGHT: '80px',
    THUMBNAIL_WIDTH: '80px',
    SWIPE_NAVIGATION: true,
    USER_ID: VeltoConstants.userId,
    ...(group && { AUTO_DOWNLOAD: group.isAutoDownload }),
  });
  const view = plugin.getViewUI();
  // Callers get only the view, so the plugin's life is tied to it.
  view.onDispose(() => plugin.dispose());
  return view;
}

/** Comments that are asked for if a post comes without them. */
const firstComments = 2;
/**
 * Milliseconds for which they count as new: a list shows the device's copy first, and again with the server's answer.
 */
const renewalTime = 5000;

/** One post with its reactions and comments. */
export class PostRow extends Panel {
  private readonly reactions: VeltoReactionPlugin;
  private readonly comments: CommentsPlugin;
  private readonly documents = new Slot(h('div'));
  private readonly message = h('p', { class: 'post-message', dir: 'auto' });
  private shownPost: CollabPost | null = null;
  /** Time at which missing parts were loaded last. */
  private loadedAt = 0;
  /** Asks for what the post lacks, as soon as it comes into view. */
  private readonly view = new IntersectionObserver(
    (entries) => entries.at(-1)!.isIntersecting && void this.loadMissing(),
  );

  constructor(
    post: CollabPost,
    private readonly discussion: Discussion,
    private readonly group?: VeltoCollabDataWrapper,
  ) {
    super(h('article', { class: 'postFeed-border', 'aria-label': `Post of ${post.ownerName}` }));
    const { owner, ownerName, date, postId } = post;
    this.element.append(
      h(
        'header',
        { class: 'post-head' },
        userPicture(owner),
        h('div', {}, h('b', {}, ownerName), h('time', {}, timeText(date))),
      ),
      this.message,
    );
    this.add(this.documents);
    const actions = this.add(new Panel(h('div', { class: 'horiznAction' })));
    this.reactions = actions.add(new VeltoReactionPlugin(postId));
    this.comments = this.add(new CommentsPlugin(ofPost(postId)));
    const write = { type: 'button', class: 'socialActionButton', onclick: () => this.comments.startWriting() };
    actions.element.append(h('button', write, icon(mdiCommentOutline), 'Comment'));
    if (isMe(owner)) actions.element.append(this.createDeleteButton(post));
    this.onDispose(() => this.view.disconnect());
    // Comes last because update writes to the documents, reactions and comments created above.
    this.update(post);
  }

  /** Shows what has changed in the post. */
  update(post: CollabPost): void {
    // Compares identity, so a changed post must arrive as a new object; one altered in place would
    // be ignored.
    if (post === this.shownPost) return;
    const { attachmentCount: count } = post;
    // Rebuilds the documents only if their number differs: from 0 to 3 creates the panel, 3 to 3
    // keeps it, and 3 to 0 empties the slot. This must run before shownPost is replaced below.
    if (count !== (this.shownPost?.attachmentCount ?? 0))
      this.documents.put(count > 0 ? viewAttachmentPanel(post, this.group) : null);
    this.shownPost = post;
    this.message.textContent = post.message;
    // A missing part leaves what is already shown, so a sparse copy does not wipe loaded reactions
    // or comments.
    if (post.reactions) this.reactions.setReactions(post.reactions);
    if (post.comments) this.comments.addComments(post.comments);
    // Observing afresh makes the observer report the current state, so a row that is already in
    // view loads without being scrolled.
    this.view.disconnect();
    // An empty list of comments is not missing; only an absent one is.
    const isMissing = !post.reactions || !post.comments;
    // With loadedAt at 0 the first check passes. After a load, an update 3000 ms later starts
    // nothing, while one 6000 ms later may load again.
    if (isMissing && !post.isDeleted && Date.now() - this.loadedAt > renewalTime) this.view.observe(this.element);
    this.element.classList.toggle('feedDisableDiv', post.isDeleted);
    this.element.inert = post.isDeleted;
    if (post.isDeleted) this.element.ariaLabel = `Deleted post of ${post.ownerName}`;
  }

  /** Loads reactions and comments that the post came without. A failure leaves the post as it is. */
  private async loadMissing(): Promise<void> {
    // One load for each time update starts observing; otherwise scrolling the row out and back
    // would ask again.
    this.view.disconnect();
    // Set before the requests go out, so updates that arrive while they run, or soon after they
    // fail, do not repeat them.
    this.loadedAt = Date.now();
    const post = this.shownPost!;
    // A part that is present yields false, which allSettled treats as a fulfilled value.
    const loads = [!post.reactions && this.reactions.load(), !post.comments && this.comments.load(firstComments)];
    // Both loads finish independently, so failed reactions do not hold back comments. Fulfilled
    // results have no reason and are skipped.
    for (const { reason } of (await Promise.allSettled(loads)) as Partial<PromiseRejectedResult>[])
      if (reason) writeLog(`A post shows without all of its parts: ${messageOf(reason)}`);
  }

  private createDeleteButton(post: CollabPost): HTMLElement {
    const remove = async () => {
      const isSure = await VeltoAlertBox.getInstance().showConfirm('Delete this post for everybody?', '', 'Delete');
      // The row is not changed here; it turns inert when update receives the post with isDeleted
      // set.
      if (isSure) await this.discussion.remove(post).catch((error) => tellFailure(error));
    };
    const attributes = { type: 'button', class: 'socialActionButton', title: 'Delete', 'aria-label': 'Delete post' };
    return h('button', { ...attributes, onclick: () => void remove() }, icon(mdiTrashCanOutline));
  }
}
