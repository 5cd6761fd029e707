/** Longest time between the two taps of a double tap, in milliseconds. */
export const doubleTap = 400;

/**
 * Lets buttons that have just appeared ignore taps for a moment. Otherwise the second tap of a double tap on "Next"
 * would press "Finish".
 */
export function keepFingersOff(buttons: HTMLElement[], time = doubleTap): void {
  for (const { style } of buttons) style.pointerEvents = 'none';
  setTimeout(() => buttons.forEach(({ style }) => (style.pointerEvents = '')), time);
}
