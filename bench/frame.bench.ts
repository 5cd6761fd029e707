/*
 * Times opening a screen of 200 buttons against building the same elements by hand, and counts
 * what remains after a hundred screens were opened and closed. `ours` and `baseline` each leave in
 * `end` the way to remove their own screen, and `tidy` calls it, so screens don't pile up between
 * runs. Both read `offsetHeight`, which brings the layout into the measured time.
 */
import { h } from '../src/kit/index.ts';
import { WallToWallPanel } from '../src/widgets/index.ts';
import type { BenchRow } from './row.ts';

const names = Array.from({ length: 200 }, (_, index) => `Order ${index}`);
/**
 * One function serves all buttons on both sides, so neither pays for creating handlers.
 */
const answer = () => {};

function openScreen(): WallToWallPanel {
  const screen = new WallToWallPanel('Orders');
  for (const name of names) screen.addToContent(h('button', { class: 'row', onclick: answer }, name));
  screen.enter();
  return screen;
}

function buildDirectly(): HTMLElement {
  const element = (tag: string, parent: Element, style: string, text = '') => {
    const created = document.createElement(tag);
    created.className = style;
    created.textContent = text;
    parent.append(created);
    return created;
  };
  const screen = document.createElement('div');
  screen.className = 'screen-frame';
  // Reads from the inside out: the screen holds `outerHeader`, that holds `header`, and that holds
  // the grid, which is the element returned.
  const grid = element('div', element('div', element('div', screen, 'outerHeader'), 'header'), 'navigation-grid');
  element('button', element('div', grid, ''), 'backButton icon-back', 'Back').hidden = true;
  element('div', element('div', grid, ''), 'titleLabel', 'Orders');
  element('div', grid, '');
  const contents = element('div', screen, 'contents');
  for (const name of names) element('button', contents, 'row', name).addEventListener('click', answer);
  document.body.append(screen);
  return screen;
}

let end = () => {};

/** Screens, elements and listeners of the page that are still there after a hundred screens have come and gone. */
async function leftOver(): Promise<number> {
  // One screen comes and goes before the counting starts, so that things set up once for the whole
  // page don't count as left over.
  openScreen().close();
  let listeners = 0;
  const { addEventListener, removeEventListener } = EventTarget.prototype;
  const counting = (change: number, call: typeof addEventListener): typeof addEventListener =>
    function (this: EventTarget, ...args) {
      // Window, document and body outlive a screen, so a listener forgotten there stays. Those on
      // a screen's own elements can go with the elements and are not counted.
      if (this === window || this === document || this === document.body) listeners += change;
      call.apply(this, args);
    };
  EventTarget.prototype.addEventListener = counting(1, addEventListener);
  EventTarget.prototype.removeEventListener = counting(-1, removeEventListener as typeof addEventListener);
  const elements = document.querySelectorAll('*').length;
  const screens = Array.from({ length: 100 }, () => {
    const screen = openScreen();
    screen.close();
    // A weak reference lets the screen be collected, while a plain one in this array would keep it
    // alive.
    return new WeakRef(screen);
  });
  let alive = screens.length;
  for (let run = 0; run < 10 && alive > 0; run++) {
    // A weakly held object can't be collected in the same turn that created its reference, so the
    // collector gets its chance after a pause, up to ten times.
    await new Promise((resolve) => setTimeout(resolve, 50));
    (globalThis as { gc?: () => void }).gc?.();
    alive = screens.filter((screen) => screen.deref()).length;
  }
  // Two screens still alive, one listener and three extra elements give 2 + 1 + 3 = 6. The limit
  // of 0 allows none of them.
  return alive + listeners + document.querySelectorAll('*').length - elements;
}

export const rows: BenchRow[] = [
  {
    name: 'A screen of 200 widgets, beside the same elements built directly',
    limit: 1.5,
    runs: 31,
    ours() {
      const screen = openScreen();
      end = () => screen.close();
      return screen.element.offsetHeight;
    },
    baseline() {
      const screen = buildDirectly();
      end = () => screen.remove();
      return screen.offsetHeight;
    },
    tidy: () => end(),
  },
  { name: 'Left over after 100 screens', limit: 0, unit: 'pieces', figure: leftOver },
];
