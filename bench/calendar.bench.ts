/*
 * Measures a calendar with a thousand entries a month in two ways: how long a month takes to open,
 * against setting its finished markup, and how long the longest frame of a swipe lasts. The months
 * are filled before any widget opens, and the widgets read them from a shared map through a small
 * data object. Every widget goes into the same place element, and has to be disposed of before the
 * next one opens there.
 */
import { addDays, addMinutes, startOfMonth } from 'date-fns';
import { formatDate, VeltoConstants } from '../src/base/index.ts';
import { readCalendar, writeCalendar, writeEntryId } from '../src/contract/index.ts';
import type { CalendarData, Month } from '../src/fieldwork/calendar/data.ts';
import '../src/fieldwork/calendar/calendar.css';
import { CalendarState } from '../src/fieldwork/calendar/state.ts';
import { indexDays } from '../src/fieldwork/calendar/entry-places.ts';
import { CalendarWidget } from '../src/fieldwork/calendar/widget.ts';
import { h } from '../src/kit/index.ts';
import { chooseTheme, sheets } from '../src/styles/index.ts';
import type { BenchRow } from './row.ts';

const months = new Map<number, Month>();
/**
 * Only monthOf is there, and the cast lets it pass as the whole type. The key is the month without
 * its year, so a swipe past December finds the entries of this year's January.
 */
const data = { monthOf: (date: Date) => months.get(date.getMonth()) } as CalendarData;
const place = h('div', { style: 'position: relative; display: grid; width: 390px; height: 700px' });

/** A thousand visits, 33 a day. */
function fill(month: Date): Month {
  const first = startOfMonth(month);
  const entries = Array.from({ length: 1000 }, (_, index) => {
    // The remainder picks the day and the quotient the time, in steps of 20 minutes from 7:00.
    // Entry 65 falls on day 6 at 7:40, and the last one, 999, on day 10 at 18:00. In February the
    // highest offsets run over into March.
    const start = addMinutes(addDays(first, index % 30), 7 * 60 + Math.floor(index / 30) * 20);
    const [from, to] = [start, addMinutes(start, 45)].map((time) =>
      formatDate(time, VeltoConstants.applDateTimeFormat),
    );
    const id = writeEntryId({ tranId: `PV-${index}`, objName: 'planned_visit', part: '1' });
    return { id, title: `Customer ${index}`, location: 'Harbour', start: from, end: to, style: '#1b7f4b' };
  });
  // Writing the entries and reading them back gives them the form that readCalendar produces,
  // together with the text that belongs to them.
  const text = writeCalendar({ defaultTransMode: 'E', entries });
  const answer = readCalendar(text, VeltoConstants.applDateFormat);
  return { ...answer, days: indexDays(answer.entries), text, answeredAt: 0 };
}

async function prepare(): Promise<void> {
  await chooseTheme('Mobile');
  await sheets.CalendarSheet.ensureInjected();
  document.body.append(place);
  for (let month = 0; month < 12; month++) months.set(month, fill(new Date(new Date().getFullYear(), month, 1)));
}

function open(targetView: CalendarState['targetView']): CalendarWidget {
  const state = Object.assign(new CalendarState('visits'), { targetView, date: startOfMonth(new Date()) });
  const widget = new CalendarWidget(state, data, () => true);
  place.append(widget.element);
  widget.show();
  return widget;
}

let markup = '';
/**
 * Each side puts its own way of clearing up here, so that tidy undoes whichever ran last.
 */
let end = () => {};

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/** Times of the frames while a finger swipes from month to month, or from week to week, without a rest. */
async function swipe(view: CalendarState['targetView']): Promise<number[]> {
  const widget = open(view);
  const touch = (type: string, clientX: number) =>
    widget.element.dispatchEvent(
      new PointerEvent(type, { clientX, clientY: 300, pointerId: 1, isPrimary: true, pointerType: 'touch' }),
    );
  // A second of rest keeps the work of opening out of the measured frames.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const frames: number[] = [];
  let last = await nextFrame();
  // 240 frames make six swipes of 40 frames. The finger goes down at 350, moves 25 pixels a frame
  // to 75, and lifts at 50 in frame 12. The other 27 frames are left for the movement that
  // follows.
  for (let place = 0; place < 240; place++) {
    const frame = place % 40;
    if (frame === 0) touch('pointerdown', 350);
    if (frame < 12) touch('pointermove', 350 - frame * 25);
    if (frame === 12) touch('pointerup', 50);
    const now = await nextFrame();
    frames.push(now - last);
    last = now;
  }
  widget.dispose();
  return frames;
}

/** A busy machine delays frames anywhere, so each place counts by its best of several runs. */
async function longestFrame(): Promise<number> {
  await prepare();
  let longest = 0;
  for (const view of ['MONTHLY', 'WEEKLY'] as const) {
    const runs = [await swipe(view), await swipe(view), await swipe(view)];
    // Compares the same frame of all three runs. Times of 17, 50 and 16 ms count as 16, while a
    // frame that is slow in every run stays slow.
    const best = runs[0]!.map((_, place) => Math.min(...runs.map((frames) => frames[place]!)));
    longest = Math.max(longest, ...best);
  }
  return longest;
}

export const rows: BenchRow[] = [
  {
    name: 'A month of 1,000 entries, beside the same finished markup set at once',
    limit: 1.5,
    async prepare() {
      await prepare();
      const widget = open('MONTHLY');
      markup = widget.element.outerHTML;
      widget.dispose();
    },
    ours() {
      const widget = open('MONTHLY');
      end = () => widget.dispose();
      // Reading the height forces the browser to lay the page out, so the layout is part of the
      // time on both sides.
      return place.scrollHeight;
    },
    baseline() {
      place.innerHTML = markup;
      end = () => place.replaceChildren();
      return place.scrollHeight;
    },
    tidy: () => end(),
  },
  {
    name: 'Longest frame while swiping through months and weeks of 1,000 entries',
    limit: 34,
    unit: 'ms',
    slowdown: 4,
    figure: longestFrame,
  },
];
