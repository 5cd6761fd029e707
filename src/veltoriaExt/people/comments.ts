import { formatDate, messageOf, writeLog } from '../../base/index.ts';
import {
  readComment,
  readCommentText,
  writeCommentText,
  type CommentInfoBean,
  type CommentList,
} from '../../contract/index.ts';
import { h, Panel, type Widget } from '../../kit/index.ts';
import { surroundingsOf, type Plugin, type PluginOptions, type Surroundings } from '../../plugins/core/index.ts';
import { mark } from '../look/index.ts';
import './people.css';
import { askPeople, createUserPicture, newReference } from './requests.ts';

const loading = 'Loading...';
/** Greatest length of a comment in the form in which it is sent. */
const longest = 1000;
/** Number of comments that are loaded at first, unless the page sets another one. */
const firstLoad = 2;

/** Today's comments show their time, yesterday's say so, and older ones their day. */
export function tellTime(at: number, now = new Date()): string {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const day = new Date(at).toDateString();
  const time = formatDate(new Date(at), 'hh:mm a');
  if (day === now.toDateString()) return time;
  return day === yesterday.toDateString() ? `Yesterday ${time}` : formatDate(new Date(at), 'dd/MM/yy hh:mm a');
}

/** Throws when a comment lacks a required value. */
function checkComment(comment: CommentInfoBean): void {
  const texts = [comment.PI, comment.CI, comment.TX, comment.OI, comment.ON];
  if (texts.some((text) => typeof text !== 'string') || typeof comment.TS !== 'number')
    throw new Error('The comment is damaged.');
}

/** One comment with its replies, the newest first. */
class DisplayCommentPanel extends Panel {
  readonly id: string;
  readonly writePlace = h('div', { class: 'comment-reply' });
  private readonly replies = h('div', { class: 'comment-replies' });

  constructor(
    { CI, TX, TS, OI, ON, RC }: CommentInfoBean,
    private readonly plugin: CommentsPlugin,
    readonly above: DisplayCommentPanel | null,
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
      link('Reply', () => this.plugin.write(this)),
    );
    const count = RC === 1 ? '1 Reply' : `${RC} Replies`;
    if (RC > 0) footer.append(link(count, (button) => void this.showReplies(button, RC)));
    const header = h('div', { class: 'comment-content-header' }, h('b', {}, ON), h('time', {}, tellTime(TS)));
    const text = h('p', { class: 'comment-content-body', dir: 'auto' }, readCommentText(TX));
    const data = h('div', { class: 'comment-data' }, header, text, footer, this.writePlace, this.replies);
    this.element.append(createUserPicture(OI, plugin.surroundings), data);
  }

  get level(): number {
    return (this.above?.level ?? 0) + 1;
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
      await this.plugin.load({ refId: this.id, start: 1, end: count, isTopLevel: false });
      button.remove();
    } catch (error) {
      button.textContent = text;
      button.disabled = false;
      this.plugin.surroundings.tell(error);
    }
  }
}

/** The box for replies. It moves to the comment that is answered. */
class ComposeCommentPanel extends Panel {
  private answered: DisplayCommentPanel | null = null;
  private reference = newReference();
  private readonly text = h('textarea', {
    class: 'comment-text-area',
    rows: 2,
    placeholder: 'Write a reply...',
    'aria-label': 'Write a reply',
    dir: 'auto',
  });
  private readonly button = h('button', { type: 'button', class: 'comment-button' }, 'Reply');

  constructor(private readonly plugin: CommentsPlugin) {
    super(h('div', { class: 'comment-compose' }));
    this.element.append(createUserPicture(plugin.surroundings.userId(), plugin.surroundings), this.text, this.button);
    this.listen(this.button, 'click', () => void this.post());
  }

  answer(comment: DisplayCommentPanel): void {
    if (this.answered !== comment || !this.element.isConnected) {
      this.answered = comment;
      this.text.value = '';
      comment.writePlace.append(this.element);
    }
    this.text.focus();
  }

  /** Sends the reply. If the server refuses it, the text stays in the box. */
  private async post(): Promise<void> {
    const { answered, plugin } = this;
    const text = writeCommentText(this.text.value).trim();
    if (!answered || !text || this.button.disabled) return;
    this.button.disabled = true;
    try {
      if (text.length > longest) throw new Error(`Comment length can not be greater than ${longest}.`);
      await plugin.post(answered, text, this.reference);
      this.reference = newReference();
      this.text.value = '';
      this.element.remove();
    } catch (error) {
      plugin.surroundings.tell(error);
    } finally {
      this.button.disabled = false;
    }
  }
}

interface Range {
  refId: string;
  /** Numbers of the first and the last comment; the newest is 1. */
  start: number;
  end: number;
  isTopLevel: boolean;
}

/** Comments about a record and replies to them, on a page that does not belong to the app. */
export class CommentsPlugin implements Plugin {
  surroundings!: Surroundings;
  private options: PluginOptions = {};
  private root = mark(new Panel(h('div', { class: 'comments-div' })));
  private readonly list = h('div', { class: 'comments-comments' });
  private readonly shown = new Map<string, DisplayCommentPanel>();
  private box: ComposeCommentPanel | null = null;
  /** Number of the last comment that the server was asked for. */
  private last = 0;

  init(options: PluginOptions): void {
    this.options = options;
    this.surroundings = surroundingsOf(options);
    this.box?.dispose();
    this.box = null;
    this.shown.clear();
    this.list.replaceChildren();
    this.root.element.replaceChildren(this.list);
  }

  private get refId(): string {
    return (this.options.REF_ID ?? '').trim();
  }

  getAddUI(): Widget {
    this.shown.clear();
    this.list.replaceChildren();
    this.last = 0;
    void this.loadMore(this.options.COMMENTS_INITIAL_LOAD || firstLoad);
    return this.root;
  }

  /** Says in the comments' place what it waits for, or what went wrong. */
  private async loadMore(count: number): Promise<void> {
    const isFirst = this.last === 0;
    const bar = h('button', { type: 'button', class: 'comments-show-all', disabled: true }, loading);
    this.list.append(bar);
    try {
      const range = { refId: this.refId, start: this.last + 1, end: this.last + count, isTopLevel: isFirst };
      const left = await this.load(range);
      this.last = range.end;
      bar.remove();
      if (left <= 0) return;
      const onclick = (event: Event) => {
        (event.target as Element).remove();
        void this.loadMore(left);
      };
      this.list.append(h('button', { type: 'button', class: 'comments-show-all', onclick }, 'Show all'));
    } catch (error) {
      const onclick = () => {
        words.remove();
        void this.loadMore(count);
      };
      const again = h('button', { type: 'button', onclick }, 'Try again');
      const words = h('p', { class: 'comments-fault', role: 'alert' }, messageOf(error), again);
      bar.replaceWith(words);
    }
  }

  /** Shows the comments of a range. Gives how many more there are. */
  async load({ refId, start, end, isTopLevel }: Range): Promise<number> {
    const { REF_SERIES = '' } = this.options;
    const place = { REF_SER: REF_SERIES, REF_ID: refId };
    const range = { START: start, END: end, IS_TOP_LEVEL: isTopLevel };
    const { CMTS, RM } = readList(await askPeople(this.surroundings, 'GET_COMMENTS', { ...place, ...range }));
    this.take(CMTS);
    return typeof RM === 'number' ? Math.trunc(RM) : 0;
  }

  /** Shows comments. A reply may come before its comment in the list, so it waits for that. */
  private take(comments: CommentInfoBean[]): void {
    let waiting = comments.filter((comment) => {
      try {
        checkComment(comment);
        return !this.shown.has(comment.CI);
      } catch (error) {
        writeLog(`Exception in CommentInfoBean :: create() : ${messageOf(error)}`);
        return false;
      }
    });
    const isPlaced = ({ PI }: CommentInfoBean) => PI.trim() === this.refId || this.shown.has(PI.trim());
    while (waiting.some(isPlaced)) {
      for (const comment of waiting.filter(isPlaced)) this.show(comment);
      waiting = waiting.filter(({ CI }) => !this.shown.has(CI));
    }
  }

  private show(comment: CommentInfoBean, isNew = false): void {
    const above = this.shown.get(comment.PI.trim()) ?? null;
    const panel = new DisplayCommentPanel(comment, this, above);
    this.shown.set(comment.CI, panel);
    if (above) above.addReply(panel);
    else if (isNew) this.list.prepend(panel.element);
    else this.list.append(panel.element);
  }

  /** Opens the box under a comment. */
  write(comment: DisplayCommentPanel): void {
    this.box ??= new ComposeCommentPanel(this);
    this.box.answer(comment);
  }

  /** Sends a reply. A reply to a comment of the deepest level is added beside that comment. */
  async post(answered: DisplayCommentPanel, text: string, reference: string): Promise<void> {
    const { OBJ_NAME = '', REF_SERIES = '', COMMENTS_MAX_LEVELS: deepest = 0 } = this.options;
    const isDeepest = deepest > 0 && answered.level >= deepest;
    const refId = isDeepest ? (answered.above?.id ?? this.refId) : answered.id;
    const place = { OBJ_NAME, REF_SER: REF_SERIES, REF_ID: refId };
    const answer = await askPeople(this.surroundings, 'MAKE_COMMENT', {
      ...place,
      COMMENT_TEXT: text,
      randomStr: reference,
    });
    const comment = readComment(answer);
    if (!this.shown.has(comment.CI)) this.show(comment, true);
  }

  getEditUI = (): Widget => this.getAddUI();
  getViewUI = (): Widget => this.getAddUI();
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  dispose(): void {
    this.box?.dispose();
    this.root.dispose();
  }
}

function readList(text: string): CommentList {
  try {
    const list = JSON.parse(text) as CommentList;
    if (Array.isArray(list.CMTS)) return list;
  } catch {
    // The words below say it.
  }
  throw new Error('The comments came only in part. Please try again.');
}
