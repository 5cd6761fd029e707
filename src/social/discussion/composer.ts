import { postObject, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { VeltoConstants } from '../../base/index.ts';
import { AttachmentsPlugin } from '../../plugins/attachments/index.ts';
import { sendFilesOf } from '../../plugins/host/index.ts';
import { needNetwork } from '../data/ask.ts';
import { newReference, type Discussion } from '../data/discussion.ts';
import { keepDrafts } from '../data/drafts.ts';
import { WriteBox } from './write-box.ts';

const longest = 500;
interface Draft {
  text: string;
  /** The id of the post and its documents until the post is sent. */
  reference: string;
  attached: number;
  /** The composer that shows the draft. */
  composer?: PostComposer;
}
const emptyDraft = (): Draft => ({ text: '', reference: newReference(), attached: 0 });
/** Drafts by group or space, with their documents. */
const drafts = keepDrafts<Draft>();

/** Writes a post, with up to ten documents. */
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
    drafts().set(discussion.id, this.draft);
    this.draft.composer = this;
    this.text.addEventListener('input', () => (this.draft.text = this.text.value));
    this.showDraft();
    this.onDispose(() => this.attachments.dispose());
  }

  private showDraft(): void {
    if (this.disposed) return;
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
      onDone: ({ action }) => (this.draft.attached += { ADD: 1, DELETE: -1, REPLACE: 0, NONE: 0 }[action]),
    });
    const documents = this.draft.attached ? this.attachments.getEditUI() : this.attachments.getAddUI();
    this.tools.prepend(documents.element);
  }

  private async post(text: string): Promise<void> {
    const message = text.trim();
    if (!message) throw new Error('Post can not be blank');
    if (message.length > longest) throw new Error(`Post size is above the limit ${longest} characters`);
    if (this.group?.isAttachMandatory === 'Y' && !this.draft.attached)
      throw new Error('Posts in this group need an attachment.');
    needNetwork();
    // Documents that were added without a network are sent first, so that the post is complete when it appears.
    if (this.draft.attached) await sendFilesOf(postObject.objName, this.draft.reference);
    await this.discussion.save(message, this.draft.reference);
    // The user may have left the screen, come back and written more meanwhile.
    const rest = this.draft.text === text ? '' : this.draft.text;
    Object.assign(this.draft, emptyDraft(), { text: rest });
    this.draft.composer!.showDraft();
  }
}
