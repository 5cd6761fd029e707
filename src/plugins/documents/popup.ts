import { DialogPopup, h, icon, keepFingersOff, Slot, type Widget } from '../../kit/index.ts';
import { mdiFullscreen, mdiFullscreenExit } from '@mdi/js';
import type { Surroundings } from '../core/index.ts';
import './documents.css';

export interface HeaderButton {
  text: string;
  /** Whether the button has no tick, because it does not finish anything. */
  isPlain?: boolean;
  run(): void;
}

/** A page of the popup, which shows one at a time. */
export interface PopupPage extends Widget {
  readonly title: string;
  /** Leads back, or out. The device's way back and Escape do the same. */
  readonly back: HeaderButton;
  readonly done: HeaderButton | null;
}

/** Two taps on the title within this time change the popup's size. */
const doubleTap = 600;

/** The popup of all document screens: a header with the way back, a title and what ends the work, and one page. */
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
  private readonly place: Slot;
  private page: PopupPage | null = null;
  private lastTap = -Infinity;

  constructor(
    private readonly surroundings: Surroundings,
    /** Whether the host shows the popup itself. */
    private readonly isShownByHost = false,
  ) {
    super({ style: 'contentPluginPopup', glass: 'contentPluginPopupGlass' }, false);
    this.header.append(this.backButton, this.heading, this.sizeButton, this.doneButton);
    this.place = new Slot(h('div', { class: 'fileAttachmentContent', id: 'vpnlContent' }));
    this.element.append(h('div', { class: 'contentInsidePopup' }, this.header, this.place.element));
    this.onDispose(() => this.place.dispose());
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
    this.events.on('hide', () => surroundings.lendHeaderBar(null));
  }

  private createButton(style: string, id: string, find: () => HeaderButton | null | undefined): HTMLButtonElement {
    return h('button', { type: 'button', class: style, id, onclick: () => find()?.run() });
  }

  /** The page before stays alive until the popup goes: it may come back. */
  open(page: PopupPage): void {
    // The second tap of a double tap is not meant for the page that has come meanwhile.
    if (page !== this.page) keepFingersOff([this.backButton, this.doneButton, this.place.element]);
    this.page = page;
    this.place.put(page);
    this.refresh();
    if (!this.isShownByHost) this.show();
  }

  /** Draws the header again, after a change of the page's title or buttons. */
  refresh(): void {
    const { page } = this;
    if (!page) return;
    this.heading.textContent = page.title;
    this.backButton.textContent = page.back.text;
    const done = page.done?.text ?? '';
    if (done !== this.doneButton.textContent) keepFingersOff([this.doneButton]);
    this.doneButton.textContent = done;
    this.doneButton.classList.toggle('empty', !page.done);
    this.doneButton.classList.toggle('plain', page.done?.isPlain === true);
    this.doneButton.disabled = !page.done;
    const parts = { left: this.backButton, title: page.title, right: this.doneButton };
    this.header.hidden = this.surroundings.lendHeaderBar(parts);
  }

  toggleSize(large = !this.element.classList.contains('maximised')): void {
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
