import { postObject, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { perSession, VeltoConstants } from '../../base/index.ts';
import { AttachmentsPlugin } from '../../plugins/attachments/index.ts';
import { newReference, type Discussion } from '../data/discussion.ts';
import { WriteBox } from './write-box.ts';

const longest = 500;
interface Draft {
  text: string;
  /** Names the post, and its documents until then. */
  reference: string;
  attached: number;
}
const emptyDraft = (): Draft => ({ text: '', reference: newReference(), attached: 0 });
/** What is written and not posted yet, by group or space: whoever comes back finds it, with its documents. */
const drafts = perSession(() => new Map<string, Draft>());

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
    this.text.value = this.draft.text;
    this.text.addEventListener('input', () => (this.draft.text = this.text.value));
    this.offerDocuments();
    this.onDispose(() => this.attachments.dispose());
  }

  private offerDocuments(): void {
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
    await this.discussion.save(message, this.draft.reference);
    Object.assign(this.draft, emptyDraft());
    this.offerDocuments();
  }
}
