import { h, Panel, type Widget } from '../../kit/index.ts';

/** Number of items that are drawn together. */
const most = 25;
/** Assumed height, in pixels, of an item that was not drawn yet. */
let usual = 72;

class Chunk<T> extends Panel<HTMLUListElement> {
  private isDrawn = false;

  constructor(
    private readonly items: readonly T[],
    private readonly create: (item: T) => Widget,
  ) {
    super(h('ul', { style: `min-height:${items.length * usual}px` }));
  }

  draw(): void {
    if (this.isDrawn) return;
    this.isDrawn = true;
    for (const item of this.items) this.add(this.create(item));
    this.element.style.minHeight = '';
    const height = this.element.offsetHeight / this.items.length;
    if (height > 0) usual = height;
  }
}

/** A list of any length. Items far from the screen cost neither our work nor the browser's. */
export class LongList<T> extends Panel {
  private readonly near = new Set<number>([0]);
  private readonly watch: IntersectionObserver;

  constructor(private readonly create: (item: T) => Widget) {
    super(h('div'));
    const follow = (seen: IntersectionObserverEntry[]) => {
      for (const { isIntersecting, target } of seen) {
        const index = this.children.findIndex(({ element }) => element === target);
        if (!isIntersecting) this.near.delete(index);
        else if (index >= 0) this.show(index);
      }
    };
    // Items are drawn half a screen ahead, also inside the part of the page that scrolls.
    this.watch = new IntersectionObserver(follow, {
      rootMargin: '50%',
      scrollMargin: '50%',
    } as IntersectionObserverInit);
    this.onDispose(() => this.watch.disconnect());
  }

  private show(index: number): void {
    this.near.add(index);
    (this.children[index] as Chunk<T> | undefined)?.draw();
  }

  /** Draws the items near the screen at once, so that nothing flickers. */
  setItems(items: readonly T[]): void {
    this.watch.disconnect();
    this.clear();
    for (let first = 0; first < items.length; first += most)
      this.watch.observe(this.add(new Chunk(items.slice(first, first + most), this.create)).element);
    for (const index of this.near) this.show(index);
  }

  /** Index of the item that an element belongs to; -1 for none. */
  indexOf(element: Element | null): number {
    const item = element?.closest('li') ?? null;
    const chunk = this.children.findIndex((part) => part.element === item?.parentElement);
    return chunk < 0 ? -1 : chunk * most + [...this.children[chunk]!.element.children].indexOf(item!);
  }

  /** The element of an item, drawn. */
  find(index: number): Element | undefined {
    this.show(Math.floor(index / most));
    return this.children[Math.floor(index / most)]?.element.children[index % most];
  }
}
