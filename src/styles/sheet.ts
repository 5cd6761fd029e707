/** One style sheet of the app. It goes into the page once, when it is first asked for, and stays. */
export class SheetResource {
  private arrival: Promise<void> | undefined;
  private link: HTMLLinkElement | undefined;
  private rests = false;

  constructor(readonly address: string) {}

  /** Switches the sheet off without taking it out of the page. */
  set isResting(rests: boolean) {
    this.rests = rests;
    if (this.link) this.link.media = rests ? 'not all' : '';
  }

  /** True when this call put the sheet into the page. A sheet that could not be loaded may be asked for again. */
  async ensureInjected(): Promise<boolean> {
    const first = !this.arrival;
    this.arrival ??= this.inject();
    await this.arrival;
    return first;
  }

  /**
   * Puts the link into the page at once, so that sheets load side by side and still win in the order in which they were
   * asked for. The links stand before all other styles, so that a widget's own styles win over them.
   */
  private async inject(): Promise<void> {
    let link = this.createLink();
    const before = [...document.head.querySelectorAll('link[data-sheet]')].at(-1);
    if (before) before.after(link);
    else document.head.prepend(link);
    try {
      // The app is of no use without its sheets. If the line has dropped for a moment, the sheet gets a second try in
      // the same place.
      await loaded(link).catch(() => {
        const again = this.createLink();
        link.replaceWith(again);
        link = again;
        return loaded(again);
      });
    } catch {
      link.remove();
      this.arrival = undefined;
      throw new Error(`Unable to preload the style sheet ${this.address}`);
    }
  }

  private createLink(): HTMLLinkElement {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = this.address;
    link.dataset.sheet = '';
    this.link = link;
    this.isResting = this.rests;
    return link;
  }
}

const loaded = (link: HTMLLinkElement) =>
  new Promise((resolve, reject) => {
    link.onload = resolve;
    link.onerror = reject;
  });
