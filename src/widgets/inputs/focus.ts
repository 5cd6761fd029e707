import { VeltoGlobal } from '../../base/index.ts';
import { partId, textBoxFocus, type FramePart } from '../frame/index.ts';
import { InputField } from './field.ts';

/** Whether the focus in a text box opens a keyboard on the screen, which hides half of the page. */
export const bringsKeyboard = (): boolean => matchMedia('(pointer: coarse)').matches;

/**
 * Makes Tab skip the button at the end of a text box, because users expect the next field there. Alt+Down presses the
 * button.
 */
export function pressByKeys(button: HTMLElement, box: HTMLElement): void {
  button.tabIndex = -1;
  box.setAttribute('aria-keyshortcuts', 'Alt+ArrowDown');
  box.addEventListener('keydown', (event) => {
    if (event.key !== 'ArrowDown' || !event.altKey) return;
    event.preventDefault();
    button.click();
  });
}

/**
 * Makes a tap select the number in a box, as Tab does. Otherwise "12" typed behind the 1 of a new row would order 112.
 * The next tap places the cursor.
 */
export function selectWhenTapped(box: HTMLInputElement | HTMLTextAreaElement): void {
  let isEntering = false;
  box.addEventListener('pointerdown', () => (isEntering = document.activeElement !== box));
  box.addEventListener('click', () => {
    if (isEntering && box.selectionStart === box.selectionEnd) box.select();
    isEntering = false;
  });
}

/** Gives a field the focus once the current event is over. False when it cannot take it. */
export function scheduleFocus(widget: unknown): boolean {
  if (!(widget instanceof InputField) || widget.control.matches(':disabled') || !widget.control.checkVisibility())
    return false;
  setTimeout(() => widget.control.focus(), 1);
  return true;
}

/** Makes the bars of the frame smaller while a field has the focus. */
export function watchFieldFocus(): void {
  const show = (focused: boolean) => {
    const isIos = VeltoGlobal.getInstance().deviceOS === 'iOS';
    const styles: [FramePart, string][] = [
      ['Contents', 'contents-onFocus'],
      ['Footer', isIos ? 'outerFooter-onFocusIpad' : 'outerFooter-onFocus'],
    ];
    if (isIos) styles.push(['Header', 'outerHeader-onFocus']);
    for (const [part, style] of styles) document.getElementById(partId(part))?.classList.toggle(style, focused);
    textBoxFocus.hasFocus = focused;
    textBoxFocus.released = !focused;
  };
  const isField = ({ target }: Event) => (target as Element).closest('.inputField') !== null;
  document.addEventListener('focusin', (event) => {
    if (!isField(event)) return;
    textBoxFocus.scrollPosition = document.scrollingElement?.scrollTop ?? 0;
    show(true);
  });
  document.addEventListener('focusout', (event) => isField(event) && show(false));
}
