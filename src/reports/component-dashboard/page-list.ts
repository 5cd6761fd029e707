import { h, PopupOptions } from '../../kit/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';

/** Puts "Jump to Page" into a screen's footer. Pages count from 1. */
export function offerPages(screen: WallToWallPanel, titles: readonly string[], open: (page: number) => void): void {
  const list = new PopupOptions((_, page) => {
    list.hide();
    open(page as number);
  });
  list.title = 'Jump to Page';
  // Pages may have the same title.
  list.options = titles.map((title, index) => (titles.indexOf(title) === index ? title : `${title} (${index + 1})`));
  for (const [index, title] of list.options.entries()) list.put(title, index + 1);
  screen.onDispose(() => list.dispose());
  const button = h(
    'button',
    { type: 'button', class: 'plusButton', onclick: () => list.showAt(button) },
    'Jump to Page',
  );
  screen.setFooter(button);
}
