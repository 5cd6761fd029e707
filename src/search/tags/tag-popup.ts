import type { Tag } from '../../contract/index.ts';
import { h, Panel, VeltoPopupPanel } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { EntryPopup } from '../../widgets/index.ts';
import { changeTag, tagsOf } from '../model/record-tags.ts';
import type { SettingsStore } from '../model/settings.ts';
import { Fault } from '../panel/fault.ts';

export const tagMark = ({ colour, description }: Tag): HTMLElement =>
  h('i', { class: `tagOptPnlLbl-${colour}`, title: description });

/** Popup in which the user describes the tags in his own words. */
class TagEditor extends EntryPopup {
  private readonly fault = new Fault(this.element);
  private readonly boxes: [tag: Tag, box: HTMLInputElement][];

  constructor(private readonly store: SettingsStore) {
    super('Edit Tags Description');
    this.boxes = store.settings.tags.map((tag) => [
      tag,
      h('input', { class: 'editTagTxtBox', value: tag.description, 'aria-label': `Tag ${tag.colour}`, dir: 'auto' }),
    ]);
    const rows = this.boxes.map(([tag, box]) => h('label', { class: 'flexTableLbl' }, tagMark(tag), box));
    const body = this.add(new Panel(h('div', { class: 'tagEditScrlPnl verticalPanelContent' })));
    body.add(this.fault);
    body.element.append(...rows);
  }

  /** The descriptions that the user has changed. Only these are checked: the others may contain "," or ":" already. */
  private get changes(): [id: string, text: string][] {
    return this.boxes
      .map(([tag, box]) => ({ tag, text: box.value.trim() }))
      .filter(({ tag, text }) => text !== tag.description.trim())
      .map(({ tag, text }) => [tag.id, text]);
  }

  private get entryFault(): string {
    const texts = this.changes.map(([, text]) => text);
    if (texts.some((text) => !text)) return 'Every tag needs a description.';
    return texts.some((text) => /[,:]/.test(text)) ? 'A description cannot hold "," or ":".' : '';
  }

  protected override submit(): void {}

  protected override finish(): void {
    this.fault.text = this.entryFault;
    if (this.fault.text) return;
    const { changes } = this;
    if (!changes.length) return this.hide();
    const TAG_DTL = changes.map((change) => change.join(':')).join();
    this.store.change('UPDATE_USER_TAG_SETTING', { TAG_DTL }).then(
      () => this.hide(),
      (error) => (this.fault.text = failureText(error)),
    );
  }
}

/** Popup that sets and removes tags of the selected records. Each tick is sent at once. */
export class TagHandler {
  /** Without a close button, and modal. */
  private readonly popup = new VeltoPopupPanel(false, false, '', true);
  private readonly note = h('p', { class: 'searchHint', role: 'status' });

  constructor(
    private readonly store: SettingsStore,
    private readonly series: string,
    private readonly keys: readonly string[],
  ) {}

  open(): void {
    const edit = () => {
      this.popup.hide();
      new TagEditor(this.store).show();
    };
    this.popup.setContent(
      h(
        'div',
        { class: 'tagScrlPnl' },
        h('h2', { class: 'filterHeaderLabel' }, 'Add/Remove Tags'),
        ...this.store.settings.tags.map((tag) => this.drawTag(tag)),
        this.note,
        h('button', { type: 'button', class: 'optionLabel', onclick: edit }, 'Edit Tags'),
      ),
    );
    this.popup.show();
  }

  private drawTag(tag: Tag): HTMLElement {
    const { series, keys } = this;
    const box = h('input', { type: 'checkbox' });
    const draw = () => {
      const tagged = keys.filter((key) => tagsOf(series, key).includes(tag.id)).length;
      box.checked = tagged === keys.length;
      box.indeterminate = tagged > 0 && tagged < keys.length;
    };
    draw();
    box.addEventListener('change', () => {
      const isSet = box.checked;
      this.note.textContent = isSet ? 'Tagged' : 'Tag removed';
      changeTag(series, keys, tag.id, isSet).catch((error) => {
        this.note.textContent = failureText(error);
        draw();
      });
    });
    return h('label', { class: 'flexTableLbl' }, box, tagMark(tag), h('span', {}, tag.description));
  }
}
