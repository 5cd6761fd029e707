import { addDays, differenceInMinutes } from 'date-fns';
import type { Appointment } from '../../contract/index.ts';
import type { Drag, PressPoint } from '../../kit/index.ts';
import { addTime, minutesOf } from './dates.ts';
import { spanText } from './entries.ts';
import { isMultiDay } from './entry-places.ts';
import type { Move } from './page.ts';

/** Entries are moved in steps of a quarter of an hour. Minutes. */
const moveStep = 15;
const dayMinutes = 24 * 60;
/** A dragged entry scrolls the hours if it is nearer to the edge than this, in pixels. */
const scrollEdge = 48;
/** Pixels in each frame. */
const scrollSpeed = 8;

/** The days and hours over which an entry is dragged. A minute is one pixel high. */
export interface DragArea {
  /** The element that scrolls the hours. */
  scroller: HTMLElement;
  dayCount: number;
  /** Width of a day in pixels. */
  dayWidth: number;
  /** Index of the day on which the drag began. */
  firstDay: number;
}

/** A change of an entry's time, which its element shows during the drag. */
interface TimeChange {
  /** Shows the change for a pointer that was moved by this many pixels and minutes. Returns the new time. */
  show(right: number, minutes: number): Move;
  undo(): void;
}

/** Returns the nearest number between the limits. */
const between = (low: number, high: number, value: number): number => Math.max(low, Math.min(value, high));

/** Gives an entry another end on the same day. */
function changeLength(entry: Appointment, { style }: HTMLElement): TimeChange {
  const length = differenceInMinutes(entry.end, entry.start);
  const longest = dayMinutes - minutesOf(entry.start);
  const heightBefore = style.height;
  return {
    show(_, minutes) {
      const addedMinutes = between(moveStep - length, longest - length, minutes);
      style.height = `${length + addedMinutes}px`;
      return { entry, start: entry.start, end: addTime(entry.end, addedMinutes) };
    },
    undo: () => void (style.height = heightBefore),
  };
}

/** Moves an entry to another day and time. One that takes whole days keeps its time. */
function changeStart(entry: Appointment, { style }: HTMLElement, area: DragArea): TimeChange {
  const { dayCount, dayWidth, firstDay } = area;
  const isWhole = isMultiDay(entry);
  const length = differenceInMinutes(entry.end, entry.start);
  const begin = minutesOf(entry.start);
  return {
    show(right, minutes) {
      const movedDays = between(-firstDay, dayCount - 1 - firstDay, Math.round(right / dayWidth));
      const movedMinutes = isWhole ? 0 : between(-begin, dayMinutes - begin - length, minutes);
      style.transform = `translate(${movedDays * dayWidth}px, ${movedMinutes}px)`;
      const start = addTime(addDays(entry.start, movedDays), movedMinutes);
      return { entry, start, end: isWhole ? addDays(entry.end, movedDays) : addTime(start, length) };
    },
    undo: () => void (style.transform = ''),
  };
}

/** Scrolls an element while the pointer is near its upper or lower edge. Returns the function that ends this. */
function scrollAtEdges(scroller: HTMLElement, findPointerY: () => number, onScroll: () => void): () => void {
  const scroll = () => {
    const { top, bottom } = scroller.getBoundingClientRect();
    const y = findPointerY();
    const direction = y < top + scrollEdge ? -1 : y > bottom - scrollEdge ? 1 : 0;
    if (direction) {
      scroller.scrollTop += direction * scrollSpeed;
      onScroll();
    }
    frame = requestAnimationFrame(scroll);
  };
  let frame = requestAnimationFrame(scroll);
  return () => cancelAnimationFrame(frame);
}

/**
 * Drags an entry between the hours: by its lower edge it gets another end, by any other part another start. `onMove`
 * gets its new time when it is dropped.
 */
export function dragEntry(
  entry: Appointment,
  element: HTMLElement,
  { target, y }: PressPoint,
  area: DragArea,
  onMove: (move: Move) => void,
): Drag {
  const { scroller } = area;
  const scrollTopBefore = scroller.scrollTop;
  const day = element.closest('.cal-day');
  const timeLabel = element.querySelector('.cal-time');
  const labelBefore = timeLabel?.textContent ?? '';
  const change = target.matches('.appt-end') ? changeLength(entry, element) : changeStart(entry, element, area);
  let pull = { right: 0, down: 0 };
  let currentMove: Move = { entry, start: entry.start, end: entry.end };

  const updateMove = () => {
    const minutes = pull.down + scroller.scrollTop - scrollTopBefore;
    currentMove = change.show(pull.right, Math.round(minutes / moveStep) * moveStep);
    if (timeLabel) timeLabel.textContent = spanText(currentMove);
  };
  const stopScrolling = isMultiDay(entry) ? () => {} : scrollAtEdges(scroller, () => y + pull.down, updateMove);
  const cancel = () => {
    stopScrolling();
    element.classList.remove('cal-held');
    day?.classList.remove('cal-left');
    change.undo();
    if (timeLabel) timeLabel.textContent = labelBefore;
  };
  element.classList.add('cal-held');
  day?.classList.add('cal-left');
  return {
    move({ right, down }) {
      pull = { right, down };
      updateMove();
    },
    drop() {
      const { start, end } = currentMove;
      if (start.getTime() === entry.start.getTime() && end.getTime() === entry.end.getTime()) return cancel();
      stopScrolling();
      onMove(currentMove);
    },
    cancel,
  };
}
