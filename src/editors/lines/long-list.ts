import { h, Panel, type Widget } from '../../kit/index.ts';
import { observeNearScreen } from './near-screen.ts';

/** Number of items that are drawn together. */
const chunkSize = 25;
/** Assumed height, in pixels, of an item that was not drawn yet. */
let usualHeight = 72;

class Chunk<T> extends Panel<HTMLUListElement> {
  private isDrawn = false;

  constructor(
    private readonly items: readonly T[],
    private readonly create: (item: T) => Widget,
  ) {
    super(h('ul', { style: `min-height:${items.length * usualHeight}px` }));
  }

  draw(): void {
    if (this.isDrawn) return;
    this.isDrawn = true;
    for (const item of this.items) this.add(this.create(item));
    this.element.style.minHeight = '';
    const height = this.element.offsetHeight / this.items.length;
    if (height > 0) usualHeight = height;
  }
}

/**
 * A list of any length. Items far from the screen are not drawn, so that a long list opens as fast as a short one. Each
 * change replaces all items, so they must not keep anything that the user enters.
 */
export class LongList<T> extends Panel {
  private readonly nearChunks = new Set<number>([0]);
  private readonly observer: IntersectionObserver;

  constructor(private readonly create: (item: T) => Widget) {
    super(h('div'));
    this.observer = observeNearScreen((target, isNear) => {
      const index = this.children.findIndex(({ element }) => element === target);
      if (!isNear) this.nearChunks.delete(index);
      else if (index >= 0) this.show(index);
    });
    this.onDispose(() => this.observer.disconnect());
  }

  private show(index: number): void {
    this.nearChunks.add(index);
    (this.children[index] as Chunk<T> | undefined)?.draw();
  }

  /** Draws the items near the screen at once, so that nothing flickers. */
  setItems(items: readonly T[]): void {
    this.observer.disconnect();
    this.clear();
    for (let first = 0; first < items.length; first += chunkSize)
      this.observer.observe(this.add(new Chunk(items.slice(first, first + chunkSize), this.create)).element);
    for (const index of this.nearChunks) this.show(index);
  }

  /** Index of the item that an element belongs to; -1 for none. */
  indexOf(element: Element | null): number {
    const item = element?.closest('li') ?? null;
    const chunk = this.children.findIndex((part) => part.element === item?.parentElement);
    return chunk < 0 ? -1 : chunk * chunkSize + [...this.children[chunk]!.element.children].indexOf(item!);
  }

  /** The element of an item, drawn. */
  find(index: number): Element | undefined {
    this.show(Math.floor(index / chunkSize));
    return this.children[Math.floor(index / chunkSize)]?.element.children[index % chunkSize];
  }
}
