import { DialogPopup, Widget as KitWidget, widgetOf } from '../../kit/index.ts';
import { SizedPopup } from '../../plugins/usage/index.ts';
import { addModuleClass } from '../look/index.ts';
import { fail } from '../metadata/index.ts';
import { recreatePopup } from '../record/index.ts';

const widgetsOfPage = new WeakMap<HTMLElement, KitWidget>();

/** Returns the widget for an element of the page. Each element has only one. */
function widgetOfPage(element: HTMLElement): KitWidget {
  const widget = widgetsOfPage.get(element) ?? new KitWidget(element);
  widgetsOfPage.set(element, widget);
  return widget;
}

/** A widget of the plugins for the scripts of a page outside the app. */
export class Widget {
  constructor(readonly mObj: KitWidget) {}

  /** Wraps an element of the page, or the page's body if there is no id. */
  static asWidget = (elementId?: string | null): Widget => {
    const element = elementId ? document.getElementById(elementId) : document.body;
    if (!element) throw new Error(`The page has no element "${elementId}".`);
    return new Widget(widgetOfPage(element));
  };

  getElement = (): HTMLElement => this.mObj.element;
  getParent(): KitWidget | null {
    const { parentElement } = this.mObj.element;
    return parentElement && widgetOfPage(parentElement);
  }
  setWidth(width: string): void {
    this.mObj.element.style.width = width;
  }
  setHeight(height: string): void {
    this.mObj.element.style.height = height;
  }
  setPixelSize(width: number, height: number): void {
    if (this.mObj instanceof SizedPopup) return this.mObj.setPixelSize(width, height);
    this.setWidth(`${width}px`);
    this.setHeight(`${height}px`);
  }
  /** Replaces the widget's style classes. The module's own class stays, because its style sheets need it. */
  setStyleName(style: string): void {
    this.mObj.element.className = style;
    addModuleClass(this.mObj);
  }
  addStyleName = (style: string): void => this.mObj.element.classList.add(...style.split(/\s+/).filter(Boolean));
  removeStyleName = (style: string): void => this.mObj.element.classList.remove(...style.split(/\s+/).filter(Boolean));
  getWrappedObject = (): KitWidget => this.mObj;
}

/** A popup of a plugin or, with two flags, a new one: whether it hides by itself, and whether it dims the page. */
export class PopupPanel {
  mObj: DialogPopup;

  constructor(...args: unknown[]) {
    if (args.length === 1) this.mObj = args[0] as DialogPopup;
    else if (args.length === 2) {
      this.mObj = addModuleClass(new DialogPopup({ glass: args[1] ? 'bgGlass' : undefined }, Boolean(args[0])));
      this.mObj.isReused = true;
    } else fail('Invalid arguments for PopupPanel.');
  }
  add(part: KitWidget | HTMLElement | Widget): void {
    if (this.mObj.element.childElementCount) throw new Error('A popup holds one widget at most.');
    const widget = part instanceof Widget ? part.getWrappedObject() : widgetOf(part);
    this.mObj.element.append(widget.element);
  }
  show(): void {
    const { disposed, element } = this.mObj;
    if (disposed) {
      this.mObj = (recreatePopup(this.mObj) as DialogPopup | null) ?? this.mObj;
      // The place that the page has given the popup stays.
      this.mObj.element.style.cssText = element.style.cssText;
    }
    if (!this.mObj.disposed) this.mObj.show();
  }
  hide = (): void => this.mObj.hide();
  /** Shows the popup in the middle, where every popup stands until it is given another place. */
  center(): void {
    Object.assign(this.mObj.element.style, { margin: '', left: '', top: '' });
    this.show();
  }
  getElement = (): HTMLElement => this.mObj.element;
  setPopupPosition(left: number, top: number): void {
    Object.assign(this.mObj.element.style, { margin: '0', left: `${left}px`, top: `${top}px` });
  }
  setModal(isModal: boolean): void {
    if (isModal) this.mObj.element.dataset.glass ??= 'bgGlass';
    else delete this.mObj.element.dataset.glass;
  }
  getWrappedObject = (): DialogPopup => this.mObj;
}
