import { popupNews, type Widget } from '../../kit/index.ts';

/** The module's sheets reach elements with this class, and what stands in them. */
const style = 'veltopluginext';

export function mark<W extends Widget>(widget: W): W {
  widget.element.classList.add(style);
  return widget;
}

/** Popups stand beside the widget that has opened them. */
export function markPopups(): void {
  popupNews.on('show', (popup) => void mark(popup as Widget));
}
