import { busyStack, equalsIgnoreCase } from '../base/index.ts';
import { h } from './elements.ts';
import { getWorkplace, popupNews } from './popup.ts';
import { Panel, widgetOf, type WidgetLike } from './widget.ts';

/** The busy indicator. Its glass blocks touches and keys for everything below it. */
export class LoadingPopup extends Panel {
  private readonly message = h('div', { class: 'busyIndicatorMessage' }, 'Loading');
  private readonly glass = h('div', { class: 'busy-glass backgroundGlass', popover: 'manual' });
  private following: (() => void)[] = [];

  constructor(container = 'loadingPanelContainer', icon = 'newLoadingPnl') {
    super(h('div', { class: 'loadingPnl', role: 'status' }));
    this.element.append(h('div', { class: container }, h('div', { class: icon }), this.message));
  }

  get isShowing(): boolean {
    return this.glass.isConnected;
  }

  setMessage(text: string): void {
    this.message.textContent = text;
  }

  show(): void {
    if (this.isShowing) return;
    this.glass.append(this.element);
    this.place();
    this.following = (['show', 'hide'] as const).map((news) => popupNews.on(news, () => this.place()));
    document.addEventListener('keydown', this.onKey, true);
  }

  /** At the next `show` the message is "Loading" again. */
  hide(): void {
    for (const stop of this.following.splice(0)) stop();
    this.glass.remove();
    document.removeEventListener('keydown', this.onKey, true);
    this.setMessage('Loading');
  }

  /**
   * Puts the glass over the dialog that opened last. It is no dialog itself: that would take the focus away from the
   * field in which the user is typing.
   */
  private place(): void {
    getWorkplace().append(this.glass);
    this.glass.showPopover();
  }

  /** The user may go on typing in a field; all other keys are blocked. */
  private readonly onKey = (event: KeyboardEvent) => {
    const target = event.target as Element;
    const typing = event.key !== 'Enter' && target.matches('input, textarea, [contenteditable]');
    if (typing || event.key === 'Tab' || this.element.contains(target) || target.closest('#customAlertBox')) return;
    event.preventDefault();
    event.stopPropagation();
  };
}

export class VeltoBrowserLoading extends LoadingPopup {
  /** The indicator shows inside this element; without one it lies over the page. */
  host: HTMLElement | null = null;

  constructor() {
    super('busyIndicatorContainer', 'loadIcon');
  }

  showBusy(busy: boolean): void {
    if (this.host) this.host.replaceChildren(...(busy ? [this.element] : []));
    else if (busy) this.show();
    if (!busy) this.hide();
  }
}

export class VeltoMobileLoading extends LoadingPopup {
  private readonly extras = this.add(new Panel(h('div', { class: 'loading-extras' })));
  private readonly progress = h('progress', { max: 100, hidden: true });

  constructor() {
    super();
    this.element.append(this.progress);
  }

  showLoading(busy: boolean): void {
    if (busy) this.show();
    else this.hide();
  }

  /** In percent; null takes the bar away. */
  setProgress(percent: number | null): void {
    this.progress.hidden = percent === null;
    this.progress.value = percent ?? 0;
  }

  addExtra(part: WidgetLike): void {
    this.extras.add(widgetOf(part));
  }
  clearExtras(): void {
    this.extras.clear();
  }
}

/** One for the page: whoever asks first chooses between the phone's indicator "M" and the browser's "B". */
export class VeltoLoadingPanel {
  private static instance: VeltoLoadingPanel | undefined;
  static getInstance(mode: string): VeltoLoadingPanel {
    return (this.instance ??= new VeltoLoadingPanel(mode));
  }

  private readonly mobile: VeltoMobileLoading | null;
  private readonly browser: VeltoBrowserLoading | null;

  private constructor(mode: string) {
    this.mobile = equalsIgnoreCase(mode, 'M') ? new VeltoMobileLoading() : null;
    this.browser = equalsIgnoreCase(mode, 'B') ? new VeltoBrowserLoading() : null;
  }

  showLoading(busy: boolean): void {
    this.mobile?.showLoading(busy);
    this.browser?.showBusy(busy);
  }
  setMessage(text: string): void {
    (this.mobile ?? this.browser)?.setMessage(text);
  }
  /** What the user can do instead of waiting: "Move On", "Sync Later". */
  addExtra(part: WidgetLike): void {
    this.mobile?.addExtra(part);
  }
  clearExtras(): void {
    this.mobile?.clearExtras();
  }
  setHost(host: HTMLElement | null): void {
    if (this.browser) this.browser.host = host;
  }
  get busyPopup(): LoadingPopup | null {
    return this.browser;
  }
}

/** Shows the indicator of the busy stack. */
export function showBusyStack(): void {
  const popup = new LoadingPopup();
  busyStack.events.on('change', ({ size, info }) => {
    if (size > 0) popup.show();
    else popup.hide();
    popup.setMessage(info);
  });
}

let shows = 0;

/** Shows and hides the same indicator for callers without `whileBusy`. One call too many to hide it does no harm. */
export function showLoadingPopup(busy: boolean): void {
  if (busy) {
    shows++;
    busyStack.push();
  } else if (shows > 0) {
    shows--;
    busyStack.pop();
  }
}
