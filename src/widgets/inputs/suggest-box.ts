import { h, Widget } from '../../kit/index.ts';
import { VirtualList } from './virtual-list.ts';

/** The options of a suggest box, and what it does with them. */
export interface SuggestSource<T> {
  /** Finds the options for a text, with every change of it. The signal aborts when the text has changed again. */
  find(typed: string, signal: AbortSignal): readonly T[] | Promise<readonly T[]>;
  draw(option: T): (Node | string)[];
  pick(option: T): void;
  /** Number of characters that the user must type before options are offered. */
  minLength?: number;
  /** Enter picks the option when only one is left, instead of keeping the typed text. */
  picksOnlyOption?: boolean;
  /** Enter moves on to the next field, as Tab does. The form itself finds the option that a typed text means. */
  leadsOn?: boolean;
  /** Shown when there are no options; with the empty text the list closes instead. */
  emptyText?: string;
}

/** Largest number of visible rows. The last one is cut off, to show that the list goes on. */
const visibleRows = 5.2;
/** Milliseconds after which "Searching…" appears. */
const patience = 700;
let boxCount = 0;

/** Offers options under a text box while the user types. */
export class SuggestBox<T> extends Widget<HTMLDivElement> {
  private readonly list: VirtualList<T>;
  private readonly note = h('p', { role: 'status' });
  private readonly id = `suggestions${++boxCount}`;
  private active = -1;
  private search = new AbortController();

  constructor(
    private readonly box: HTMLInputElement,
    private readonly source: SuggestSource<T>,
  ) {
    super(h('div', { class: 'velto-SuggestBoxPopup', popover: 'manual' }));
    this.list = new VirtualList<T>((option, index) => this.drawOption(option, index));
    this.list.element.classList.add('suggestPopupContent');
    Object.assign(this.list.element, { id: this.id, role: 'listbox' });
    this.element.append(this.list.element, this.note);
    // A press on an option must not take the focus out of the box.
    this.element.addEventListener('pointerdown', (event) => event.preventDefault());
    this.element.addEventListener('mousedown', (event) => event.preventDefault());
    box.parentElement!.append(this.element);
    Object.assign(box, { role: 'combobox', ariaAutoComplete: 'list', autocomplete: 'off' });
    box.setAttribute('aria-controls', this.id);
    this.listen(box, 'input', () => void this.suggest());
    this.listen(box, 'click', () => this.minLength === 0 && void this.suggest(''));
    this.listen(box, 'blur', () => this.hide());
    this.listen(box, 'keydown', (event) => this.onKey(event));
    this.listen(window, 'scroll', (event) => this.onScroll(event), { capture: true, passive: true });
    this.listen(window.visualViewport ?? window, 'resize', () => this.updatePosition());
    this.onDispose(() => this.search.abort());
    this.showState();
  }

  get isOpen(): boolean {
    return this.element.matches(':popover-open');
  }

  private get minLength(): number {
    return this.source.minLength ?? 1;
  }

  async suggest(typed = this.box.value.trim()): Promise<void> {
    this.search.abort();
    const { signal } = (this.search = new AbortController());
    if (this.box.readOnly || typed.length < this.minLength) return this.hide();
    const slow = setTimeout(() => signal.aborted || this.show([], 'Searching…'), patience);
    try {
      const options = await this.source.find(typed, signal);
      // Without a typed text, the note would only cover what stands below the box.
      const note = options.length || !typed ? '' : (this.source.emptyText ?? 'Nothing found');
      if (!signal.aborted) this.show(options, note);
    } catch {
      if (!signal.aborted) this.show([], 'The list cannot be reached now');
    } finally {
      clearTimeout(slow);
    }
  }

  private show(options: readonly T[], note: string): void {
    if (document.activeElement !== this.box) return;
    if (!options.length && !note) return this.hide();
    if (!this.isOpen) this.element.showPopover();
    this.note.textContent = note;
    this.list.items = options;
    this.updatePosition();
    // The list has its final height only now, and may have room for more rows.
    this.list.update(options);
    this.activate(-1);
  }

  hide(): void {
    this.search.abort();
    if (this.isOpen) this.element.hidePopover();
    this.activate(-1);
  }

  private showState(): void {
    this.box.setAttribute('aria-expanded', String(this.isOpen));
    if (this.active < 0) this.box.removeAttribute('aria-activedescendant');
    else this.box.setAttribute('aria-activedescendant', `${this.id}.${this.active}`);
  }

  private onScroll({ target }: Event): void {
    if (!this.element.contains(target as Node)) this.updatePosition();
  }

  /** Moves the options under the box, or above it if there is more room. They are hidden while a bar covers the box. */
  private updatePosition(): void {
    if (!this.isOpen) return;
    const { left, top, bottom, width } = this.box.getBoundingClientRect();
    const { offsetTop = 0, height = window.innerHeight } = window.visualViewport ?? {};
    const [over, under] = [top - offsetTop, offsetTop + height - bottom];
    const { rowHeight, items } = this.list;
    const neededHeight = Math.min(visibleRows, items.length) * rowHeight;
    const isOver = under < Math.max(neededHeight, rowHeight) && under < over;
    this.list.element.style.height = `${Math.min(neededHeight, isOver ? over : under)}px`;
    // The suggestions themselves may lie over the box until they have their place.
    this.element.style.visibility = 'hidden';
    const covering = document.elementFromPoint(left + width / 2, (top + bottom) / 2);
    // A narrow box, in a table for instance, has wider suggestions.
    const room = document.documentElement.clientWidth;
    const wide = Math.max(width, Math.min(280, room));
    Object.assign(this.element.style, {
      left: `${Math.min(left, room - wide)}px`,
      width: `${wide}px`,
      top: `${isOver ? top - this.element.offsetHeight : bottom}px`,
      visibility: covering === this.box ? 'visible' : 'hidden',
    });
  }

  private drawOption(option: T, index: number): HTMLElement {
    const selected = index === this.active;
    return h(
      'div',
      {
        id: `${this.id}.${index}`,
        class: selected ? 'item item-selected' : 'item',
        role: 'option',
        'aria-selected': String(selected),
        'aria-posinset': index + 1,
        'aria-setsize': this.list.items.length,
        onclick: () => this.pick(option),
      },
      ...this.source.draw(option),
    );
  }

  private pick(option: T): void {
    this.source.pick(option);
    this.hide();
  }

  private activate(index: number): void {
    if (index !== this.active) {
      this.active = index;
      this.list.redraw();
      if (index >= 0) this.list.scrollTo(index);
    }
    this.showState();
  }

  private onKey(event: KeyboardEvent): void {
    // Leave the page's shortcuts alone.
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const { items } = this.list;
    const { length } = items;
    const isOnly = this.source.picksOnlyOption && event.key === 'Enter' && length === 1;
    const option = items[isOnly ? 0 : this.active];
    const leadsOn = event.key === 'Tab' || (event.key === 'Enter' && this.source.leadsOn);
    if (event.key === 'ArrowDown' && !this.isOpen) void this.suggest();
    else if (!this.isOpen) return;
    // The list closes first. Otherwise Tab would move the focus into it, as into everything that scrolls.
    else if (leadsOn) return option ? this.pick(option) : this.hide();
    else if (event.key === 'ArrowDown') this.activate(Math.min(this.active + 1, length - 1));
    else if (event.key === 'ArrowUp') this.activate(Math.max(this.active - 1, -1));
    else if (event.key === 'Enter' && option) this.pick(option);
    else if (event.key === 'Escape') this.hide();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
}
