import { Events, VeltoConstants } from '../../base/index.ts';
import { postServlet, readNewsGroup, readSavedPost, type CollabPost } from '../../contract/index.ts';
import { askSuite, failureText, isOffline, listenToPush, SuiteFailure } from '../../net/index.ts';
import { findCached, keepCached } from '../../objects/index.ts';
import { change, parseJson, understand } from './ask.ts';

/** Posts that are asked for at a time. */
const pageSize = 10;

/** Names a post that is on its way, and the documents that were added to it. */
export const newReference = (): string =>
  `TRD${VeltoConstants.userId}${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

/** The posts of one group, or of one user's own space. Without a network it holds what was last seen. */
export class Discussion {
  readonly events = new Events<{ change: Discussion }>();
  /** Newest first. */
  posts: readonly CollabPost[] = [];
  isKnown = false;
  isLoading = false;
  isOffline = false;
  /** Why the last request has brought nothing. */
  failure = '';
  /** There are older ones. */
  hasMore = false;
  private loading: Promise<void> | null = null;
  private hasNews = false;

  /** A space bears the code of its user. */
  constructor(
    readonly id: string,
    private readonly isSpace: boolean,
  ) {}

  /** Hears of new posts until the given function is called. What was told while the line was broken is asked for. */
  follow(): () => void {
    const refresh = () => void this.refresh();
    const take = (news: unknown) => understand(String(news), readNewsGroup) === this.id && refresh();
    return listenToPush('GROUP_POST', take, refresh);
  }

  private get cacheName(): string {
    return `COLLAB_POSTS_${this.id}`;
  }

  private async ask(parameters: Record<string, string | number>): Promise<CollabPost[]> {
    if (isOffline()) throw new SuiteFailure('network', { words: true });
    const space = this.isSpace ? { MENU: 'MySpace', USER_ID: this.id } : {};
    const answer = await askSuite({
      servlet: postServlet,
      parameters: { ...parameters, GROUP_ID: this.id, ...space },
      quiet: true,
    });
    return parseJson<{ POSTS: CollabPost[] }>(answer).POSTS;
  }

  /** Brings new posts, and what has been said about the last ones. */
  refresh(): Promise<void> {
    this.hasNews = this.loading !== null;
    return (this.loading ??= this.run(() => this.askNew()).finally(() => {
      this.loading = null;
      if (this.hasNews) void this.refresh();
    }));
  }

  /** Brings older posts. */
  async more(): Promise<void> {
    if (this.isLoading || !this.hasMore) return;
    await this.run(async () => {
      const older = await this.ask({ action: 'GET_POSTS_BETWEEN', FROM: this.posts.length + 1, RANGE: pageSize });
      const known = new Set(this.posts.map(({ postId }) => postId));
      this.posts = [...this.posts, ...older.filter(({ postId }) => !known.has(postId))];
      this.hasMore = older.length === pageSize;
    });
  }

  private async run(work: () => Promise<void>): Promise<void> {
    this.isLoading = true;
    this.failure = '';
    this.events.emit('change', this);
    try {
      await work();
      this.isOffline = false;
    } catch (error) {
      this.isOffline = error instanceof SuiteFailure && error.reason === 'network';
      const copy = this.isOffline && !this.isKnown && (await findCached(this.cacheName));
      if (copy) this.posts = parseJson<CollabPost[]>(copy);
      if (copy) this.hasMore = this.posts.length === pageSize;
      this.isKnown ||= Boolean(copy);
      if (!this.isOffline) this.failure = failureText(error);
    } finally {
      this.isLoading = false;
      this.events.emit('change', this);
    }
  }

  private async askNew(): Promise<void> {
    const [last] = this.posts;
    const isFirst = !last || !this.isKnown;
    const told = await this.ask(
      isFirst
        ? { action: 'GET_POSTS_BETWEEN', FROM: 1, RANGE: pageSize }
        : { action: 'GET_NEW_POSTS', LAST_POST_ID: last.postId },
    );
    if (isFirst) this.hasMore = told.length === pageSize;
    const known = new Set(told.map(({ postId }) => postId));
    this.posts = [...told, ...this.posts.filter(({ postId }) => !known.has(postId))];
    this.isKnown = true;
    await keepCached(this.cacheName, JSON.stringify(this.posts.slice(0, pageSize)));
  }

  /** Resolves when the server has the post. The reference that came with its documents names it. */
  async save(message: string, reference: string): Promise<void> {
    const parameters = { postData: message, groupIdCollab: this.id, attachmentList: reference };
    const answer = await change('SAVE_POST', parameters, postServlet);
    if (!readSavedPost(answer)) throw new SuiteFailure('answer', { words: 'The server has not taken the post.' });
    void this.refresh();
  }

  async remove({ postId }: CollabPost): Promise<void> {
    await change('DELETE_COLLAB_POST', { POST_ID: postId }, postServlet);
    this.posts = this.posts.map((post) => (post.postId === postId ? { ...post, isDeleted: true } : post));
    this.events.emit('change', this);
  }
}
