import { h } from './elements.ts';

/** So long after a tap the second one of a double tap may come. */
export const doubleTap = 400;

/** Keeps fingers off buttons that have just come up: the second tap of a double tap on "Next" would press "Finish". */
export function keepFingersOff(buttons: HTMLElement[], time = doubleTap): void {
  for (const { style } of buttons) style.pointerEvents = 'none';
  setTimeout(() => buttons.forEach(({ style }) => (style.pointerEvents = '')), time);
}

/** What closes when it is pressed, and shows the page behind it. */
const fronts = 'dialog, [popover]:not(.tap-shield), .sidePnlContent, .cdk-overlay-pane, .cdk-overlay-backdrop';

/** Where one of them has closed under the finger, the second tap of a double tap presses nothing behind it. */
export function shieldFromDoubleTaps(): void {
  const shieldAt = (x: number, y: number) => {
    const shield = h('div', { class: 'tap-shield', popover: 'manual', style: `left:${x}px;top:${y}px` });
    ([...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body).append(shield);
    shield.showPopover();
    setTimeout(() => shield.remove(), doubleTap);
  };
  const follow = ({ target, detail, clientX, clientY }: MouseEvent) => {
    // Keys press without a place.
    const front = detail && target instanceof Element && target.closest(fronts);
    if (!front) return;
    const until = performance.now() + doubleTap;
    // Some close only when they have saved.
    const watch = () => {
      if (!front.getClientRects().length) shieldAt(clientX, clientY);
      else if (performance.now() < until) requestAnimationFrame(watch);
    };
    setTimeout(watch);
  };
  document.addEventListener('click', follow, true);
}
