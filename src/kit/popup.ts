import { Events, getWorkplace, onPressOutside, popupNews } from '../base/index.ts';
import { createCloseButton, h } from './elements.ts';
import './kit.css';
import { Panel, Slot, type WidgetLike } from './widget.ts';

export { getWorkplace, popupNews } from '../base/index.ts';

export interface PopupSettings {
  /** Style classes of the popup. */
  style?: string;
  /** With a glass the page is dimmed and blocked. Style sheets find its name in `data-glass`. */
  glass?: string;
}

/**
 * A part that floats over the page, in its middle by default. Popups that open later lie above it. It is disposed when
 * it hides.
 */
export class Popup extends Panel<HTMLDialogElement> {
  readonly events = new Events<{ hide: Popup }>();
  /** The popup may show again after it has hidden. Its owner disposes it. */
  isReused = false;
  private focusBefore: Element | null = null;

  constructor(
    { style = '', glass }: PopupSettings = {},
    private readonly isModal = Boolean(glass),
  ) {
    super(h('dialog', { class: `floating ${style}`, 'data-glass': glass, popover: !isModal && 'manual' }));
    // Escape and the device's Back. A file field inside the popup has a "cancel" event of its own.
    this.element.addEventListener('cancel', (event) => {
      if (event.target !== this.element) return;
      event.preventDefault();
      this.cancel();
    });
    this.element.addEventListener('close', () => this.element.open || this.hide());
    // The browser handles focus and keys of a modal dialog.
    if (isModal) return;
    this.element.tabIndex = -1;
    this.element.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      this.hide();
    });
  }

  get isShowing(): boolean {
    return this.element.isConnected;
  }

  /** Called when the user wants to close the popup. */
  protected cancel(): void {
    this.hide();
  }

  show(): void {
    if (this.isShowing) return;
    if (this.isModal) {
      document.body.append(this.element);
      this.element.showModal();
    } else {
      this.focusBefore = document.activeElement;
      getWorkplace().append(this.element);
      this.element.showPopover();
      this.element.focus({ preventScroll: true });
    }
    popupNews.emit('show', this);
  }

  hide(): void {
    if (!this.isShowing) return;
    const hadFocus = this.element.contains(document.activeElement);
    if (this.isModal) this.element.close();
    this.element.remove();
    if (hadFocus) (this.focusBefore as HTMLElement | null)?.focus({ preventScroll: true });
    popupNews.emit('hide', this);
    this.events.emit('hide', this);
    if (!this.isReused) this.dispose();
  }

  /** Puts the popup at a point of the window, and moves it as far as needed to be wholly visible. */
  placeAt(left: number, top: number): void {
    this.show();
    const { clientWidth, clientHeight } = document.documentElement;
    const { offsetWidth, offsetHeight, style } = this.element;
    style.margin = '0';
    style.left = `${Math.max(0, Math.min(left, clientWidth - offsetWidth - 8))}px`;
    style.top = `${Math.max(0, Math.min(top, clientHeight - offsetHeight - 8))}px`;
  }

  /** Puts the popup under an element, or above it where there is no room. */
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

/** A popup that closes when the session ends. */
export class DialogPopup extends Popup {
  private static readonly open = new Set<DialogPopup>();

  /** With `autoHide` a click outside the popup closes it, and has no other effect. */
  constructor(settings: PopupSettings, autoHide: boolean) {
    super(settings, autoHide || Boolean(settings.glass));
    if (autoHide) onPressOutside(this.element, () => this.hide());
  }

  static hideAll(): void {
    for (const popup of [...this.open]) popup.hide();
  }

  override show(): void {
    super.show();
    DialogPopup.open.add(this);
  }

  override hide(): void {
    DialogPopup.open.delete(this);
    super.hide();
  }
}

/**
 * The app's popup. Without a close button it hides on a click anywhere else. With `gradient` or a style of its own it
 * looks like a speech bubble; with `glass` it dims the page.
 */
export class VeltoPopupPanel extends DialogPopup {
  /** Holds the close button and the content; callers add their own styles. */
  readonly container: HTMLElement;
  private readonly content: Slot;

  constructor(closeButton = false, gradient = false, extraStyle = '', glass = false) {
    super({ style: 'poupPanel', glass: glass ? 'bgGlass' : undefined }, !closeButton);
    const style = gradient || extraStyle ? `bubbleBox-grad ${extraStyle}` : 'bubbleBox-no-grad';
    const panel = this.add(new Panel(h('div', { id: 'veltopopupPnl-container', class: style })));
    this.container = panel.element;
    if (closeButton) this.container.append(createCloseButton(() => this.hide(), { id: 'veltopopUpPnl-close' }));
    this.content = panel.add(new Slot(h('div')));
  }

  setContent(part: WidgetLike): void {
    this.content.put(part);
  }

  /** Stops dimming the page. */
  hideGlass(): void {
    delete this.element.dataset.glass;
  }
}

/** The bubble of the sign-in screens. */
export class BubblePopupPanel extends VeltoPopupPanel {
  constructor(closeButton = false) {
    super(closeButton, false, '', true);
    this.container.className = 'passwordBubbleBox top';
  }
}
