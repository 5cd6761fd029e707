import { whileBusy } from '../../base/index.ts';
import { writeRecipients, type Entity } from '../../contract/index.ts';
import { DialogPopup, h, Panel, VeltoAlertBox, type Widget } from '../../kit/index.ts';
import {
  surroundingsOf,
  type ContentEntry,
  type Plugin,
  type PluginOptions,
  type Surroundings,
} from '../../plugins/core/index.ts';
import { AttachmentsPlugin } from '../record/index.ts';
import './people.css';
import { askPeople, createUserPicture, newReference } from './requests.ts';
import { VeltoSearchPlugin } from './search.ts';

const isMySpace = ({ MY_SPACE: menu = '' }: PluginOptions) => menu.trim().toLowerCase() === 'myspace';
const say = (words: string) => void VeltoAlertBox.getInstance().showAlert(words);

/** A text and documents for groups, and out of a user's own space also for users. It closes when the server has it. */
class SharePopup extends DialogPopup {
  private readonly chosen = new Map<string, Entity>();
  private readonly people = h('ul', { class: 'people-chosen', 'aria-label': 'Shared with' });
  private readonly text = h('textarea', {
    class: 'comment-text-area',
    rows: 3,
    placeholder: 'Write a post',
    'aria-label': 'Write a post',
    dir: 'auto',
  });
  private readonly reference = newReference();
  private readonly shareButton: HTMLButtonElement;

  constructor(
    private readonly options: PluginOptions,
    private readonly surroundings: Surroundings,
  ) {
    super({ style: 'sharePopupPnl', glass: 'contentPluginPopupGlass' }, false);
    const button = (text: string, onclick: () => void) =>
      h('button', { type: 'button', class: 'share-button', onclick }, text);
    this.shareButton = button('Share', () => void this.share());
    const heading = h('h2', { id: 'veltoShareTitle' }, 'Group List');
    this.element.setAttribute('aria-labelledby', heading.id);
    this.element.append(
      h(
        'div',
        { class: 'shareHeaderHP' },
        button('Cancel', () => this.hide()),
        heading,
        this.shareButton,
      ),
    );
    this.text.value = options.POST_DESCRIPTION ?? '';
    const page = this.add(new Panel(h('div', { class: 'shareContentFlwPnl' }, this.text)));
    if (options.CONTENTS?.length) this.showDocuments(page, options.CONTENTS);
    const ofSpace = isMySpace(options);
    page.add(
      new VeltoSearchPlugin(surroundings, {
        title: ofSpace ? 'Add User or Group to Share...' : 'Add Group to Share...',
        kinds: ofSpace ? ['U', 'G'] : ['G'],
        menu: ofSpace ? 'MySpace' : '',
        choose: (entity) => this.choose(entity),
      }),
    );
    page.element.append(this.people);
  }

  get post(): string {
    return this.text.value;
  }

  private showDocuments(page: Panel, CONTENTS: ContentEntry[]): void {
    const plugin = new AttachmentsPlugin();
    const { HOST_URL, IS_HOSTED_MODE } = this.options;
    plugin.init({ HOST_URL, IS_HOSTED_MODE, CONTENTS, VIEW_ONLY: true });
    page.add(plugin.getViewUI());
    this.onDispose(() => plugin.dispose());
  }

  private choose(entity: Entity): void {
    const { id, kind, name } = entity;
    const key = `${id}_${kind}`;
    const { GROUP_ID: current = '' } = this.options;
    if (current.trim() && id.trim().toLowerCase() === current.trim().toLowerCase())
      return say(isMySpace(this.options) ? "Can't share to same user" : "Can't share to same group");
    if (this.chosen.has(key)) return say(' Already added');
    this.chosen.set(key, entity);
    const onclick = () => {
      this.chosen.delete(key);
      row.remove();
    };
    const remove = h('button', { type: 'button', class: 'share-button', 'aria-label': `Remove ${name}`, onclick }, 'X');
    const row = h(
      'li',
      { class: 'people-entry' },
      createUserPicture(id, this.surroundings),
      h('span', {}, name),
      remove,
    );
    this.people.append(row);
  }

  /** Sends the post. If the server does not accept it, the popup stays open with the user's entries. */
  private async share(): Promise<void> {
    if (this.shareButton.disabled) return;
    if (!this.chosen.size) return say('Please choose with whom you want to share this.');
    this.shareButton.disabled = true;
    try {
      const answer = await whileBusy(() => askPeople(this.surroundings, 'Share', this.compose()), 'Sharing');
      if (/^\W*(false|fail|exception)/i.test(answer)) throw new Error('In Share Post not deliver');
      this.hide();
    } catch (error) {
      this.surroundings.tell(error);
    } finally {
      this.shareButton.disabled = false;
    }
  }

  private compose(): Record<string, string | number> {
    const { POST_ID = '', MY_SPACE = '', ATTACHMENTS = '', CONTENTS = [] } = this.options;
    return {
      postData: this.text.value,
      groupSet: writeRecipients([...this.chosen.values()]),
      postId: POST_ID.trim(),
      postOwnerName: '',
      noOfAttachment: CONTENTS.length,
      DocIds: CONTENTS.map(({ ID }) => ID).join(','),
      attachments: ATTACHMENTS || this.reference,
      Menu: MY_SPACE,
    };
  }
}

/** Shares a post with its documents. The popup shows itself. */
export class VeltoSharePlugin implements Plugin {
  private options: PluginOptions = {};
  private popup: SharePopup | null = null;

  init(options: PluginOptions): void {
    this.options = options;
  }
  getAddUI(): Widget {
    this.popup?.dispose();
    this.popup = new SharePopup(this.options, surroundingsOf(this.options));
    const { popup } = this;
    // The text is shown again when the user opens the popup again.
    popup.events.on('hide', () => (this.options = { ...this.options, POST_DESCRIPTION: popup.post }));
    popup.show();
    return popup;
  }
  getEditUI = (): Widget => this.getAddUI();
  getViewUI = (): Widget => this.getAddUI();
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  dispose(): void {
    this.popup?.dispose();
  }
}
