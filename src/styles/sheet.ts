/** One style sheet of the app. It goes into the page once, when it is first asked for, and stays. */
export class SheetResource {
  private arrival: Promise<void> | undefined;

  constructor(readonly address: string) {}

  /** True when this call put the sheet into the page. A sheet that could not be loaded may be asked for again. */
  async ensureInjected(): Promise<boolean> {
    const first = !this.arrival;
    this.arrival ??= this.inject();
    await this.arrival;
    return first;
  }

  /**
   * The link stands in the page at once, so sheets load side by side and still win in the order they were asked for.
   * They stand before all other styles: what a widget says of its own layout wins over them.
   */
  private inject(): Promise<void> {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = this.address;
    link.dataset.sheet = '';
    const arrival = new Promise<void>((resolve, reject) => {
      link.onload = () => resolve();
      link.onerror = () => {
        link.remove();
        this.arrival = undefined;
        reject(new Error(`The style sheet ${this.address} could not be loaded.`));
      };
    });
    const before = [...document.head.querySelectorAll('link[data-sheet]')].at(-1);
    if (before) before.after(link);
    else document.head.prepend(link);
    return arrival;
  }
}
