import { doubleTap } from './double-tap.ts';
import { h } from './elements.ts';
import { getWorkplace, popupNews } from './popup.ts';

/** Selector of the parts that may close when they are pressed, and then show the page behind them. */
const fronts = 'dialog, [popover]:not(.tap-shield), .sidePnlContent, .cdk-overlay-pane, .cdk-overlay-backdrop';

/**
 * Catches the second tap of a double tap when the first one has closed or opened a popup. Otherwise it would press
 * something behind the closed popup, or in the new one.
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
    // A click by the keyboard has no place, and no `detail`.
    const front = detail && target instanceof Element && target.closest(fronts);
    if (!front) return;
    const until = performance.now() + doubleTap;
    // Some popups close only after they have saved.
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
