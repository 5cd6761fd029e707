import { h, icon } from '../../kit/index.ts';

/** A button beside a list's search box. */
export const createTool = (name: string, picture: string, open: () => void): HTMLButtonElement =>
  h('button', { type: 'button', class: 'feed-tool', title: name, 'aria-label': name, onclick: open }, icon(picture));

/** Shows on a button how many of its filters are in use. */
export function showCount(button: HTMLElement, name: string, count: number): void {
  button.querySelector('span')?.remove();
  if (count) button.append(h('span', { class: 'smartFilterCountLbl' }, String(count)));
  button.ariaLabel = count ? `${name}, ${count} in use` : name;
}
