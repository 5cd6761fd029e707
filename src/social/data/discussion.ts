import { VeltoConstants } from '../../base/index.ts';
import {
  documentServlet,
  postObject,
  postServlet,
  readDocuments,
  readNewsGroup,
  type CollabPost,
} from '../../contract/index.ts';
import { askSuite, listenToPush } from '../../net/index.ts';
import { findCached, keepCached, SuiteAnswer } from '../../objects/index.ts';
import { sendChange, listOf, parseJson, readAnswer } from './ask.ts';
import { isMe } from './user.ts';

/** Posts that are asked for at a time. */
const pageSize = 10;

/**
 * Creates a reference for something new, a post with its documents or a circle for instance. It identifies the request,
 * so that the server counts a repeated one only once.
 */
export const newReference = (): string =>
  `TRD${VeltoConstants.userId}${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

/** Returns the id of a post's last document, which the suite wants to know when it deletes the post. */
async function findLastDocument({ postId, groupId }: CollabPost): Promise<string> {
  const { objName, refSeries } = postObject;
  const record = { OBJ_NAME: objName, REF_SER: refSeries, REF_ID: `${postId}~${groupId}` };
  const parameters = { ...record, ENTERPRISE: '', ACTION: 'DOCUMENT_GET_DATA' };
  const question = { servlet: documentServlet, method: 'POST', parameters, quiet: true } as const;
  const answer = await askSuite({ ...question, isRepeatable: true });
  return readDocuments(answer).at(-1)?.id ?? '';
}

/** The posts of one group, or of one user's own space. Without a network it has the posts seen last. */
export class Discussion {
  readonly answer = new SuiteAnswer<readonly CollabPost[]>({
    ask: () => this.askNew(),
    findCopy: () => this.findCopy(),
  });
  /** The server has older posts. */
  hasMore = false;
  /** `refresh` was called during a request, whose answer may be too old. */
  private mustRefreshAgain = false;

  /** The id of a space is the code of its user. */
  constructor(
    readonly id: string,
    private readonly isSpace: boolean,
  ) {}

  /** Loads new posts when the server reports them or its socket opens again. The returned function ends this. */
  listenForPosts(): () => void {
    const refresh = () => void this.refresh();
    const refreshIfOwn = (news: unknown) => readAnswer(String(news), readNewsGroup) === this.id && refresh();
    return listenToPush('GROUP_POST', refreshIfOwn, refresh);
  }

  /** Newest first. */
  get posts(): readonly CollabPost[] {
    return this.answer.value ?? [];
  }

  private get cacheName(): string {
    return `COLLAB_POSTS_${this.id}`;
  }

  private async findCopy(): Promise<readonly CollabPost[] | undefined> {
    const copy = await findCached(this.cacheName);
    if (!copy) return undefined;
    const posts = parseJson<CollabPost[]>(copy);
    this.hasMore = posts.length === pageSize;
    return posts;
  }

  private async ask(parameters: Record<string, string | number>): Promise<CollabPost[]> {
    const space = this.isSpace ? { MENU: 'MySpace', USER_ID: this.id } : {};
    const answer = await askSuite({
      servlet: postServlet,
      method: parameters.action === 'GET_POSTS_BETWEEN' ? 'POST' : 'GET',
      parameters: { ...parameters, GROUP_ID: this.id, ...space },
      isRepeatable: true,
      quiet: true,
    });
    return listOf(parseJson<{ POSTS?: CollabPost[] }>(answer).POSTS);
  }

  /** Loads new posts, and new comments on the last ones. If it is called during a request, another one follows. */
  async refresh(): Promise<void> {
    this.mustRefreshAgain = this.answer.isLoading;
    await this.answer.reload();
    if (!this.mustRefreshAgain) return;
    this.mustRefreshAgain = false;
    await this.refresh();
  }

  /**
   * Loads all posts that are shown anew, for a user who refreshes them: only this brings new comments on older posts,
   * and takes away what was deleted.
   */
  async refreshAll(): Promise<void> {
    if (!this.posts.length) return this.refresh();
    await this.answer.load(async () => {
      const range = Math.max(pageSize, this.posts.length);
      const latest = await this.askLatest();
      const latestIds = new Set(latest.map(({ postId }) => postId));
      // The shown posts behind the last one that has come again are older, and stay.
      const lastShared = this.posts.findLastIndex(({ postId }) => latestIds.has(postId));
      // If none has come again, posts may be missing between the latest ones and the shown ones, which are dropped.
      const isWhole = latest.length < range;
      const older = isWhole || lastShared < 0 ? [] : this.posts.slice(lastShared + 1);
      if (isWhole || lastShared < 0) this.hasMore = !isWhole;
      return this.keepLatest([...latest, ...older]);
    });
  }

  /** Loads older posts. */
  async loadOlder(): Promise<void> {
    if (this.answer.isLoading || !this.hasMore) return;
    await this.answer.load(async () => {
      const older = await this.ask({ action: 'GET_POSTS_BETWEEN', FROM: this.posts.length + 1, RANGE: pageSize });
      const presentIds = new Set(this.posts.map(({ postId }) => postId));
      this.hasMore = older.length === pageSize;
      return [...this.posts, ...older.filter(({ postId }) => !presentIds.has(postId))];
    });
  }

  /** Asks for the latest posts, at least as many as are shown. */
  private askLatest(): Promise<CollabPost[]> {
    return this.ask({ action: 'GET_POSTS_BETWEEN', FROM: 1, RANGE: Math.max(pageSize, this.posts.length) });
  }

  private async askNew(): Promise<readonly CollabPost[]> {
    const [last] = this.posts;
    const isFirst = !last;
    const latest = await this.ask(
      isFirst
        ? { action: 'GET_POSTS_BETWEEN', FROM: 1, RANGE: pageSize }
        : { action: 'GET_NEW_POSTS', LAST_POST_ID: last.postId },
    );
    if (isFirst) this.hasMore = latest.length === pageSize;
    const latestIds = new Set(latest.map(({ postId }) => postId));
    return this.keepLatest([...latest, ...this.posts.filter(({ postId }) => !latestIds.has(postId))]);
  }

  /** Stores the latest posts for a time without a network. Returns all posts. */
  private keepLatest(posts: readonly CollabPost[]): readonly CollabPost[] {
    void keepCached(this.cacheName, JSON.stringify(posts.slice(0, pageSize)));
    return posts;
  }

  /**
   * Sends a post, and resolves when the server has it. The reference is the one under which its documents were added.
   */
  async save(message: string, reference: string): Promise<void> {
    const parameters = { postData: message, groupIdCollab: this.id, attachmentList: reference };
    const earlierIds = new Set(this.posts.map(({ postId }) => postId));
    const isNew = (post: CollabPost) => !earlierIds.has(post.postId) && isMe(post.owner) && post.message === message;
    const isMade = async () => {
      const latest = await this.askLatest();
      void this.refresh();
      return latest.some(isNew);
    };
    await sendChange('SAVE_POST', parameters, isMade, postServlet);
    void this.refresh();
  }

  async remove(post: CollabPost): Promise<void> {
    const { postId } = post;
    const DOC_ID = post.attachmentCount > 0 ? await findLastDocument(post) : '';
    const parameters = { OBJ_NAME: postObject.objName, REF_SER: '', DOC_ID, POST_ID: postId };
    const isMade = async () => {
      const latest = await this.askLatest();
      return !latest.some((other) => other.postId === postId && !other.isDeleted);
    };
    await sendChange('DELETE_COLLAB_POST', parameters, isMade, postServlet);
    this.answer.set(this.posts.map((post) => (post.postId === postId ? { ...post, isDeleted: true } : post)));
  }
}
