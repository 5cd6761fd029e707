import { perSession, VeltoConstants } from '../../base/index.ts';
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
import { defineDrafts } from '../../offline/index.ts';
import { sendChange, listOf, parseJson, readAnswer } from '../data/ask.ts';
import { isMe } from '../data/user.ts';
import { newReference } from '../data/discussion.ts';
import { userPicture } from '../people/pictures.ts';
import { timeText } from './time.ts';
import { WriteBox } from './write-box.ts';

const maxLength = 1000;

/** The subject of comments: a post, a document, a record, or another comment. */
export interface CommentReference {
  objName: string;
  refSeries: string;
  refId: string;
  /** Number of levels of comments and replies. Deeper replies are shown on the last level. */
  maxLevels: number;
}
export const ofPost = (refId: string): CommentReference => ({ ...postObject, refId, maxLevels: 2 });

const drafts = defineDrafts<{ text: string; reference: string }>('COMMENTS');
/** The comments that show, by what they belong to. The user may have opened their screen anew since he sent one. */
const openThreads = perSession(() => new Map<string, CommentsPlugin>());

/**
 * The comments on a post, or the replies to a comment, newest first. The server writes a comment with short names: `CI`
 * is its id, `PI` the id of the post or comment that it answers, `TX` its text, `RC` the number of its replies. `RM` is
 * the number of further comments that the server has.
 */
export class CommentsPlugin extends Panel {
  private readonly shown = new Map<string, DisplayCommentPanel>();
  private readonly list = this.add(new Panel(h('div', { class: 'comments-comments' })));
  private readonly allButton = h('button', { type: 'button', class: 'comments-show-all', hidden: true });
  private box: WriteBox | null = null;
  private isBoxPermanent = false;
  private total = 0;
  /** Reference of the next comment. If it is sent again after a lost answer, the server still keeps it once. */
  private nextReference: string;

  constructor(
    readonly reference: CommentReference,
    readonly level = 1,
  ) {
    super(h('div', { class: 'comments-div' }));
    this.allButton.addEventListener('click', () => void this.showAll());
    this.element.append(this.allButton);
    const threads = openThreads();
    threads.set(this.subject, this);
    this.onDispose(() => threads.get(this.subject) === this && threads.delete(this.subject));
    const draft = drafts().get(this.subject);
    this.nextReference = draft?.reference ?? newReference();
    if (draft) this.showBox(false);
  }

  /** A comment that the server has taken although its answer got lost. */
  private arrived: CommentInfoBean | undefined;

  private get subject(): string {
    return `${this.reference.refSeries}/${this.reference.refId}`;
  }

  /** Adds new comments from the server. Open replies and texts that the user is writing stay. */
  addComments({ RM = 0, CMTS }: CommentList): void {
    this.setTotal(Math.max(this.showOwn(CMTS) + RM, this.shown.size));
  }

  /** Shows the comments that belong into this list, and hands the others on. Returns the number of the former. */
  private showOwn(CMTS: CommentInfoBean[]): number {
    const ownComments = this.findOwn(CMTS);
    for (const [index, comment] of ownComments.entries()) {
      const panel = this.shown.get(comment.CI);
      if (panel) panel.update(comment);
      else this.show(comment, index);
    }
    const replies = CMTS.filter((comment) => !ownComments.includes(comment));
    if (replies.length) for (const comment of this.shown.values()) comment.addReplies(replies);
    return ownComments.length;
  }

  /** Returns the comments that belong into this list. On the last level these include replies to its comments. */
  private findOwn(CMTS: CommentInfoBean[]): CommentInfoBean[] {
    const subjects = new Set([this.reference.refId.trim(), '']);
    const findComments = () => CMTS.filter(({ PI = '' }) => subjects.has(PI.trim()));
    if (this.level < this.reference.maxLevels) return findComments();
    for (const id of this.shown.keys()) subjects.add(id);
    // A reply may come before the comment that it answers.
    for (let count = 0; count < subjects.size;) {
      count = subjects.size;
      for (const { CI } of findComments()) subjects.add(CI);
    }
    return findComments();
  }

  /** Adds the replies to comments of this list, and ignores others. */
  addReplies(CMTS: CommentInfoBean[]): void {
    const isHere = ({ PI }: CommentInfoBean) => PI.trim() === this.reference.refId || this.shown.has(PI.trim());
    if (!CMTS.some(isHere)) return;
    this.showOwn(CMTS);
    this.setTotal(Math.max(this.total, this.shown.size));
  }

  /** Sets the total number of comments, for the button that shows all. */
  setTotal(total: number): void {
    this.total = total;
    this.allButton.hidden = total <= this.shown.size;
    const replies = total === 1 ? '1 Reply' : `${total} Replies`;
    this.allButton.textContent = this.level === 1 ? 'Show all' : replies;
  }

  private show(comment: CommentInfoBean, index = 0): void {
    this.shown.set(comment.CI, this.list.insert(new DisplayCommentPanel(comment, this), index));
  }

  /** Loads this many comments, from the newest on. */
  async load(count: number, isTopLevel = true): Promise<readonly CommentInfoBean[]> {
    const { refSeries, refId } = this.reference;
    const parameters = {
      action: 'GET_COMMENTS',
      REF_SER: refSeries,
      REF_ID: refId,
      START: 1,
      END: count,
      IS_TOP_LEVEL: isTopLevel,
    };
    const question = { servlet: socialServlet, method: 'POST', parameters, isRepeatable: true, quiet: true } as const;
    const { RM, CMTS } = parseJson<Partial<CommentList>>(await askSuite(question));
    const comments = listOf(CMTS);
    this.addComments({ RM, CMTS: comments });
    return comments;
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

  /**
   * Shows the box for a new comment. With `stays` it remains after sending, for pages without a button that opens it.
   */
  showBox(stays = true): WriteBox {
    this.isBoxPermanent ||= stays;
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
        const comment = await this.post(text);
        (openThreads().get(this.subject) ?? this).take(comment, text);
        box.element.hidden = !this.isBoxPermanent;
      },
    });
    box.text.value = drafts().get(this.subject)?.text ?? '';
    box.text.addEventListener('input', () => {
      const text = box.text.value;
      // An emptied box begins another comment, which must not replace one whose answer was lost.
      if (!text) this.nextReference = newReference();
      if (text) drafts().set(this.subject, { text, reference: this.nextReference });
      else drafts().delete(this.subject);
    });
    box.element.prepend(userPicture(VeltoConstants.userId));
    return box;
  }

  /** Opens the box for a new comment, and puts the cursor into it. */
  startWriting(): void {
    this.showBox(false).text.focus();
  }

  /**
   * Shows a comment that the server has taken, and empties its box. A text that the user has changed meanwhile is
   * another comment, which must not replace the first one.
   */
  take(comment: CommentInfoBean, sentText: string): void {
    this.nextReference = newReference();
    const laterText = drafts().get(this.subject)?.text ?? sentText;
    if (laterText !== sentText) drafts().set(this.subject, { text: laterText, reference: this.nextReference });
    else {
      drafts().delete(this.subject);
      this.box?.empty();
      if (this.box) this.box.element.hidden = !this.isBoxPermanent;
    }
    const isNew = !this.shown.has(comment.CI);
    if (isNew) this.show(comment);
    else this.shown.get(comment.CI)!.setText(comment.TX);
    this.setTotal(Math.max(this.total + (isNew ? 1 : 0), this.shown.size));
  }

  private async post(text: string): Promise<CommentInfoBean> {
    const encodedText = writeCommentText(text).trim();
    if (encodedText.length > maxLength) throw new Error(`Comment length can not be greater than ${maxLength}.`);
    const { objName: OBJ_NAME, refSeries: REF_SER, refId: REF_ID } = this.reference;
    const parameters = { OBJ_NAME, REF_SER, REF_ID, COMMENT_TEXT: encodedText, randomStr: this.nextReference };
    const earlierIds = new Set(this.shown.keys());
    const isNew = ({ CI, OI, TX }: CommentInfoBean) =>
      !earlierIds.has(CI) && isMe(OI) && readCommentText(TX) === readCommentText(encodedText);
    this.arrived = undefined;
    const answer = await sendChange('MAKE_COMMENT', parameters, async () => {
      this.arrived = (await this.load(this.shown.size + 1, false)).find(isNew);
      return this.arrived !== undefined;
    });
    return this.arrived ?? readAnswer(answer, readComment);
  }
}

/** One comment with its replies. */
class DisplayCommentPanel extends Panel {
  private readonly replies: CommentsPlugin | null = null;
  private readonly text = h('p', { class: 'comment-text', dir: 'auto' });

  constructor({ CI, TX, TS, OI, ON, RC }: CommentInfoBean, thread: CommentsPlugin) {
    super(h('div', { class: 'comment-container' }));
    const body = new Panel(h('div', { class: 'comment-data' }));
    const { level, reference } = thread;
    const isDeepest = level >= reference.maxLevels;
    const target = isDeepest ? thread : new CommentsPlugin({ ...reference, refId: CI }, level + 1);
    body.element.append(
      h('div', { class: 'comment-header' }, h('b', {}, ON), h('time', {}, timeText(TS))),
      this.text,
      h('button', { type: 'button', class: 'comment-reply', onclick: () => target.startWriting() }, 'Reply'),
    );
    this.setText(TX);
    this.element.append(userPicture(OI));
    this.add(body);
    if (target === thread) return;
    this.replies = body.add(target);
    target.setTotal(RC);
  }

  addReplies(replies: CommentInfoBean[]): void {
    this.replies?.addReplies(replies);
  }

  /** Shows the text, which its author may have corrected. */
  setText(encodedText: string): void {
    this.text.textContent = readCommentText(encodedText);
  }

  update({ TX, RC }: CommentInfoBean): void {
    this.setText(TX);
    this.replies?.setTotal(RC);
  }
}
