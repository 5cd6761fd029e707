import type { Appointment } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { timeText } from './dates.ts';
import type { Bar, TimedEntry } from './entry-places.ts';

export const spanText = ({ start, end }: Pick<Appointment, 'start' | 'end'>): string =>
  `${timeText(start)} – ${timeText(end)}`;

const titleOf = ({ title }: Appointment): string => (title.length > 15 ? title.trim() : title);

/** The colours of entries that were checked, and whether the browser knows them. */
const isColour = new Map<string, boolean>();

/**
 * The style that gives an entry the colour named by the suite; empty if that is no colour, so that the usual one shows.
 */
export function colourOf({ style }: Appointment): string {
  if (!isColour.has(style)) isColour.set(style, CSS.supports('color', style));
  return isColour.get(style) ? `--entry:${style};` : '';
}

/** Widths in pixels that an entry needs to show its time beside the title, and the button that deletes it. */
const minWidths = { words: 130, button: 200 };

/** Draws an entry between the hours of its day, and the button that deletes it if there is room. */
export function drawEntry(
  { entry, from, to, left, width }: TimedEntry,
  canMove: boolean,
  pixelWidth: number,
): HTMLElement[] {
  const attributes = { type: 'button', 'data-entry': entry.id, tabindex: -1 };
  const hasWords = pixelWidth >= minWidths.words;
  const style = `${colourOf(entry)}top:${from}px;height:${to - from}px;left:${left * 100}%;width:${width * 100}%`;
  const element = h(
    'button',
    { ...attributes, class: hasWords ? 'dv-appointment' : 'dv-appointment cal-narrow', style },
    h('span', { class: 'appt-title' }, titleOf(entry)),
  );
  if (hasWords)
    element.append(
      h('span', { class: 'appt-words' }, h('span', { class: 'cal-time' }, spanText(entry)), ` ${entry.location}`),
    );
  if (!canMove) return [element];
  element.append(h('span', { class: 'appt-end' }));
  if (pixelWidth < minWidths.button) return [element];
  const position = `top:${from}px;height:${Math.min(44, to - from)}px;right:${(1 - left - width) * 100}%`;
  const remove = { ...attributes, class: 'apptDelete', style: position, 'aria-label': `Delete ${entry.title}` };
  return [element, h('button', remove)];
}

/** An entry as a bar over the days of a row. */
export function drawBar(tag: 'button' | 'div', { entry, day, days, line }: Bar): HTMLElement {
  const style = `${colourOf(entry)}grid-column:${day + 1}/span ${days};grid-row:${line + 1}`;
  return h(tag, { class: 'appointment-multiday', style, 'data-entry': entry.id }, titleOf(entry));
}
