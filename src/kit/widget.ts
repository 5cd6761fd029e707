type EventMap = GlobalEventHandlersEventMap & WindowEventHandlersEventMap & Pick<DocumentEventMap, 'visibilitychange'>;

/** Owns one element, with the listeners, timers and observers that end when it is disposed. */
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
  private readonly widgets: Widget[] = [];

  get children(): readonly Widget[] {
    return this.widgets;
  }

  add<W extends Widget>(child: W): W {
    return this.insert(child, this.widgets.length);
  }

  insert<W extends Widget>(child: W, index: number): W {
    const before = this.widgets[index]?.element ?? null;
    this.widgets.splice(index, 0, child);
    this.element.insertBefore(child.element, before);
    child.onDispose(() => {
      const at = this.widgets.indexOf(child);
      if (at >= 0) this.widgets.splice(at, 1);
    });
    return child;
  }

  clear(): void {
    for (const child of [...this.widgets]) child.dispose();
    this.element.replaceChildren();
  }

  override dispose(): void {
    for (const child of [...this.widgets]) child.dispose();
    super.dispose();
  }
}

/** A widget, or a plain element in its place. */
export type WidgetLike = Widget | HTMLElement;

export const widgetOf = (part: WidgetLike): Widget => (part instanceof Widget ? part : new Widget(part));

/**
 * Shows one part at a time. A widget that is replaced is not disposed, because it may be put back. Disposing the slot
 * disposes all widgets that were in it.
 */
export class Slot extends Widget {
  private readonly parts = new Set<Widget>();

  put(part: WidgetLike | null): void {
    if (part instanceof Widget) this.parts.add(part);
    this.element.replaceChildren(...(part ? [widgetOf(part).element] : []));
  }

  override dispose(): void {
    for (const widget of this.parts) widget.dispose();
    super.dispose();
  }
}
