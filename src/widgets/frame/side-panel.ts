import { mdiArrowCollapseHorizontal, mdiArrowExpandHorizontal } from '@mdi/js';
import { h, icon, Slot, type WidgetLike } from '../../kit/index.ts';

/** A panel beside a screen's content, on a phone over it. It is hidden while it is empty. */
export class SidePanel extends Slot {
  /** Button that makes the panel beside the content wider, or narrow again. */
  private readonly resizeButton = h('button', {
    type: 'button',
    class: 'side-panel-size',
    'aria-label': 'Wide panel',
    onclick: () => this.widen(!this.element.classList.contains('maxSidePnlContent')),
  });

  constructor() {
    super(h('div', { class: 'sidePnlContent', hidden: true }));
    this.widen(false);
  }

  override put(part: WidgetLike | null): void {
    super.put(part);
    this.element.hidden = !part;
    if (part) this.element.append(this.resizeButton);
    else this.widen(false);
  }

  get isOpen(): boolean {
    return !this.element.hidden;
  }

  private widen(isWide: boolean): void {
    this.element.classList.toggle('maxSidePnlContent', isWide);
    this.resizeButton.ariaPressed = String(isWide);
    this.resizeButton.replaceChildren(icon(isWide ? mdiArrowCollapseHorizontal : mdiArrowExpandHorizontal));
  }
}
