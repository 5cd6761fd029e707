/** So long after a tap the second one of a double tap may come. */
export const doubleTap = 400;

/** Keeps fingers off buttons that have just come up: the second tap of a double tap on "Next" would press "Finish". */
export function keepFingersOff(buttons: HTMLElement[], time = doubleTap): void {
  for (const { style } of buttons) style.pointerEvents = 'none';
  setTimeout(() => buttons.forEach(({ style }) => (style.pointerEvents = '')), time);
}
