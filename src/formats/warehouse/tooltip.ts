import { h, showMarkup } from '../../kit/index.ts';

const shownClass = 'tooltip-on-show';

/** Details that float beside the pointer. */
export class Tooltip {
  private readonly element = h('div', { class: 'tarvex-tooltip', role: 'tooltip', popover: 'manual' });
  private listening = new AbortController();
  /** Called when the page scrolls, because the place of the tip may have moved. */
  scrolled = (): void => this.hide();

  isAttach(): boolean {
    return this.element.isConnected;
  }

  attach(): void {
    // An open dialog hides everything outside it, so the tip must stand inside.
    ([...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body).append(this.element);
    this.element.showPopover();
    this.listening = new AbortController();
    window.addEventListener('scroll', () => this.scrolled(), { capture: true, signal: this.listening.signal });
  }
  dettach(): void {
    this.listening.abort();
    this.element.classList.remove(shownClass);
    this.element.remove();
  }

  /** Shows markup from the server, after it has passed the sanitiser. */
  setHTML(markup: string): Promise<void> {
    const content = h('div', { class: 'info-container' });
    this.element.replaceChildren(content);
    return showMarkup(content, markup);
  }
  setText(markup: string): void {
    this.element.textContent = new DOMParser().parseFromString(markup, 'text/html').body.textContent;
  }

  show(x: number, y: number): void {
    if (!this.isAttach()) this.attach();
    this.element.classList.add(shownClass);
    this.update(x, y);
  }

  /** Moves the tip beside a point of the window: to its left if the point lies in the right half, else to its right. */
  update(x: number, y: number): void {
    const { offsetWidth, offsetHeight, style } = this.element;
    const isRight = x > document.body.clientWidth / 2;
    style.left = `${Math.max(0, (isRight ? x - offsetWidth - 15 : x) + 10)}px`;
    style.top = `${Math.max(0, y - offsetHeight / 2.5)}px`;
  }

  hide(): void {
    if (this.isAttach()) this.dettach();
  }
}
