import { VeltoConstants } from '../../base/index.ts';
import {
  postObject,
  readComment,
  readCommentText,
  socialServlet,
  writeCommentText,
  type CommentInfoBean,
  type CommentList,
} from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { askSuite, tellFailure } from '../../net/index.ts';
import { change, parseJson, understand } from '../data/ask.ts';
import { newReference } from '../data/discussion.ts';
import { keepDrafts } from '../data/drafts.ts';
import { userPicture } from '../people/pictures.ts';
import { tellTime } from './time.ts';
import { WriteBox } from './write-box.ts';

const longest = 1000;

/** The subject of comments: a post, a document, a record, or another comment. */
export interface CommentReference {
  objName: string;
  refSeries: string;
  refId: string;
  /** Number of levels of comments and replies. Deeper replies are shown on the last level. */
  maxLevels: number;
}
export const ofPost = (refId: string): CommentReference => ({ ...postObject, refId, maxLevels: 2 });

const drafts = keepDrafts<string>();

/** The comments on a post, or the replies to a comment, newest first. */
export class CommentsPlugin extends Panel {
  private readonly shown = new Map<string, DisplayCommentPanel>();
  private readonly list = this.add(new Panel(h('div', { class: 'comments-comments' })));
  private readonly allButton = h('button', { type: 'button', class: 'comments-show-all', hidden: true });
  private box: WriteBox | null = null;
  private boxStays = false;
  private total = 0;
  /** Reference of the next comment. If it is sent again after a lost answer, the server still keeps it once. */
  private nextName = newReference();

  constructor(
    readonly reference: CommentReference,
    readonly level = 1,
  ) {
    super(h('div', { class: 'comments-div' }));
    this.allButton.addEventListener('click', () => void this.showAll());
    this.element.append(this.allButton);
    if (drafts().has(this.draftName)) this.offerBox(false);
  }

  private get draftName(): string {
    return `${this.reference.refSeries}/${this.reference.refId}`;
  }

  /** Adds new comments from the server. Open replies and texts that the user is writing stay. */
  take({ RM = 0, CMTS }: CommentList): void {
    const isOwn = ({ PI = '' }: CommentInfoBean) => [this.reference.refId.trim(), ''].includes(PI.trim());
    for (const [index, comment] of CMTS.filter(isOwn).entries()) {
      const known = this.shown.get(comment.CI);
      if (known) known.expect(comment.RC);
      else this.show(comment, index);
    }
    this.expect(Math.max(RM, this.shown.size));
    const replies = CMTS.filter((comment) => !isOwn(comment));
    if (replies.length) for (const comment of this.shown.values()) comment.takeReplies(replies);
  }

  /** Adds replies from a list that may also contain replies to other comments. */
  takeReplies(CMTS: CommentInfoBean[]): void {
    const isHere = ({ PI }: CommentInfoBean) => PI.trim() === this.reference.refId || this.shown.has(PI.trim());
    if (CMTS.some(isHere)) this.take({ RM: this.total, CMTS });
  }

  /** Sets the total number of comments, for the button that shows all. */
  expect(total: number): void {
    this.total = total;
    this.allButton.hidden = total <= this.shown.size;
    const replies = total === 1 ? '1 Reply' : `${total} Replies`;
    this.allButton.textContent = this.level === 1 ? 'Show all' : replies;
  }

  private show(comment: CommentInfoBean, index = 0): void {
    this.shown.set(comment.CI, this.list.insert(new DisplayCommentPanel(comment, this), index));
  }

  /** Loads this many comments. */
  async load(count: number, isTopLevel = true): Promise<void> {
    const { refSeries, refId } = this.reference;
    const parameters = {
      action: 'GET_COMMENTS',
      REF_SER: refSeries,
      REF_ID: refId,
      START: 1,
      END: count,
      IS_TOP_LEVEL: isTopLevel,
    };
    this.take(parseJson<CommentList>(await askSuite({ servlet: socialServlet, parameters, quiet: true })));
  }

  private async showAll(): Promise<void> {
    this.allButton.disabled = true;
    try {
      await this.load(this.total, false);
    } catch (error) {
      tellFailure(error);
    } finally {
      this.allButton.disabled = false;
    }
  }

  /** Shows the box for a new comment. With `stays` it remains after sending, as no other button opens it. */
  offerBox(stays = true): WriteBox {
    this.boxStays ||= stays;
    this.box ??= this.insert(this.createBox(), 0);
    this.box.element.hidden = false;
    return this.box;
  }

  private createBox(): WriteBox {
    const isReply = this.level > 1;
    const box = new WriteBox({
      placeholder: isReply ? 'Write a reply...' : 'Write a comment...',
      button: isReply ? 'Reply' : 'Post',
      style: 'comments-compose-box',
      send: async (text) => {
        if (!text.trim()) return;
        await this.post(text);
        drafts().delete(this.draftName);
        box.element.hidden = !this.boxStays;
      },
    });
    box.text.value = drafts().get(this.draftName) ?? '';
    box.text.addEventListener('input', () => {
      if (box.text.value) drafts().set(this.draftName, box.text.value);
      else drafts().delete(this.draftName);
    });
    box.element.prepend(userPicture(VeltoConstants.userId));
    return box;
  }

  write(): void {
    this.offerBox(false).text.focus();
  }

  private async post(text: string): Promise<void> {
    const written = writeCommentText(text).trim();
    if (written.length > longest) throw new Error(`Comment length can not be greater than ${longest}.`);
    const { objName: OBJ_NAME, refSeries: REF_SER, refId: REF_ID } = this.reference;
    const parameters = { OBJ_NAME, REF_SER, REF_ID, COMMENT_TEXT: written, randomStr: this.nextName };
    const comment = understand(await change('MAKE_COMMENT', parameters), readComment);
    this.nextName = newReference();
    if (!this.shown.has(comment.CI)) this.show(comment);
    this.expect(Math.max(this.total + 1, this.shown.size));
  }
}

/** One comment with its replies. */
class DisplayCommentPanel extends Panel {
  private readonly replies: CommentsPlugin | null = null;

  constructor({ CI, TX, TS, OI, ON, RC }: CommentInfoBean, thread: CommentsPlugin) {
    super(h('div', { class: 'comment-container' }));
    const body = new Panel(h('div', { class: 'comment-data' }));
    const { level, reference } = thread;
    const isDeepest = level >= reference.maxLevels;
    const target = isDeepest ? thread : new CommentsPlugin({ ...reference, refId: CI }, level + 1);
    body.element.append(
      h('div', { class: 'comment-header' }, h('b', {}, ON), h('time', {}, tellTime(TS))),
      h('p', { class: 'comment-text', dir: 'auto' }, readCommentText(TX)),
      h('button', { type: 'button', class: 'comment-reply', onclick: () => target.write() }, 'Reply'),
    );
    this.element.append(userPicture(OI));
    this.add(body);
    if (target === thread) return;
    this.replies = body.add(target);
    target.expect(RC);
  }

  takeReplies(replies: CommentInfoBean[]): void {
    this.replies?.takeReplies(replies);
  }

  /** Sets the total number of replies. */
  expect(count: number): void {
    this.replies?.expect(count);
  }
}
