type EventMap = GlobalEventHandlersEventMap & WindowEventHandlersEventMap & Pick<DocumentEventMap, 'visibilitychange'>;

/** Owns one element and whatever it registered for it. */
export class Widget<E extends HTMLElement = HTMLElement> {
  private endings: (() => void)[] = [];
  private gone = false;

  constructor(readonly element: E) {}

  /** Registers a function that runs when the widget is disposed, to end a listener, a timer or an observer. */
  onDispose(run: () => void): void {
    if (this.gone) run();
    else this.endings.push(run);
  }

  /** Listens on any target until the widget is disposed. */
  listen<Name extends keyof EventMap>(
    target: EventTarget,
    name: Name,
    listener: (event: EventMap[Name]) => void,
    options?: AddEventListenerOptions,
  ): void {
    target.addEventListener(name, listener as EventListener, options);
    this.onDispose(() => target.removeEventListener(name, listener as EventListener, options));
  }

  get disposed(): boolean {
    return this.gone;
  }

  dispose(): void {
    if (this.gone) return;
    this.gone = true;
    for (const end of this.endings.splice(0).reverse()) end();
    this.element.remove();
  }
}

/** Holds widgets. Clearing or disposing it disposes them. */
export class Panel<E extends HTMLElement = HTMLElement> extends Widget<E> {
  private readonly held: Widget[] = [];

  get children(): readonly Widget[] {
    return this.held;
  }

  add<W extends Widget>(child: W): W {
    return this.insert(child, this.held.length);
  }

  insert<W extends Widget>(child: W, index: number): W {
    const before = this.held[index]?.element ?? null;
    this.held.splice(index, 0, child);
    this.element.insertBefore(child.element, before);
    child.onDispose(() => {
      const at = this.held.indexOf(child);
      if (at >= 0) this.held.splice(at, 1);
    });
    return child;
  }

  clear(): void {
    for (const child of [...this.held]) child.dispose();
    this.element.replaceChildren();
  }

  override dispose(): void {
    for (const child of [...this.held]) child.dispose();
    super.dispose();
  }
}

/** A widget, or a plain element in its place. */
export type WidgetLike = Widget | HTMLElement;

export const widgetOf = (part: WidgetLike): Widget => (part instanceof Widget ? part : new Widget(part));

/** Holds one part at a time. The part before it stays whole, as it may return; all of them end with the slot. */
export class Slot extends Widget {
  private readonly had = new Set<Widget>();

  put(part: WidgetLike | null): void {
    if (part instanceof Widget) this.had.add(part);
    this.element.replaceChildren(...(part ? [widgetOf(part).element] : []));
  }

  override dispose(): void {
    for (const widget of this.had) widget.dispose();
    super.dispose();
  }
}
