import { DialogPopup, widgetOf, type Widget as KitWidget } from '../../kit/index.ts';
import { mark } from '../look/index.ts';
import { fail } from '../metadata/index.ts';
import { rootPanelOf } from '../record/index.ts';

/** A widget of the module, as page scripts handle it. */
export class Widget {
  constructor(readonly mObj: KitWidget) {}

  /** Wraps an element of the page; without an id, the page's body. */
  static asWidget = (elementId?: string | null): Widget => {
    const element = elementId ? document.getElementById(elementId) : document.body;
    if (!element) throw new Error(`The page has no element "${elementId}".`);
    return new Widget(rootPanelOf(element));
  };

  getElement = (): HTMLElement => this.mObj.element;
  getParent(): KitWidget | null {
    const { parentElement } = this.mObj.element;
    return parentElement && rootPanelOf(parentElement);
  }
  setWidth(width: string): void {
    this.mObj.element.style.width = width;
  }
  setHeight(height: string): void {
    this.mObj.element.style.height = height;
  }
  setPixelSize(width: number, height: number): void {
    this.setWidth(`${width}px`);
    this.setHeight(`${height}px`);
  }
  /** The module's own class stays, or the widget would lose its look. */
  setStyleName(style: string): void {
    this.mObj.element.className = style;
    mark(this.mObj);
  }
  addStyleName = (style: string): void => this.mObj.element.classList.add(...style.split(/\s+/).filter(Boolean));
  removeStyleName = (style: string): void => this.mObj.element.classList.remove(...style.split(/\s+/).filter(Boolean));
  getWrappedObject = (): KitWidget => this.mObj;
}

/** A popup of a plugin or, with two flags, a new one: whether it hides by itself, and whether it dims the page. */
export class PopupPanel {
  readonly mObj: DialogPopup;

  constructor(...given: unknown[]) {
    if (given.length === 1) this.mObj = given[0] as DialogPopup;
    else if (given.length === 2) {
      this.mObj = mark(new DialogPopup({ glass: given[1] ? 'bgGlass' : undefined }, Boolean(given[0])));
      this.mObj.isReused = true;
    } else fail('Invalid arguments for PopupPanel.');
  }
  add(part: KitWidget | HTMLElement | Widget): void {
    if (this.mObj.element.childElementCount) throw new Error('A popup holds one widget at most.');
    const inner = part instanceof Widget ? part.getWrappedObject() : widgetOf(part);
    this.mObj.element.append(inner.element);
  }
  show = (): void => this.mObj.show();
  hide = (): void => this.mObj.hide();
  /** Every popup stands in the middle until it is given another place. */
  center = (): void => this.mObj.show();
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
