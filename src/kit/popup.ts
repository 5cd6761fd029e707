import { Events } from '../base/index.ts';
import { h } from './elements.ts';
import './kit.css';
import { Panel, Slot, type WidgetLike } from './widget.ts';

export interface PopupSettings {
  /** Style classes of the popup. */
  style?: string;
  /** Style class of the glass that keeps fingers off the page; without one the page stays in use. */
  glass?: string;
  /** Popups stand in the order in which they open, all of them at 50. */
  zIndex?: number;
}

/** Floats over the page, in its middle unless it is given another place. */
export class Popup extends Panel {
  readonly events = new Events<{ hide: Popup }>();
  protected readonly glass: HTMLElement | null;
  private readonly layer: HTMLElement;

  constructor({ style = '', glass, zIndex }: PopupSettings = {}) {
    super(h('div', { class: style }));
    this.glass = glass ? h('div', { class: `popup-glass ${glass}` }) : null;
    this.layer = h('div', { class: 'popup-layer' }, ...(this.glass ? [this.glass] : []), this.element);
    if (zIndex) this.layer.style.zIndex = String(zIndex);
  }

  get isShowing(): boolean {
    return this.layer.isConnected;
  }

  show(): void {
    if (this.isShowing) return;
    this.layer.append(this.element);
    document.body.append(this.layer);
  }

  hide(): void {
    if (!this.isShowing) return;
    this.layer.remove();
    this.events.emit('hide', this);
  }

  /** Puts the popup at a place of the window, moved as far as it takes to stand clear of its edges. */
  placeAt(left: number, top: number): void {
    this.show();
    const { clientWidth, clientHeight } = document.documentElement;
    const { offsetWidth, offsetHeight, style } = this.element;
    style.position = 'absolute';
    style.left = `${Math.max(0, Math.min(left, clientWidth - offsetWidth - 8))}px`;
    style.top = `${Math.max(0, Math.min(top, clientHeight - offsetHeight - 8))}px`;
  }

  /** Under an element, or above it where there is no room. */
  showAt(anchor: Element, right = 0, down = 0): void {
    this.show();
    const box = anchor.getBoundingClientRect();
    const fits = box.bottom + down + this.element.offsetHeight <= document.documentElement.clientHeight;
    this.placeAt(box.left + right, fits ? box.bottom + down : box.top - this.element.offsetHeight);
  }

  override dispose(): void {
    this.hide();
    super.dispose();
  }
}

const focusable = 'a[href], button, input, select, textarea, iframe, [tabindex]';

/** A popup that the user works in: it takes the focus, keeps it inside, and gives it back. */
export class DialogPopup extends Popup {
  private static readonly open = new Set<DialogPopup>();
  private focusBefore: Element | null = null;

  /** With `autoHide` a click anywhere else hides it. */
  constructor(
    settings: PopupSettings,
    private readonly autoHide: boolean,
  ) {
    super(settings);
    this.element.role = 'dialog';
    this.element.tabIndex = -1;
    if (settings.glass) this.element.ariaModal = 'true';
  }

  /** What was open in one session is no business of the next. */
  static hideAll(): void {
    for (const popup of [...this.open]) popup.hide();
  }

  override show(): void {
    if (this.isShowing) return;
    this.focusBefore = document.activeElement;
    super.show();
    DialogPopup.open.add(this);
    document.addEventListener('keydown', this.onKey);
    document.addEventListener('click', this.onClick, true);
    if (!this.element.contains(document.activeElement)) this.element.focus({ preventScroll: true });
  }

  override hide(): void {
    if (!this.isShowing) return;
    const hadFocus = this.element.contains(document.activeElement);
    DialogPopup.open.delete(this);
    document.removeEventListener('keydown', this.onKey);
    document.removeEventListener('click', this.onClick, true);
    super.hide();
    if (hadFocus) (this.focusBefore as HTMLElement | null)?.focus({ preventScroll: true });
  }

  private readonly onKey = (event: KeyboardEvent) => {
    // Of several popups, and of what they open in their turn, only the one with the focus answers.
    if (event.defaultPrevented || !this.element.contains(event.target as Node)) return;
    if (event.key === 'Escape') this.hide();
    if (event.key !== 'Tab') return;
    const stops = [...this.element.querySelectorAll<HTMLElement>(focusable)].filter(
      (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
    );
    const last = stops.at(event.shiftKey ? 0 : -1);
    if (last && event.target !== last && !(event.shiftKey && event.target === this.element)) return;
    event.preventDefault();
    stops.at(event.shiftKey ? -1 : 0)?.focus();
  };

  private readonly onClick = (event: MouseEvent) => {
    // What follows in the page was opened later, from this popup or over it.
    const later = this.element.compareDocumentPosition(event.target as Node) & Node.DOCUMENT_POSITION_FOLLOWING;
    if (this.autoHide && !later && event.target !== this.element) this.hide();
  };
}

/** The app's popup. Without a close button it hides on a click anywhere else. */
export class VeltoPopupPanel extends DialogPopup {
  /** Holds the close button and the content; callers add their own styles. */
  readonly container: HTMLElement;
  private readonly content: Slot;

  constructor(closeButton = false, gradient = false, extraStyle = '', glass = false) {
    super({ style: 'poupPanel', glass: glass ? 'bgGlass' : undefined }, !closeButton);
    const style = gradient || extraStyle ? `bubbleBox-grad ${extraStyle}` : 'bubbleBox-no-grad';
    const panel = this.add(new Panel(h('div', { id: 'veltopopupPnl-container', class: style })));
    this.container = panel.element;
    if (closeButton) this.container.append(this.createCloseButton());
    this.content = panel.add(new Slot(h('div')));
  }

  setContent(part: WidgetLike): void {
    this.content.put(part);
  }

  hideGlass(): void {
    if (this.glass) this.glass.hidden = true;
  }

  private createCloseButton(): HTMLElement {
    const hide = () => this.hide();
    return h(
      'button',
      { type: 'button', id: 'veltopopUpPnl-close', class: 'close', 'aria-label': 'Close', onclick: hide },
      'x',
    );
  }
}

/** The bubble of the sign-in screens. */
export class BubblePopupPanel extends VeltoPopupPanel {
  constructor(closeButton = false) {
    super(closeButton, false, '', true);
    this.container.className = 'passwordBubbleBox top';
  }
}
