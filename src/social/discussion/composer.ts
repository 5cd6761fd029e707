import { postObject, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { afterPaint, VeltoConstants } from '../../base/index.ts';
import { defineDrafts } from '../../offline/index.ts';
import { AttachmentsPlugin } from '../../plugins/attachments/index.ts';
import { sendFilesOf } from '../../plugins/host/index.ts';
import { throwIfOffline } from '../data/ask.ts';
import { newReference, type Discussion } from '../data/discussion.ts';
import { WriteBox } from './write-box.ts';

const maxLength = 500;
interface Draft {
  text: string;
  /** The id of the post and its documents until the post is sent. */
  reference: string;
  /** Number of documents. */
  attached: number;
  /** The post was sent, and may have arrived, but the server has not confirmed it. */
  isSent?: boolean;
}
const emptyDraft = (): Draft => ({ text: '', reference: newReference(), attached: 0, isSent: false });
/** Drafts by group or space, with their documents. */
const drafts = defineDrafts<Draft>('POSTS');
/** The composers that show the drafts. */
const composers = new WeakMap<Draft, PostComposer>();

/** A box to write a post, with up to ten documents. */
export class PostComposer extends WriteBox {
  private attachments!: AttachmentsPlugin;
  private readonly draft: Draft;

  constructor(
    private readonly discussion: Discussion,
    private readonly group?: VeltoCollabDataWrapper,
  ) {
    super({
      placeholder: 'Write a post',
      button: 'Post',
      style: 'soc-discussion-panel',
      send: (text) => this.post(text),
    });
    this.text.classList.add('post-descr-area');
    this.draft = drafts().get(discussion.id) ?? emptyDraft();
    composers.set(this.draft, this);
    this.text.addEventListener('input', () => this.onInput());
    this.text.value = this.draft.text;
    // The posts show before the documents load.
    afterPaint(() => this.showDraft());
    this.onDispose(() => this.attachments?.dispose());
  }

  /** Keeps the text. An emptied box begins another post, which must not replace the one that may have arrived. */
  private onInput(): void {
    this.updateDraft({ text: this.text.value });
    const { text, attached, isSent } = this.draft;
    if (text || attached || !isSent) return;
    this.updateDraft(emptyDraft());
    this.showDraft();
  }

  private updateDraft(change: Partial<Draft>): void {
    const { text, attached } = Object.assign(this.draft, change);
    if (text || attached) drafts().set(this.discussion.id, this.draft);
    else drafts().delete(this.discussion.id);
  }

  private showDraft(): void {
    if (this.disposed) return;
    this.empty();
    this.text.value = this.draft.text;
    this.attachments?.dispose();
    this.attachments = new AttachmentsPlugin();
    this.attachments.init({
      OBJ_NAME: postObject.objName,
      REF_SERIES: postObject.refSeries,
      REF_ID: this.draft.reference,
      LAYOUT: 'THUMBNAIL',
      MIN_REQUIRED: 0,
      MAX_ALLOWED: 10,
      PLUGIN_MODE: 'MANUAL',
      DOC_TYPE: 'Attachments',
      CONTENT_TYPE: ['IMAGE', 'PDF', 'VIDEO', 'ZIP', 'MS_EXCEL'],
      USER_ID: VeltoConstants.userId,
    });
    this.attachments.addHandler({
      onDone: ({ action }) =>
        this.updateDraft({ attached: this.draft.attached + { ADD: 1, DELETE: -1, REPLACE: 0, NONE: 0 }[action] }),
    });
    const documents = this.draft.attached ? this.attachments.getEditUI() : this.attachments.getAddUI();
    this.tools.prepend(documents.element);
  }

  private async post(text: string): Promise<void> {
    const message = text.trim();
    if (!message) throw new Error('Post can not be blank');
    if (message.length > maxLength) throw new Error(`Post size is above the limit ${maxLength} characters`);
    if (this.group?.isAttachMandatory === 'Y' && !this.draft.attached)
      throw new Error('Posts in this group need an attachment.');
    throwIfOffline();
    // Documents that were added without a network are sent first, so that the post is complete when it appears.
    if (this.draft.attached) await sendFilesOf(postObject.objName, this.draft.reference);
    this.updateDraft({ isSent: true });
    await this.discussion.save(message, this.draft.reference);
    // The user may have left the screen, come back and written more meanwhile.
    const laterText = this.draft.text === text ? '' : this.draft.text;
    this.updateDraft({ ...emptyDraft(), text: laterText });
    composers.get(this.draft)!.showDraft();
  }
}
