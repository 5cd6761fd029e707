import { equalsIgnoreCase, escapeHtml } from '../../base/index.ts';
import { h, showToolTipOnMobile, Widget } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import type { EditorMode, OpenTransaction } from '../transaction/index.ts';

const modes: Record<EditorMode, [label: string, image: string]> = {
  A: ['Adding', 'addTransLblImg'],
  E: ['Editing', 'editTransLblImg'],
  V: ['View', 'viewTransLblImg'],
};

/** The name of the record: the columns that the form lists for this, or else its key. */
export function getKeyText({ details, data, pages, key }: OpenTransaction): string {
  const parts = details.getKeyInfo(pages.current.formNo);
  if (!parts.length) return key.replaceAll(':', '-');
  const values = data.getRows(1)[0]?.values ?? {};
  return parts
    .map(({ label, column }) => {
      const value = values[column] ?? '';
      const shown = details.getOptions(1, column)?.get(value) ?? value;
      return shown && label ? `${label}: ${shown}` : shown;
    })
    .filter(Boolean)
    .join(', ');
}

/** The header of a form's page: its title, whether the record is added, edited or viewed, and the record's name. */
export class FormHeader extends Widget {
  /** Takes the focus when a page opens, so that a screen reader begins here. */
  readonly heading = h('h2', { tabindex: -1 });
  private readonly keyLabel = h('span', { id: 'keyInfoLabel', class: 'html-tooltip', rel: 'keyInfoLabel' });

  constructor(private readonly transaction: OpenTransaction) {
    super(h('div', { id: 'keyInfoHorizontalPanel', class: 'editorformMsgPanel editor-header' }));
    const { details, pages, mode, start } = transaction;
    const [label, image] = modes[mode];
    this.heading.textContent = pages.current.isSelection
      ? 'Select'
      : (details.getForm(pages.current.formNo)?.title ?? '');
    const { clientImgPath: path, objType } = start.entry;
    // Wizards (type "W") show the picture of their menu entry.
    if (path && equalsIgnoreCase(objType.trim(), 'W')) {
      const src = path.startsWith('/') ? suiteAddress(path) : path;
      this.element.append(h('img', { src, alt: '', onerror: ({ target }) => (target as Element).remove() }));
    }
    const modeLabel = h('span', { class: 'editor-mode' }, h('span', { class: image, 'aria-hidden': true }), label);
    this.element.append(h('div', { class: 'editor-title' }, this.heading, modeLabel), this.keyLabel);
    this.refresh();
    this.onDispose(transaction.events.on('fields', () => this.refresh()));
  }

  /** Lets a tap show the whole text of a label that is cut off. */
  enableTip(): void {
    const [maxWidth, rightOffset] = [640, 12];
    showToolTipOnMobile(maxWidth, 'keyInfoLabel', rightOffset);
  }

  private refresh(): void {
    const text = getKeyText(this.transaction);
    this.keyLabel.textContent = text;
    // If columns name the record, the line is there before their text comes, so that the fields below do not move.
    this.keyLabel.hidden = !text && !this.transaction.details.getKeyInfo(this.transaction.pages.current.formNo).length;
    // The tip is shown as markup, so text that users have typed must be escaped.
    this.keyLabel.title = text.includes('<') ? escapeHtml(text) : text;
  }
}
