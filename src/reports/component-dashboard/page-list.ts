/*
 * Turns a list of page titles into a footer button whose options call back with the number of the
 * chosen page.
 */
import { h } from '../../kit/index.ts';
import { offerOptions, type WallToWallPanel } from '../../widgets/index.ts';

/** Puts "Jump to Page" into a screen's footer. Pages count from 1. */
export function offerPages(screen: WallToWallPanel, titles: readonly string[], open: (page: number) => void): void {
  const choices = titles.map((title, index) => {
    // Titles "A", "B", "A" become "A", "B" and "A (3)", so pages with equal titles stay apart.
    const isFirst = titles.indexOf(title) === index;
    return { title: isFirst ? title : `${title} (${index + 1})`, run: () => open(index + 1) };
  });
  const offer = () => offerOptions(button, choices, 'Jump to Page');
  const button = h('button', { type: 'button', class: 'plusButton', onclick: offer }, 'Jump to Page');
  screen.setFooter(button);
}
