import { doubleTap } from './double-tap.ts';
import { h } from './elements.ts';
import { getWorkplace, popupNews } from './popup.ts';

/** What closes when it is pressed, and shows the page behind it. */
const fronts = 'dialog, [popover]:not(.tap-shield), .sidePnlContent, .cdk-overlay-pane, .cdk-overlay-backdrop';

/**
 * Where one of them has closed under the finger, the second tap of a double tap presses nothing behind it; and nothing
 * in a popup that the first one has opened.
 */
export function shieldFromDoubleTaps(): void {
  const shieldAt = (x: number, y: number) => {
    const shield = h('div', { class: 'tap-shield', popover: 'manual', style: `left:${x}px;top:${y}px` });
    getWorkplace().append(shield);
    shield.showPopover();
    setTimeout(() => shield.remove(), doubleTap);
  };
  let last = { timeStamp: -Infinity, clientX: 0, clientY: 0 };
  const follow = (event: MouseEvent) => {
    const { target, detail, clientX, clientY } = event;
    if (detail) last = event;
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
  popupNews.on('show', () => {
    if (performance.now() - last.timeStamp < doubleTap) shieldAt(last.clientX, last.clientY);
  });
}
