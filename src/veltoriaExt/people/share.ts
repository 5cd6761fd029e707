/*
 * Shows a popup in which the user writes a text and picks recipients, and sends both with the ids
 * of the documents to the server. `VeltoSharePlugin` collects options through `init`, which must
 * therefore run before `getAddUI` creates the popup from them. The search box passes each pick to
 * `choose`, which fills the map `chosen`; `share` reads that map, the text and the options for its
 * request. When the popup hides, its text goes back into the plugin's options, where the next
 * popup finds it.
 */
import { whileBusy } from '../../base/index.ts';
import { expectNoRefusal, writeRecipients, type Entity } from '../../contract/index.ts';
import { h, Panel, VeltoAlertBox, type Widget } from '../../kit/index.ts';
import {
  surroundingsOf,
  type ContentEntry,
  type Plugin,
  type PluginOptions,
  type Surroundings,
} from '../../plugins/core/index.ts';
import { SizedPopup } from '../../plugins/usage/index.ts';
import { VeltoPluginResources } from '../look/index.ts';
import { AttachmentsPlugin } from '../record/index.ts';
import { askPeople, createUserPicture, newReference } from './requests.ts';
import { VeltoSearchPlugin } from './search.ts';

/** Whether the post belongs to the user's own space, and not to a group. */
const isMySpace = ({ MY_SPACE: menu = '' }: PluginOptions) => menu.trim().toLowerCase() === 'myspace';
const showMessage = (words: string) => void VeltoAlertBox.getInstance().showAlert(words);

/**
 * Popup in which the user shares a text and documents with groups. Posts of his own space can also be shared with
 * users. It closes when the server has accepted the post.
 */
class SharePopup extends SizedPopup {
  /**
   * The key joins id and kind, so a user and a group with the same id count as two: "7_U" and
   * "7_G". Rows in `people` are added and removed together with these entries.
   */
  private readonly chosen = new Map<string, Entity>();
  private readonly people = h('ul', { class: 'sharelistFlwPnl', 'aria-label': 'Shared with' });
  private readonly text = h('textarea', {
    class: 'comment-text-area descriptionTextArea',
    rows: 1,
    placeholder: 'Write a post',
    'aria-label': 'Write a post',
    dir: 'auto',
  });
  /**
   * Made once per popup, so another attempt after a failure sends the same `randomStr`.
   */
  private readonly reference = newReference();
  private readonly shareButton: HTMLButtonElement;

  constructor(
    private readonly options: PluginOptions,
    private readonly surroundings: Surroundings,
  ) {
    super({ style: 'sharePopupPnl', glass: 'soc-glassIndex' }, 10);
    const { uri } = VeltoPluginResources.getResource('getShareColorIcon');
    this.shareButton = h(
      'button',
      { type: 'button', class: 'shareDiv', onclick: () => void this.share() },
      h('span', { class: 'shrSaveLbl' }, 'Share'),
      h('img', { class: 'shareImg', src: uri, alt: '' }),
    );
    const heading = h('h2', { id: 'veltoShareTitle', class: 'shrHdrLbl' }, 'Group List');
    const cancel = h('button', { type: 'button', class: 'shrCloseLbl', onclick: () => this.hide() }, 'Cancel');
    this.element.setAttribute('aria-labelledby', heading.id);
    this.text.value = options.POST_DESCRIPTION ?? '';
    const post = new Panel(h('div', { id: 'postCompPanel' }, h('div', { class: 'shareTetxArea' }, this.text)));
    const page = new Panel(h('div', { class: 'shareContentFlwPnl' }));
    const header = h('div', { class: 'shareHeaderHP' }, cancel, heading, this.shareButton);
    this.add(new Panel(h('div', { class: 'sharemainFlwPnl' }, header))).add(page);
    page.add(post);
    if (options.CONTENTS?.length) this.showDocuments(post, options.CONTENTS);
    const fromMySpace = isMySpace(options);
    page.add(
      new VeltoSearchPlugin(surroundings, {
        title: fromMySpace ? 'Add User or Group to Share...' : 'Add Group to Share...',
        kinds: fromMySpace ? ['U', 'G'] : ['G'],
        menu: fromMySpace ? 'MySpace' : '',
        choose: (entity) => this.choose(entity),
      }),
    );
    page.element.append(this.people);
  }

  get post(): string {
    return this.text.value;
  }

  protected heightIn(windowHeight: number): number {
    // 70 per cent of the window, rounded down: 805 gives 563.
    return Math.trunc((windowHeight / 100) * 70);
  }
  override setPixelSize(width: number, height: number): void {
    super.setPixelSize(width, height - 10);
  }

  private showDocuments(post: Panel, CONTENTS: ContentEntry[]): void {
    const plugin = new AttachmentsPlugin();
    const { HOST_URL, IS_HOSTED_MODE } = this.options;
    plugin.init({ HOST_URL, IS_HOSTED_MODE, CONTENTS });
    post.add(new Panel(h('div', { class: 'showAttPnl', id: 'Attch01' }))).add(plugin.getViewUI());
    // The plugin belongs to this popup and is disposed with it.
    this.onDispose(() => plugin.dispose());
  }

  private choose(entity: Entity): void {
    const { id, kind, name } = entity;
    const key = `${id}_${kind}`;
    const { GROUP_ID: current = '' } = this.options;
    // A blank `GROUP_ID` turns this check off. Otherwise case and spaces at the edges don't count,
    // so "G12 " equals "g12".
    if (current.trim() && id.trim().toLowerCase() === current.trim().toLowerCase())
      return showMessage(isMySpace(this.options) ? "Can't share to same user" : "Can't share to same group");
    if (this.chosen.has(key)) return showMessage(' Already added');
    this.chosen.set(key, entity);
    // `row` is declared further down, which works because this runs only on a click. Removing the
    // key lets the user choose the same entity again.
    const onclick = () => {
      this.chosen.delete(key);
      row.remove();
    };
    const remove = h(
      'button',
      { type: 'button', class: 'removeUserLbl', 'aria-label': `Remove ${name}`, onclick },
      'X',
    );
    const row = h(
      'li',
      { class: 'userSrhHzPnl' },
      createUserPicture(id, this.surroundings, 'userImg'),
      h('span', { class: 'userNameLbl' }, name),
      remove,
    );
    this.people.append(row);
  }

  /** Sends the post. If the server does not accept it, the popup stays open with the user's entries. */
  private async share(): Promise<void> {
    // The disabled button doubles as the mark that a request is running, so a second call ends
    // here.
    if (this.shareButton.disabled) return;
    if (!this.chosen.size) return showMessage('Please choose with whom you want to share this.');
    this.shareButton.disabled = true;
    try {
      const answer = await whileBusy(() => askPeople(this.surroundings, 'Share', this.createParameters()), 'Sharing');
      const sentence = expectNoRefusal(answer);
      // Reached only if neither the request nor `expectNoRefusal` has thrown. Hiding earlier would
      // close the popup before the outcome is known.
      this.hide();
      if (sentence) showMessage(sentence);
    } catch (error) {
      this.surroundings.showError(error);
    } finally {
      // Runs after failures too, so that the user can try again.
      this.shareButton.disabled = false;
    }
  }

  /**
   * Turns the popup's state into the request's fields. Two documents with the ids 4 and 9 give
   * `noOfAttachment` 2 and `DocIds` "4,9"; without `CONTENTS` they are 0 and an empty text.
   */
  private createParameters(): Record<string, string | number> {
    const { POST_ID = '', MY_SPACE = '', ATTACHMENTS = '', CONTENTS = [] } = this.options;
    return {
      postData: this.text.value,
      groupSet: writeRecipients([...this.chosen.values()]),
      postId: POST_ID.trim(),
      postOwnerName: '',
      noOfAttachment: CONTENTS.length,
      DocIds: CONTENTS.map(({ ID }) => ID).join(','),
      attachments: ATTACHMENTS,
      randomStr: this.reference,
      Menu: MY_SPACE,
    };
  }
}

/** Lets the user share a post with its documents, in a popup that opens by itself. */
export class VeltoSharePlugin implements Plugin {
  private options: PluginOptions = {};
  private popup: SharePopup | null = null;

  init(options: PluginOptions): void {
    // Later calls add to earlier ones: a name that is left out keeps its value.
    this.options = { ...this.options, ...options };
  }
  getAddUI(): Widget {
    // The plugin keeps at most one popup, so the previous one goes first.
    this.popup?.dispose();
    this.popup = new SharePopup(this.options, surroundingsOf(this.options));
    // The constant ties the handler below to this popup, even after `this.popup` holds a newer
    // one.
    const { popup } = this;
    // The text is shown again when the user opens the popup again.
    popup.events.on('hide', () => (this.options = { ...this.options, POST_DESCRIPTION: popup.post }));
    popup.show();
    return popup;
  }
  getEditUI = (): null => null;
  getViewUI = (): null => null;
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  /** Does nothing: the popup is disposed when the user closes it. */
  dispose(): void {}
}
