import { DialogPopup, getWorkplace, h, icon, keepFingersOff, Slot, type Widget } from '../../kit/index.ts';
import { mdiFullscreen, mdiFullscreenExit } from '@mdi/js';
import type { Surroundings } from '../core/index.ts';
import './documents.css';

export interface HeaderButton {
  text: string;
  /** Further style class, for instance "plain" for a button without a tick, because it does not finish anything. */
  style?: string;
  /** Whether the button closes the popup. */
  closesPopup?: boolean;
  run(): void;
}

/** A page of the popup, which shows one at a time. */
export interface PopupPage extends Widget {
  readonly title: string;
  /** Leads to the previous page or closes the popup. The device's Back and the Escape key do the same. */
  readonly back: HeaderButton;
  readonly done: HeaderButton | null;
}

/** Two taps on the title within this time, in milliseconds, change the popup's size. */
const doubleTap = 600;

/** The popup of all document screens: one page at a time, below a header with Back, the page's title and Done. */
export class DocumentPopup extends DialogPopup {
  private readonly backButton = this.createButton(
    'cBackButton icon-back',
    'ContentPlugin_initUI_Back',
    () => this.page?.back,
  );
  private readonly doneButton = this.createButton(
    'doneButton icon-tick',
    'ContentPlugin_initUI_Done',
    () => this.page?.done,
  );
  private readonly heading = h('h2', { class: 'contentPopupTitle', id: 'ContentPlugin_initUI_PopUpTitle' });
  private readonly sizeButton = h('button', { type: 'button', class: 'maxMinIcon' });
  private readonly header = h('div', { class: 'contentPluginHeader', id: 'mainOptionsPanel' });
  private readonly pageSlot: Slot;
  private page: PopupPage | null = null;
  private lastTap = -Infinity;

  constructor(
    private readonly surroundings: Surroundings,
    /** Whether the host shows the popup itself. */
    private readonly isShownByHost = false,
  ) {
    super({ style: 'contentPluginPopup', glass: 'contentPluginPopupGlass' }, false);
    this.element.classList.toggle('smallPopup', this.opensSmall);
    this.header.append(this.backButton, this.heading, this.sizeButton, this.doneButton);
    this.pageSlot = new Slot(h('div', { class: 'fileAttachmentContent', id: 'vpnlContent' }));
    this.element.append(h('div', { class: 'contentInsidePopup' }, this.header, this.pageSlot.element));
    this.onDispose(() => this.pageSlot.dispose());
    this.element.setAttribute('aria-labelledby', this.heading.id);
    this.listen(this.sizeButton, 'click', () => this.toggleSize());
    this.listen(this.heading, 'click', ({ timeStamp }) => this.tapTitle(timeStamp));
    // Escape runs the page's Back before the popup hides, because the page may need to ask the user.
    this.listen(
      this.element,
      'cancel',
      (event) => {
        if (event.target !== this.element) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        this.page?.back.run();
      },
      { capture: true },
    );
    this.toggleSize(false);
    this.events.on('hide', () => surroundings.showInShellBar(null));
  }

  private createButton(
    style: string,
    id: string,
    findAction: () => HeaderButton | null | undefined,
  ): HTMLButtonElement {
    return h('button', { type: 'button', class: style, id, onclick: () => findAction()?.run() });
  }

  get opensSmall(): boolean {
    return this.surroundings.viewerRules?.opensSmall === true;
  }

  /** Shows a page. The previous one is not disposed before the popup is, because it may be opened again. */
  open(page: PopupPage): void {
    // The second tap of a double tap is not meant for the page that has come meanwhile.
    if (page !== this.page) keepFingersOff([this.backButton, this.doneButton, this.pageSlot.element]);
    this.page = page;
    this.pageSlot.put(page);
    this.refresh();
    if (!this.isShownByHost) this.show();
  }

  /** Draws the header again, after a change of the page's title or buttons. */
  refresh(): void {
    const { page } = this;
    if (!page) return;
    this.heading.textContent = page.title;
    const isCross = page.back.closesPopup === true && this.surroundings.viewerRules?.hasCross === true;
    this.backButton.className = isCross ? 'close-button' : 'cBackButton icon-back';
    this.backButton.ariaLabel = isCross ? 'Close' : null;
    this.backButton.textContent = isCross ? 'X' : page.back.text;
    const done = page.done?.text ?? '';
    if (done !== this.doneButton.textContent) keepFingersOff([this.doneButton]);
    this.doneButton.textContent = done;
    this.doneButton.className = `doneButton icon-tick ${page.done ? (page.done.style ?? '') : 'empty'}`;
    this.doneButton.disabled = !page.done;
    const parts = { left: this.backButton, title: page.title, right: this.doneButton };
    this.header.hidden = this.surroundings.showInShellBar(parts);
  }

  /**
   * Calls `onPress` for keys that are pressed in the popup, and also while nothing has the focus, as after a click on a
   * picture. Returns a function that stops this.
   */
  onKey(onPress: (event: KeyboardEvent) => void): () => void {
    const listen = (event: KeyboardEvent) => {
      const isUnfocused = event.target === document.body && getWorkplace() === this.element;
      if (isUnfocused || this.element.contains(event.target as Node)) onPress(event);
    };
    document.addEventListener('keydown', listen);
    return () => document.removeEventListener('keydown', listen);
  }

  get isLarge(): boolean {
    return this.element.classList.contains('maximised');
  }

  toggleSize(large = !this.isLarge): void {
    this.element.classList.toggle('maximised', large);
    this.sizeButton.replaceChildren(icon(large ? mdiFullscreenExit : mdiFullscreen));
    this.sizeButton.ariaLabel = large ? 'Smaller' : 'Larger';
  }

  private tapTitle(now: number): void {
    const isSecond = now - this.lastTap < doubleTap;
    this.lastTap = isSecond ? -Infinity : now;
    if (isSecond) this.toggleSize();
  }
}
