import { h, type Widget } from '../../kit/index.ts';

/** Distance that a finger pulls before the list reloads, in pixels. */
const reloadDistance = 70;

/** Reloads a list when a finger pulls it down at its top. */
export function pullToRefresh(scroller: Widget, refresh: () => Promise<void>): void {
  const { element } = scroller;
  const spinner = h('div', { class: 'refreshLoader' });
  const loader = h('div', { class: 'outerLoder', 'aria-hidden': 'true' }, spinner);
  let start: number | null = null;
  let pulled = 0;
  let isBusy = false;
  const reset = () => {
    start = null;
    if (!isBusy) loader.remove();
  };
  scroller.listen(element, 'touchstart', ({ touches }) => {
    start = !isBusy && touches.length === 1 && element.scrollTop <= 0 ? touches[0]!.clientY : null;
    pulled = 0;
  });
  scroller.listen(
    element,
    'touchmove',
    (event) => {
      if (start === null) return;
      pulled = event.touches[0]!.clientY - start;
      // The user has scrolled down first, so the list is no longer at its top.
      if (element.scrollTop > 0 || pulled < 0) return reset();
      if (event.cancelable) event.preventDefault();
      const offset = Math.min(pulled, 2 * reloadDistance) / 2;
      if (!loader.isConnected) element.append(loader);
      loader.style.translate = `0 ${offset}px`;
      spinner.style.rotate = `${pulled * 2}deg`;
      loader.style.opacity = String(Math.min(1, pulled / reloadDistance));
    },
    { passive: false },
  );
  scroller.listen(element, 'touchcancel', reset);
  scroller.listen(element, 'touchend', () => {
    if (start === null || pulled < reloadDistance) return reset();
    start = null;
    isBusy = true;
    loader.classList.add('turning');
    void refresh().finally(() => {
      isBusy = false;
      loader.classList.remove('turning');
      reset();
    });
  });
}
