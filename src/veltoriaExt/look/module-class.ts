import { popupNews, type Widget } from '../../kit/index.ts';
import { keepInSight } from './visible-area.ts';

/** Style class of the module's widgets. Its style sheets apply only to elements with this class and their content. */
const style = 'veltopluginext';

/** Adds the module's style class to a widget, and returns the widget. */
export function addModuleClass<W extends Widget>(widget: W): W {
  widget.element.classList.add(style);
  return widget;
}

/**
 * Adds the class to each popup when it shows, because popups are not inside the widget that has opened them. Each stays
 * within what the user sees of the page.
 */
export function addModuleClassToPopups(): void {
  popupNews.on('show', (popup) => {
    const { element } = addModuleClass(popup as Widget);
    (popup as Widget).onDispose(keepInSight(element));
  });
}
