const fields = 'input, select, textarea';
/** Fields that are pressed and not typed in. */
const pressedFields = '[type=checkbox], [type=radio], [type=file]';
/** Everything that answers a press. Of nested elements, the innermost counts. */
const controls = `button:enabled, [role=button], a[href], summary, label, ${fields}`;

/** Returns the element that gets the focus when a component is pressed here. Null for fields that are typed in. */
function findPressed(target: Element): HTMLElement | null {
  if (!target.closest('[ng-version], .cdk-overlay-container')) return null;
  const control = target.closest<HTMLElement>(controls);
  const pressed = control instanceof HTMLLabelElement ? control.control : control;
  return pressed?.matches(fields) && !pressed.matches(pressedFields) ? null : pressed;
}

/** Focuses an element as a press does. After a field, browsers would show the ring that is meant for the keyboard. */
function focusWithoutRing(element: HTMLElement): void {
  const { style } = element;
  style.outline = 'none';
  element.addEventListener('blur', () => (style.outline = ''), { once: true });
  element.focus({ preventScroll: true });
}

/**
 * Lets a button that is pressed by mouse in a component take the focus from a field only with the click. A message that
 * shows when the field is left would otherwise move the button away from the press, and there would be no click. A
 * finger needs no help: press and click come together when it is lifted. A component whose buttons leave the focus in
 * the field prevents `pointerdown`.
 */
export function moveFocusWithClick(): void {
  let pressed: HTMLElement | null = null;
  let isTouch = false;
  const noteDevice = (event: PointerEvent) => (isTouch = event.pointerType === 'touch');
  const keepFocus = (event: MouseEvent) => {
    const isInField = document.activeElement?.matches(fields);
    pressed = isInField && !isTouch && event.button === 0 ? findPressed(event.target as Element) : null;
    if (pressed) event.preventDefault();
  };
  const focusPressed = () => {
    if (pressed) focusWithoutRing(pressed);
    pressed = null;
  };
  document.addEventListener('pointerdown', noteDevice, true);
  document.addEventListener('mousedown', keepFocus, true);
  document.addEventListener('click', focusPressed, true);
}
