import { VeltoConstants } from '../../base/index.ts';
import { postServlet, readNewsGroup, readSavedPost, type CollabPost } from '../../contract/index.ts';
import { askSuite, listenToPush, SuiteFailure } from '../../net/index.ts';
import { findCached, keepCached, SuiteAnswer } from '../../objects/index.ts';
import { change, parseJson, understand } from './ask.ts';

/** Posts that are asked for at a time. */
const pageSize = 10;

/** An id for a new post and its documents, until the server has given one. */
export const newReference = (): string =>
  `TRD${VeltoConstants.userId}${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

/** The posts of one group, or of one user's own space. Without a network it has the posts seen last. */
export class Discussion {
  readonly answer = new SuiteAnswer<readonly CollabPost[]>({
    ask: () => this.askNew(),
    findCopy: () => this.findCopy(),
  });
  /** The server has older posts. */
  hasMore = false;
  private hasNews = false;

  /** The id of a space is the code of its user. */
  constructor(
    readonly id: string,
    private readonly isSpace: boolean,
  ) {}

  /** Loads new posts when the server reports them, also after a broken connection. The returned function ends this. */
  follow(): () => void {
    const refresh = () => void this.refresh();
    const take = (news: unknown) => understand(String(news), readNewsGroup) === this.id && refresh();
    return listenToPush('GROUP_POST', take, refresh);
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
      parameters: { ...parameters, GROUP_ID: this.id, ...space },
      quiet: true,
    });
    return parseJson<{ POSTS: CollabPost[] }>(answer).POSTS;
  }

  /** Loads new posts, and new comments on the last ones. If it is called during a request, another one follows. */
  async refresh(): Promise<void> {
    this.hasNews = this.answer.isLoading;
    await this.answer.reload();
    if (!this.hasNews) return;
    this.hasNews = false;
    await this.refresh();
  }

  /** Loads older posts. */
  async more(): Promise<void> {
    if (this.answer.isLoading || !this.hasMore) return;
    await this.answer.load(async () => {
      const older = await this.ask({ action: 'GET_POSTS_BETWEEN', FROM: this.posts.length + 1, RANGE: pageSize });
      const known = new Set(this.posts.map(({ postId }) => postId));
      this.hasMore = older.length === pageSize;
      return [...this.posts, ...older.filter(({ postId }) => !known.has(postId))];
    });
  }

  private async askNew(): Promise<readonly CollabPost[]> {
    const [last] = this.posts;
    const isFirst = !last;
    const told = await this.ask(
      isFirst
        ? { action: 'GET_POSTS_BETWEEN', FROM: 1, RANGE: pageSize }
        : { action: 'GET_NEW_POSTS', LAST_POST_ID: last.postId },
    );
    if (isFirst) this.hasMore = told.length === pageSize;
    const known = new Set(told.map(({ postId }) => postId));
    const posts = [...told, ...this.posts.filter(({ postId }) => !known.has(postId))];
    void keepCached(this.cacheName, JSON.stringify(posts.slice(0, pageSize)));
    return posts;
  }

  /** Sends a post. Resolves when the server has it. The reference is that of its documents. */
  async save(message: string, reference: string): Promise<void> {
    const parameters = { postData: message, groupIdCollab: this.id, attachmentList: reference };
    const answer = await change('SAVE_POST', parameters, postServlet);
    if (!readSavedPost(answer)) throw new SuiteFailure('answer', { words: 'The server has not taken the post.' });
    void this.refresh();
  }

  async remove({ postId }: CollabPost): Promise<void> {
    await change('DELETE_COLLAB_POST', { POST_ID: postId }, postServlet);
    this.answer.set(this.posts.map((post) => (post.postId === postId ? { ...post, isDeleted: true } : post)));
  }
}
