import { popupNews, type Widget } from '../../kit/index.ts';

/** Style class of the module's widgets. Its style sheets apply only to elements with this class and their content. */
const style = 'veltopluginext';

/** Adds the module's style class to a widget, and returns the widget. */
export function addModuleClass<W extends Widget>(widget: W): W {
  widget.element.classList.add(style);
  return widget;
}

/** Adds the class to each popup when it shows, because popups are not inside the widget that has opened them. */
export function addModuleClassToPopups(): void {
  popupNews.on('show', (popup) => void addModuleClass(popup as Widget));
}
