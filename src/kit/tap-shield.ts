import { doubleTap } from './double-tap.ts';
import { h } from './elements.ts';
import { getWorkplace, popupNews } from './popup.ts';

/** Selector of the parts that cover the page and may close when they are pressed. */
const coveringParts = 'dialog, [popover]:not(.tap-shield), .sidePnlContent, .cdk-overlay-pane, .cdk-overlay-backdrop';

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
  let lastClick = { timeStamp: -Infinity, clientX: 0, clientY: 0 };
  const onClick = (event: MouseEvent) => {
    const { target, detail, clientX, clientY } = event;
    if (detail) lastClick = event;
    // A click by the keyboard has no position; its `detail` is 0.
    const cover = detail && target instanceof Element && target.closest(coveringParts);
    if (!cover) return;
    const until = performance.now() + doubleTap;
    // Some popups close only after they have saved.
    const shieldOnceClosed = () => {
      if (!cover.getClientRects().length) shieldAt(clientX, clientY);
      else if (performance.now() < until) requestAnimationFrame(shieldOnceClosed);
    };
    setTimeout(shieldOnceClosed);
  };
  document.addEventListener('click', onClick, true);
  popupNews.on('show', () => {
    if (performance.now() - lastClick.timeStamp < doubleTap) shieldAt(lastClick.clientX, lastClick.clientY);
  });
}
