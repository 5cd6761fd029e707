import { messageOf, writeLog } from '../base/index.ts';
import { h } from './elements.ts';
import { showMarkup } from './markup.ts';

/** Shows an element's title as a tip under it, until the next touch anywhere. */
async function showTip(target: HTMLElement, maxWidth: number, rightOffset: number): Promise<void> {
  const { title } = target;
  if (!title) return;
  target.removeAttribute('title');
  const content = h('div');
  const tip = h('div', { id: 'tooltip', role: 'tooltip', class: 'top' }, content);
  await showMarkup(content, title);
  document.body.append(tip);

  const updatePosition = () => {
    const { left, width, bottom } = target.getBoundingClientRect();
    Object.assign(tip.style, { maxWidth: `${maxWidth / 2}px`, right: `${rightOffset}px`, top: `${bottom}px` });
    const start = left + (width - tip.offsetWidth) / 2;
    tip.classList.toggle('left', start < 0);
    tip.classList.toggle('right', start + tip.offsetWidth > window.innerWidth);
  };
  const above = { opacity: 0, transform: 'translateY(-10px)' };
  const listening = new AbortController();
  const { signal } = listening;
  const hide = () => {
    listening.abort();
    target.title = title;
    void tip.animate([{}, above], 50).finished.then(() => tip.remove());
  };
  updatePosition();
  tip.animate([above, {}], 50);
  window.addEventListener('resize', updatePosition, { signal });
  for (const name of ['click', 'mousedown', 'touchmove']) document.body.addEventListener(name, hide, { signal });
}

/**
 * Makes a tap on an element whose `rel` names the id show its title, because phones have no pointer to hover with. The
 * tip is at most half as wide as `maxWidth`, and ends `rightOffset` pixels before the page's right edge.
 */
export function showToolTipOnMobile(maxWidth: number, elementId: string, rightOffset: number): void {
  for (const target of document.querySelectorAll<HTMLElement>(`[rel*="${CSS.escape(elementId)}"]`))
    target.addEventListener('click', (event) => {
      event.stopPropagation();
      showTip(target, maxWidth, rightOffset).catch((error) => writeLog(`showToolTipOnMobile - [${messageOf(error)}]`));
    });
}

/** Centres the message box that a page of the suite may have. */
export function centreCustomMessageBox(): void {
  const box = document.getElementById('customMsgBox');
  if (!box) return;
  const { clientWidth, clientHeight } = document.documentElement;
  const half = (length: number) => Math.floor(length / 2);
  box.style.cssText = `top:${half(clientHeight) - half(box.offsetHeight)}px;left:${half(clientWidth) - half(box.offsetWidth)}px;visibility: visible; position: absolute; overflow: visible;`;
}
