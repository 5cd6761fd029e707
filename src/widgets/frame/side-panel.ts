import { mdiArrowCollapseHorizontal, mdiArrowExpandHorizontal } from '@mdi/js';
import { h, icon, Slot, type WidgetLike } from '../../kit/index.ts';

/** A panel beside a screen's content, on a phone over it. It is hidden while it is empty. */
export class SidePanel extends Slot {
  /** Button that makes the panel beside the content wider, or narrow again. */
  private readonly resizeButton = h('button', {
    type: 'button',
    class: 'side-panel-size',
    'aria-label': 'Wide panel',
    onclick: () => this.widen(!this.isWide),
  });

  constructor() {
    super(h('div', { class: 'sidePnlContent', hidden: true }));
    this.widen(false);
  }

  override put(part: WidgetLike | null): void {
    super.put(part);
    this.element.hidden = !part;
    if (part) this.element.append(this.resizeButton);
    this.widen(this.isOpen && this.isWide);
  }

  get isOpen(): boolean {
    return !this.element.hidden;
  }

  private get isWide(): boolean {
    return this.element.classList.contains('maxSidePnlContent');
  }

  private widen(isWide: boolean): void {
    this.element.classList.toggle('maxSidePnlContent', isWide);
    // The frame makes room for the panel.
    const frame = this.element.parentElement?.classList;
    frame?.toggle('with-panel', this.isOpen);
    frame?.toggle('with-wide-panel', isWide);
    this.resizeButton.ariaPressed = String(isWide);
    this.resizeButton.replaceChildren(icon(isWide ? mdiArrowCollapseHorizontal : mdiArrowExpandHorizontal));
  }
}
