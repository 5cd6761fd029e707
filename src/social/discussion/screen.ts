import { mdiFolderMultipleImage, mdiForum, mdiRefresh } from '@mdi/js';
import { afterPaint, type AppScreen } from '../../base/index.ts';
import type { VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h, icon, Panel, Widget } from '../../kit/index.ts';
import { AnswerNote, WallToWallPanel } from '../../widgets/index.ts';
import type { Discussion } from '../data/discussion.ts';
import { PostComposer } from './composer.ts';
import './discussion.css';
import { PostRow, viewAttachmentPanel } from './post-row.ts';
import { pullToRefresh } from './pull-refresh.ts';

interface DiscussionSettings {
  title: string;
  parent: AppScreen | null;
  discussion: Discussion;
  group?: VeltoCollabDataWrapper;
  canPost: boolean;
  /** Elements about the group or person in the sub-header. */
  head: HTMLElement[];
}

/** The posts of a group or of a user's space, and their documents. */
export class DiscussionScreen extends WallToWallPanel {
  protected readonly discussion: Discussion;
  private readonly group?: VeltoCollabDataWrapper;
  private readonly rows = new Map<string, PostRow>();
  private readonly posts = new Panel(h('div', { class: 'posts' }));
  private readonly list = new Panel(h('div', { role: 'feed', 'aria-label': 'Posts' }));
  private readonly documents = new Panel(h('div', { class: 'post-documents', hidden: true }));
  private readonly moreButton = h('button', { type: 'button', class: 'posts-more' }, 'Earlier posts');
  private readonly tabs: HTMLButtonElement[];
  /** Ids of the posts whose documents show. */
  private drawnDocuments?: string;
  /** Number of drawings during which the user was writing. */
  private drawingCount = 0;

  constructor({ title, parent, discussion, group, canPost, head }: DiscussionSettings) {
    super(title, parent);
    this.discussion = discussion;
    this.group = group;
    this.element.classList.add('collab-userFeedContainer');
    const refresh = { type: 'button', class: 'posts-refresh', title: 'Refresh', 'aria-label': 'Refresh' };
    this.addSubHeader(
      h(
        'div',
        { class: 'discussion-head' },
        ...head,
        h('button', { ...refresh, onclick: () => void discussion.refreshAll() }, icon(mdiRefresh)),
      ),
    );
    if (canPost) this.posts.add(new PostComposer(discussion, group));
    const { answer } = discussion;
    const nothing = 'Nothing has been posted here yet.';
    const note = new AnswerNote(answer, { name: 'The posts', describe: ({ length }) => (length ? [] : [nothing]) });
    for (const part of [note, this.list, new Widget(this.moreButton)]) this.posts.add(part);
    this.addToContent(this.posts);
    this.addToContent(this.documents);

    this.tabs = [
      this.createTab('Posts', mdiForum, () => this.showDocuments(false)),
      this.createTab('Contents', mdiFolderMultipleImage, () => this.showDocuments(true)),
    ];
    this.setFooter(h('div', { class: 'discussion-tabs' }, ...this.tabs, ...this.createTools()));
    this.showDocuments(false);

    this.moreButton.addEventListener('click', () => void discussion.loadOlder());
    // Earlier posts load before the user reaches the end of the list.
    const endObserver = new IntersectionObserver(
      (entries) => entries.at(-1)!.isIntersecting && void discussion.loadOlder(),
      {
        root: this.content.element,
        rootMargin: '300px',
      },
    );
    this.onDispose(() => endObserver.disconnect());
    // The observer only reports a change. If the end is still in sight after posts have come, it must begin again.
    const observeAgain = () => {
      endObserver.disconnect();
      if (!answer.isLoading && answer.failure === null) endObserver.observe(this.moreButton);
    };
    this.onDispose(answer.events.on('change', observeAgain));
    pullToRefresh(this.content, () => discussion.refreshAll());
    this.onDispose(answer.events.on('change', () => this.draw()));
    this.onDispose(discussion.listenForPosts());
    const refreshIfVisible = () => void (document.hidden || discussion.refresh());
    this.listen(window, 'online', refreshIfVisible);
    // While the app is in the background, the socket can close without notice, and new posts are missed.
    this.listen(document, 'visibilitychange', refreshIfVisible);
  }

  override enter(): void {
    super.enter();
    this.draw();
    void this.discussion.refresh();
  }

  /** Further buttons of the footer. */
  protected createTools(): HTMLElement[] {
    return [];
  }

  protected createTab(name: string, picture: string, run: () => void): HTMLButtonElement {
    return h('button', { type: 'button', onclick: run }, icon(picture), name);
  }

  private showDocuments(areShown: boolean): void {
    const [posts, contents] = this.tabs;
    posts!.ariaPressed = String(!areShown);
    contents!.ariaPressed = String(areShown);
    this.posts.element.hidden = areShown;
    this.documents.element.hidden = !areShown;
    this.documents.clear();
    this.drawnDocuments = undefined;
    this.drawDocuments();
  }

  private drawDocuments(): void {
    if (this.documents.element.hidden) return;
    const posts = this.discussion.posts.filter((post) => post.attachmentCount > 0 && !post.isDeleted);
    const ids = posts.map(({ postId }) => postId).join();
    if (ids === this.drawnDocuments) return;
    this.drawnDocuments = ids;
    this.documents.clear();
    for (const post of posts) {
      const section = this.documents.add(new Panel(h('section', { class: 'viewAttachment-post' })));
      section.element.append(h('h2', {}, post.ownerName), h('p', { dir: 'auto' }, post.message));
      section.add(viewAttachmentPanel(post, this.group));
    }
    if (!posts.length)
      this.documents.element.append(h('p', { class: 'posts-note' }, 'No post here has documents yet.'));
  }

  private draw(): void {
    const { posts, hasMore, answer } = this.discussion;
    const { element: scroller } = this.content;
    const { activeElement } = document;
    // New posts above must not move the text that the user writes or reads. Most browsers keep the latter in place.
    const isWriting = activeElement !== document.body && this.list.element.contains(activeElement);
    const newestRow = scroller.scrollTop > 0 ? this.list.children[0]?.element : undefined;
    const isKeptByBrowser = newestRow && CSS.supports('overflow-anchor', 'auto');
    const anchor = isWriting ? activeElement! : isKeptByBrowser ? undefined : newestRow;
    const anchorTop = anchor?.getBoundingClientRect().top ?? 0;
    // The browser may hold on to something above the list, and would move the text that is being written.
    if (isWriting) {
      const drawing = ++this.drawingCount;
      scroller.style.overflowAnchor = 'none';
      // A later drawing waits for its own paint.
      afterPaint(() => drawing === this.drawingCount && scroller.style.removeProperty('overflow-anchor'));
    }
    const shownIds = new Set(posts.map(({ postId }) => postId));
    for (const [id, row] of this.rows) if (!shownIds.has(id) && this.rows.delete(id)) row.dispose();
    for (const [index, post] of posts.entries()) {
      const row = this.rows.get(post.postId);
      if (row) row.update(post);
      else this.rows.set(post.postId, this.list.insert(new PostRow(post, this.discussion, this.group), index));
    }
    if (anchor) scroller.scrollTop += anchor.getBoundingClientRect().top - anchorTop;
    this.moreButton.hidden = !hasMore;
    // The note stands above the posts, out of sight from here.
    const hasFailed = answer.failure !== null;
    if (answer.isOffline) this.moreButton.textContent = 'Earlier posts show when there is a network.';
    else this.moreButton.textContent = hasFailed ? 'Earlier posts could not be loaded. Try again' : 'Earlier posts';
    this.list.element.ariaBusy = String(answer.isLoading);
    this.drawDocuments();
  }
}
