import { busyStack, equalsIgnoreCase } from '../base/index.ts';
import { h } from './elements.ts';
import { Popup } from './popup.ts';
import { Panel, widgetOf, type WidgetLike } from './widget.ts';

/** Tells that the app is busy, over a glass that keeps fingers and keys off the page. */
export class LoadingPopup extends Popup {
  private readonly message = h('div', { class: 'busyIndicatorMessage' }, 'Loading');

  constructor(zIndex: number, container = 'loadingPanelContainer', icon = 'newLoadingPnl') {
    super({ style: 'loadingPnl', glass: 'backgroundGlass', zIndex });
    this.element.role = 'status';
    this.element.append(h('div', { class: container }, h('div', { class: icon }), this.message));
  }

  setMessage(text: string): void {
    this.message.textContent = text;
  }

  override show(): void {
    super.show();
    document.addEventListener('keydown', this.onKey, true);
  }

  /** The next time it begins with "Loading" again. */
  override hide(): void {
    super.hide();
    document.removeEventListener('keydown', this.onKey, true);
    this.setMessage('Loading');
  }

  /** Typing in a field may go on; nothing else is set off. */
  private readonly onKey = (event: KeyboardEvent) => {
    const target = event.target as Element;
    const typing = event.key !== 'Enter' && target.matches('input, textarea, [contenteditable]');
    if (typing || event.key === 'Tab' || this.element.contains(target) || target.closest('dialog')) return;
    event.preventDefault();
    event.stopPropagation();
  };
}

export class VeltoBrowserLoading extends LoadingPopup {
  /** Shows the indicator in its place, instead of over the page. */
  host: HTMLElement | null = null;

  constructor() {
    super(10, 'busyIndicatorContainer', 'loadIcon');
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
    super(10);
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
  get busyPopup(): Popup | null {
    return this.browser;
  }
}

/** Shows the indicator of the busy stack. */
export function showBusyStack(): void {
  const popup = new LoadingPopup(100_000);
  busyStack.events.on('change', ({ size, info }) => {
    if (size > 0) popup.show();
    else popup.hide();
    popup.setMessage(info);
  });
}

let shows = 0;

/** The toolbox's own way to the same indicator: a hide too many takes nobody else's away. */
export function showLoadingPopup(busy: boolean): void {
  if (busy) {
    shows++;
    busyStack.push();
  } else if (shows > 0) {
    shows--;
    busyStack.pop();
  }
}
