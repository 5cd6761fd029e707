import { formatDate, messageOf, writeLog } from '../../base/index.ts';
import {
  expectContent,
  expectNoRefusal,
  parseRecords,
  readComment,
  readCommentText,
  socialNumbers,
  writeCommentText,
  type CommentInfoBean,
  type CommentList,
} from '../../contract/index.ts';
import { h, Panel, type Widget } from '../../kit/index.ts';
import { surroundingsOf, type Plugin, type PluginOptions, type Surroundings } from '../../plugins/core/index.ts';
import { addModuleClass } from '../look/index.ts';
import { askPeople, createUserPicture, newReference } from './requests.ts';

const loading = 'Loading...';
/** Greatest length of a comment after `writeCommentText` has encoded it. */
const maxLength = 1000;
/** Number of comments that are loaded at first, unless the page sets another one. */
const initialCount = 2;

/**
 * Time of a comment as a text. Today's comments have only the time, yesterday's "Yesterday" before it, others the date.
 */
export function timeText(at: number, now = new Date()): string {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const day = new Date(at).toDateString();
  const time = formatDate(new Date(at), 'hh:mm a');
  if (day === now.toDateString()) return time;
  return day === yesterday.toDateString() ? `Yesterday ${time}` : formatDate(new Date(at), 'dd/MM/yy hh:mm a');
}

/**
 * Throws when a comment lacks a required value: the id of the record or comment that it answers (PI), its own id (CI),
 * its text (TX) and time (TS), the code (OI) and name (ON) of its author.
 */
function checkComment(comment: CommentInfoBean): void {
  const texts = [comment.PI, comment.CI, comment.TX, comment.OI, comment.ON];
  if (texts.some((text) => typeof text !== 'string') || typeof comment.TS !== 'number')
    throw new Error('The comment is damaged.');
}

/** Shows one comment with its replies, the newest reply first. */
class DisplayCommentPanel extends Panel {
  readonly id: string;
  readonly replyBoxContainer = h('div', { class: 'comment-reply' });
  private readonly replies = h('div', { class: 'comment-replies' });

  constructor(
    { CI, TX, TS, OI, ON, RC }: CommentInfoBean,
    private readonly plugin: CommentsPlugin,
    readonly parent: DisplayCommentPanel | null,
  ) {
    super(h('article', { class: 'comment-container' }));
    this.id = CI;
    const link = (text: string, run: (button: HTMLButtonElement) => void) => {
      const button = h('button', { type: 'button', class: 'comment-link', onclick: () => run(button) }, text);
      return button;
    };
    const footer = h(
      'div',
      { class: 'comment-self-footer' },
      link('Reply', () => this.plugin.openReplyBox(this)),
    );
    const count = RC === 1 ? '1 Reply' : `${RC} Replies`;
    if (RC > 0)
      footer.append(
        h('span', { class: 'seperator' }),
        link(count, (button) => void this.showReplies(button, RC)),
      );
    const header = h(
      'div',
      { class: 'comment-content-header' },
      h('time', { class: 'header-right' }, timeText(TS)),
      h('b', { class: 'header-left' }, ON),
    );
    const text = h('p', { class: 'comment-content-body', dir: 'auto' }, readCommentText(TX));
    const comment = h(
      'div',
      { class: 'comment-self-data' },
      h('div', { class: 'comment-content' }, header, text),
      footer,
    );
    const more = h('div', { class: 'comment-more' });
    const data = h('div', { class: 'comment-data' }, comment, this.replyBoxContainer, this.replies, more);
    this.element.append(createUserPicture(OI, plugin.surroundings, 'comment-user-icon'), data);
  }

  get level(): number {
    return (this.parent?.level ?? 0) + 1;
  }

  addReply(reply: DisplayCommentPanel): void {
    this.replies.prepend(reply.element);
  }

  /** Loads the replies in place of the link. After a failure, the link is shown again. */
  private async showReplies(button: HTMLButtonElement, count: number): Promise<void> {
    const text = button.textContent;
    button.textContent = loading;
    button.disabled = true;
    try {
      // The user's own reply may have come since the replies were counted.
      for (let [start, left] = [1, count]; left > 0;) {
        const end = start + left - 1;
        const remaining = await this.plugin.load({ refId: this.id, start, end, isTopLevel: false });
        [start, left] = [end + 1, Math.min(remaining, longestRange)];
      }
      button.previousElementSibling?.remove();
      button.remove();
    } catch (error) {
      button.textContent = text;
      button.disabled = false;
      this.plugin.surroundings.showError(error);
    }
  }
}

/** Largest number of replies that are asked for at once. */
const longestRange = 50;

/** The box in which the user writes a reply. There is only one, which moves to the comment that he answers. */
class ComposeCommentPanel extends Panel {
  private comment: DisplayCommentPanel | null = null;
  private reference = newReference();
  private readonly text = h('textarea', {
    class: 'comment-text-area',
    rows: 1,
    placeholder: 'Write a reply...',
    'aria-label': 'Write a reply',
    dir: 'auto',
  });
  private readonly button = h('button', { type: 'button', class: 'comment-button' }, 'Reply');

  constructor(private readonly plugin: CommentsPlugin) {
    super(h('div', { class: 'comment-compose' }));
    this.element.append(
      createUserPicture(plugin.surroundings.userId(), plugin.surroundings, 'comment-user-icon'),
      h('div', { class: 'comment-area' }, this.text),
      h('div', { class: 'comment-compose-footer' }, this.button),
    );
    this.listen(this.button, 'click', () => void this.post());
  }

  answer(comment: DisplayCommentPanel): void {
    if (this.comment !== comment || !this.element.isConnected) {
      this.comment = comment;
      this.text.value = '';
      comment.replyBoxContainer.append(this.element);
    }
    this.text.focus();
  }

  /** Sends the reply. If the server refuses it, the text stays in the box. */
  private async post(): Promise<void> {
    const { comment, plugin } = this;
    const text = writeCommentText(this.text.value).trim();
    if (!comment || !text || this.button.disabled) return;
    this.button.disabled = true;
    try {
      if (text.length > maxLength) throw new Error(`Comment length can not be greater than ${maxLength}.`);
      await plugin.post(comment, text, this.reference);
      this.reference = newReference();
      this.text.value = '';
      this.element.remove();
    } catch (error) {
      plugin.surroundings.showError(error);
    } finally {
      this.button.disabled = false;
    }
  }
}

/** A range of the comments about a record, or of the replies to a comment. */
interface Range {
  /** Id of the record or comment. */
  refId: string;
  /** Numbers of the first and the last comment; the newest is 1. */
  start: number;
  end: number;
  isTopLevel: boolean;
}

/** Shows the comments about a record, and replies to them, on a page outside the app. */
export class CommentsPlugin implements Plugin {
  surroundings!: Surroundings;
  private options: PluginOptions = {};
  private root = addModuleClass(new Panel(h('div', { class: 'comments-div' })));
  /** Element with the shown comments. When it is replaced, answers to earlier requests are ignored. */
  private list = h('div');
  private readonly shown = new Map<string, DisplayCommentPanel>();
  private replyBox: ComposeCommentPanel | null = null;
  /** Number of the last comment that was requested; the newest comment has the number 1. */
  private lastNumber = 0;

  init(options: PluginOptions): void {
    this.options = { ...this.options, ...options };
    this.surroundings = surroundingsOf(this.options);
    this.replyBox?.dispose();
    this.replyBox = null;
    this.startList();
  }

  private startList(): void {
    this.shown.clear();
    this.lastNumber = 0;
    this.list = h('div', { class: 'comments-comments' });
    this.root.element.replaceChildren(this.list);
  }

  private get refId(): string {
    return (this.options.REF_ID ?? '').trim();
  }

  getAddUI(): Widget {
    this.startList();
    void this.loadMore(this.options.COMMENTS_INITIAL_LOAD || initialCount);
    return this.root;
  }

  /** Loads the next comments. Below the list it shows that it is loading, or an error with "Try again". */
  private async loadMore(count: number): Promise<void> {
    const { list } = this;
    const isFirst = this.lastNumber === 0;
    const bar = h('button', { type: 'button', class: 'comments-show-all', disabled: true }, loading);
    list.append(bar);
    try {
      const range = {
        refId: this.refId,
        start: this.lastNumber + 1,
        end: this.lastNumber + count,
        isTopLevel: isFirst,
      };
      const remaining = await this.load(range);
      if (list !== this.list) return;
      this.lastNumber = range.end;
      bar.remove();
      if (remaining <= 0) return;
      const onclick = (event: Event) => {
        (event.target as Element).remove();
        void this.loadMore(remaining);
      };
      list.append(h('button', { type: 'button', class: 'comments-show-all', onclick }, 'Show all'));
    } catch (error) {
      const onclick = () => {
        note.remove();
        void this.loadMore(count);
      };
      const again = h('button', { type: 'button', onclick }, 'Try again');
      const note = h('p', { class: 'comments-fault', role: 'alert' }, messageOf(error), again);
      bar.replaceWith(note);
    }
  }

  /** Loads and shows a range of comments. Returns the number of comments that remain. */
  async load({ refId, start, end, isTopLevel }: Range): Promise<number> {
    const { list } = this;
    const { REF_SERIES = '' } = this.options;
    const record = { REF_SER: REF_SERIES, REF_ID: refId };
    const range = { START: start, END: end, IS_TOP_LEVEL: isTopLevel };
    const { CMTS, RM } = readList(await askPeople(this.surroundings, 'GET_COMMENTS', { ...record, ...range }));
    if (list !== this.list) return 0;
    this.addComments(CMTS);
    return Math.trunc(RM ?? 0);
  }

  /** Shows comments. In the server's list a reply may stand before its comment, which must be shown first. */
  private addComments(comments: CommentInfoBean[]): void {
    let unshown = comments.filter((comment) => {
      try {
        checkComment(comment);
        return !this.shown.has(comment.CI);
      } catch (error) {
        writeLog(`Exception in CommentInfoBean :: create() : ${messageOf(error)}`);
        return false;
      }
    });
    const hasParent = ({ PI }: CommentInfoBean) => PI.trim() === this.refId || this.shown.has(PI.trim());
    while (unshown.some(hasParent)) {
      for (const comment of unshown.filter(hasParent)) this.addComment(comment);
      unshown = unshown.filter(({ CI }) => !this.shown.has(CI));
    }
  }

  private addComment(comment: CommentInfoBean, isNew = false): void {
    const parent = this.shown.get(comment.PI.trim()) ?? null;
    const panel = new DisplayCommentPanel(comment, this, parent);
    this.shown.set(comment.CI, panel);
    if (parent) parent.addReply(panel);
    else if (isNew) this.list.prepend(panel.element);
    else this.list.append(panel.element);
  }

  /** Opens the box under a comment. */
  openReplyBox(comment: DisplayCommentPanel): void {
    this.replyBox ??= new ComposeCommentPanel(this);
    this.replyBox.answer(comment);
  }

  /** Sends a reply. If its comment is at the deepest level that the page allows, the reply is added beside it. */
  async post(target: DisplayCommentPanel, text: string, reference: string): Promise<void> {
    const { OBJ_NAME = '', REF_SERIES = '', COMMENTS_MAX_LEVELS: maxLevel = 0 } = this.options;
    const isDeepest = maxLevel > 0 && target.level >= maxLevel;
    const refId = isDeepest ? (target.parent?.id ?? this.refId) : target.id;
    const record = { OBJ_NAME, REF_SER: REF_SERIES, REF_ID: refId };
    const answer = await askPeople(this.surroundings, 'MAKE_COMMENT', {
      ...record,
      COMMENT_TEXT: text,
      randomStr: reference,
    });
    const comment = readComment(answer);
    if (!this.shown.has(comment.CI)) this.addComment(comment, true);
  }

  getEditUI = (): null => null;
  getViewUI = (): null => null;
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  /** Does nothing: the page removes the comments together with their container. */
  dispose(): void {}
}

/** Reads a list of comments. It may lack an empty list, and hold numbers as texts. */
function readList(text: string): CommentList {
  expectNoRefusal(expectContent(text));
  try {
    const { CMTS, RM } = parseRecords(text, socialNumbers) as Partial<CommentList>;
    return { CMTS: [CMTS || []].flat(), RM };
  } catch {
    throw new Error('The comments came only in part. Please try again.');
  }
}
