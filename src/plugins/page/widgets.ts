import { DialogPopup, Widget as KitWidget, widgetOf } from '../../kit/index.ts';
import { fail } from './metadata.ts';

const px = (length: number | string) => (typeof length === 'number' ? `${length}px` : length);

/** A widget of the app for page scripts. */
export class Widget {
  constructor(readonly mObj: KitWidget) {}
  static asWidget = (element: HTMLElement): Widget => new Widget(new KitWidget(element));

  getElement = (): HTMLElement => this.mObj.element;
  getParent = (): HTMLElement | null => this.mObj.element.parentElement;
  setWidth = (width: number | string) => void (this.mObj.element.style.width = px(width));
  setHeight = (height: number | string) => void (this.mObj.element.style.height = px(height));
  setPixelSize(width: number, height: number): void {
    this.setWidth(width);
    this.setHeight(height);
  }
  setStyleName = (style: string) => void (this.mObj.element.className = style);
  addStyleName = (style: string) => this.mObj.element.classList.add(...style.split(/\s+/).filter(Boolean));
  removeStyleName = (style: string) => this.mObj.element.classList.remove(...style.split(/\s+/).filter(Boolean));
  getWrappedObject = (): KitWidget => this.mObj;
}

interface Showing {
  show?(): void;
  hide?(): void;
}

/**
 * A popup for page scripts. With one argument it wraps a popup of the app. With two flags it creates one: whether it
 * hides on a click beside it, and whether it dims the page.
 */
export class PopupPanel {
  readonly mObj: KitWidget & Showing;

  constructor(...args: unknown[]) {
    if (args.length === 2) {
      const popup = new DialogPopup({ glass: args[1] ? 'bgGlass' : undefined }, Boolean(args[0]));
      popup.isReused = true;
      this.mObj = popup;
    } else if (args.length === 1) this.mObj = args[0] as KitWidget;
    else fail('Invalid arguments for PopupPanel.');
  }
  add(part: KitWidget | HTMLElement | Widget): void {
    const widget = part instanceof Widget ? part.getWrappedObject() : widgetOf(part);
    this.mObj.element.append(widget.element);
  }
  /** Shows the popup. A plugin's popup shows itself when it has content. */
  show = () => this.mObj.show?.();
  hide = () => this.mObj.hide?.();
  /** Every popup stands in the middle. */
  center = () => this.show();
  getElement = (): HTMLElement => this.mObj.element;
  setPopupPosition(left: number, top: number): void {
    Object.assign(this.mObj.element.style, { margin: '0', left: px(left), top: px(top) });
  }
  setModal(isModal: boolean): void {
    if (isModal) this.mObj.element.dataset.glass ??= 'bgGlass';
    else delete this.mObj.element.dataset.glass;
  }
  getWrappedObject = () => this.mObj;
}
