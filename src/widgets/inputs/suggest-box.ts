import { h, Widget } from '../../kit/index.ts';
import { VirtualList } from './virtual-list.ts';

/** Source of the options that a suggest box offers. */
export interface SuggestSource<T> {
  /** Runs with every change of the text. An answer to a text that is no longer there is thrown away. */
  find(typed: string, signal: AbortSignal): readonly T[] | Promise<readonly T[]>;
  draw(option: T): (Node | string)[];
  pick(option: T): void;
  /** Characters that must be typed first. */
  minLength?: number;
  /** Enter picks the option when only one is left, instead of keeping the typed text. */
  isOneMeant?: boolean;
  /** Enter leads on at once, as Tab does; the form finds out which option a typed text means. */
  leadsOn?: boolean;
  /** Shown when there are no options; with the empty text the list closes instead. */
  nothing?: string;
}

/** How many rows are visible. The cut-off last one shows that the list goes on. */
const most = 5.2;
/** After so many milliseconds "Searching…" appears. */
const patience = 700;
let boxes = 0;

/** Offers options under a text box while the user types. */
export class SuggestBox<T> extends Widget<HTMLDivElement> {
  private readonly list: VirtualList<T>;
  private readonly note = h('p', { role: 'status' });
  private readonly id = `suggestions${++boxes}`;
  private active = -1;
  private asked = new AbortController();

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
    this.listen(window, 'scroll', (event) => this.follow(event), { capture: true, passive: true });
    this.listen(window.visualViewport ?? window, 'resize', () => this.place());
    this.onDispose(() => this.asked.abort());
    this.showState();
  }

  get isOpen(): boolean {
    return this.element.matches(':popover-open');
  }

  private get minLength(): number {
    return this.source.minLength ?? 1;
  }

  async suggest(typed = this.box.value.trim()): Promise<void> {
    this.asked.abort();
    const { signal } = (this.asked = new AbortController());
    if (this.box.readOnly || typed.length < this.minLength) return this.hide();
    const slow = setTimeout(() => signal.aborted || this.show([], 'Searching…'), patience);
    try {
      const options = await this.source.find(typed, signal);
      if (!signal.aborted) this.show(options, options.length ? '' : (this.source.nothing ?? 'Nothing found'));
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
    this.place();
    // The list has its final height only now, and may have room for more rows.
    this.list.update(options);
    this.activate(-1);
  }

  hide(): void {
    this.asked.abort();
    if (this.isOpen) this.element.hidePopover();
    this.activate(-1);
  }

  private showState(): void {
    this.box.setAttribute('aria-expanded', String(this.isOpen));
    if (this.active < 0) this.box.removeAttribute('aria-activedescendant');
    else this.box.setAttribute('aria-activedescendant', `${this.id}.${this.active}`);
  }

  private follow({ target }: Event): void {
    if (!this.element.contains(target as Node)) this.place();
  }

  /** Under the box, or above it where a keyboard leaves no room; away while a bar covers the box. */
  private place(): void {
    if (!this.isOpen) return;
    const { left, top, bottom, width } = this.box.getBoundingClientRect();
    const { offsetTop = 0, height = window.innerHeight } = window.visualViewport ?? {};
    const [over, under] = [top - offsetTop, offsetTop + height - bottom];
    const { rowHeight, items } = this.list;
    const wanted = Math.min(most, items.length) * rowHeight;
    const isOver = under < Math.max(wanted, rowHeight) && under < over;
    this.list.element.style.height = `${Math.min(wanted, isOver ? over : under)}px`;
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
    const isOnly = this.source.isOneMeant && event.key === 'Enter' && length === 1;
    const option = items[isOnly ? 0 : this.active];
    const leadsOn = event.key === 'Tab' || (event.key === 'Enter' && this.source.leadsOn);
    if (event.key === 'ArrowDown' && !this.isOpen) void this.suggest();
    else if (!this.isOpen) return;
    // An open list would take the focus: browsers let Tab reach what scrolls.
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
