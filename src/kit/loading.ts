import { busyStack } from '../base/index.ts';
import { h } from './elements.ts';
import { getWorkplace, popupNews } from './popup.ts';

/** The page's only busy indicator. Its glass blocks touches and keys for everything below it. */
class BusyIndicator {
  private readonly message = h('div', { class: 'busyIndicatorMessage' });
  private readonly options = h('div', { class: 'loading-extras' });
  private readonly element = h(
    'div',
    { class: 'loadingPnl', role: 'status' },
    h('div', { class: 'loadingPanelContainer' }, h('div', { class: 'newLoadingPnl' }), this.message, this.options),
  );
  private readonly glass = h('div', { class: 'busy-glass backgroundGlass', popover: 'manual' }, this.element);
  private stopFollowing: (() => void)[] = [];

  constructor() {
    busyStack.events.on('change', () => this.draw());
  }

  private draw(): void {
    const { size, info, waysOut } = busyStack;
    this.message.textContent = info;
    if (waysOut.join('\n') !== [...this.options.children].map(({ textContent }) => textContent).join('\n'))
      this.options.replaceChildren(...waysOut.map((title) => this.createOption(title)));
    if (size > 0) this.show();
    else this.hide();
  }

  private createOption(title: string): HTMLElement {
    const leave = () => busyStack.leave(title);
    return h('button', { type: 'button', class: 'loadingOpt', 'aria-keyshortcuts': 'Escape', onclick: leave }, title);
  }

  private show(): void {
    if (this.glass.isConnected) return;
    this.bringToFront();
    this.stopFollowing = (['show', 'hide'] as const).map((news) => popupNews.on(news, () => this.bringToFront()));
    document.addEventListener('keydown', this.onKey, true);
  }

  private hide(): void {
    for (const stop of this.stopFollowing.splice(0)) stop();
    this.glass.remove();
    document.removeEventListener('keydown', this.onKey, true);
  }

  /**
   * Puts the glass over the dialog that opened last. It is no dialog itself: that would take the focus away from the
   * field in which the user is typing.
   */
  private bringToFront(): void {
    getWorkplace().append(this.glass);
    this.glass.showPopover();
  }

  /** The user may go on typing in a field; all other keys are blocked. */
  private readonly onKey = (event: KeyboardEvent) => {
    const target = event.target as Element;
    if (target.closest('#customAlertBox')) return;
    if (event.key === 'Escape') busyStack.leave();
    const isTyping = event.key !== 'Enter' && target.matches('input, textarea, [contenteditable]');
    if (isTyping || event.key === 'Tab' || this.element.contains(target)) return;
    event.preventDefault();
    event.stopPropagation();
  };
}

let indicator: BusyIndicator | undefined;

/** Creates the busy indicator. It shows while the busy stack is not empty. */
export function showBusyStack(): void {
  indicator ??= new BusyIndicator();
}

// The names below are given from outside. They show the same indicator; the app itself calls `whileBusy`.

export class VeltoMobileLoading {
  private end: (() => void) | undefined;

  /** Shows or hides the indicator. A superfluous call does no harm. */
  showLoading(busy: boolean): void {
    this.end?.();
    this.end = busy ? busyStack.begin() : undefined;
  }
  setText(text: string): void {
    busyStack.setInfo(text);
  }
}

export class VeltoBrowserLoading extends VeltoMobileLoading {
  showBusy(busy: boolean): void {
    this.showLoading(busy);
  }
}

export class VeltoLoadingPanel extends VeltoMobileLoading {
  private static instance: VeltoLoadingPanel | undefined;

  /** Phones and browsers, modes "M" and "B", have one indicator. */
  static getInstance(_mode?: string): VeltoLoadingPanel {
    return (this.instance ??= new VeltoLoadingPanel());
  }
  setLoadingInfo(text: string): void {
    this.setText(text);
  }
}

const ends: (() => void)[] = [];

/** Shows or hides the indicator. It hides after as many calls with false as there were with true. */
export function showLoadingPopup(busy: boolean): void {
  if (busy) ends.push(busyStack.begin());
  else ends.pop()?.();
}
