const isText = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !/^(checkbox|radio|button|range|file|submit)$/.test(element.type));

const reachable = ':is(a[href], button, input, select, textarea, [tabindex]):not(:disabled, [tabindex="-1"])';

/** Moves the focus as the Tab key does. */
function moveFocus(back: boolean): void {
  const focusable = [...document.querySelectorAll<HTMLElement>(reachable)].filter(
    (element) => element.checkVisibility() && !element.closest('[inert]'),
  );
  const at = focusable.indexOf(document.activeElement as HTMLElement);
  const next = focusable[at + (back ? -1 : 1)];
  next?.focus();
  if (isText(next ?? null)) (next as HTMLInputElement).select();
}

/** Inserts text at the cursor as if it were typed, so that the browser reports the change when the field is left. */
function typeText(box: Element, data: string): void {
  const typing = new InputEvent('beforeinput', { data, inputType: 'insertText', bubbles: true, cancelable: true });
  if (box.dispatchEvent(typing)) document.execCommand('insertText', false, data);
}

function chooseOption(box: HTMLSelectElement, isMatch: (option: HTMLOptionElement, index: number) => boolean): void {
  const index = [...box.options].findIndex(isMatch);
  if (index < 0) return;
  box.selectedIndex = index;
  box.dispatchEvent(new Event('change', { bubbles: true }));
}

/** Repeats the browser's own reaction to a key that no listener has used. */
function useKey({ key, shiftKey }: KeyboardEvent, target: Element): void {
  const isCharacter = [...key].length === 1;
  if (key === 'Tab') moveFocus(shiftKey);
  else if (target instanceof HTMLSelectElement) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    const { selectedIndex } = target;
    if (step) chooseOption(target, (_, index) => index === selectedIndex + step);
    else if (isCharacter) chooseOption(target, ({ text }) => text.trim().toLowerCase().startsWith(key.toLowerCase()));
  } else if (isText(target)) {
    if (isCharacter) typeText(target, key);
    else if (key === 'Enter' && target instanceof HTMLTextAreaElement) typeText(target, '\n');
    else if (key === 'Backspace') document.execCommand('delete');
    else if (key === 'Delete') document.execCommand('forwardDelete');
  } else if (key === ' ' || (key === 'Enter' && target instanceof HTMLButtonElement)) (target as HTMLElement).click();
}

/** Repeats the press of a key that the user has pressed before the page was open. */
export function pressKey(pressed: KeyboardEvent): void {
  const target = document.activeElement ?? document.body;
  const { altKey, code, ctrlKey, key, metaKey, shiftKey } = pressed;
  const again = { altKey, code, ctrlKey, key, metaKey, shiftKey, bubbles: true, cancelable: true };
  const isUnused = target.dispatchEvent(new KeyboardEvent('keydown', again));
  // On some keyboards, both keys together write a character.
  const isShortcut = (ctrlKey || altKey || metaKey) && !pressed.getModifierState('AltGraph');
  if (isUnused && !isShortcut) useKey(pressed, document.activeElement ?? target);
}
