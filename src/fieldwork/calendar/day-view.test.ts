/*
 * Drags entries of a week that is really laid out, and checks the time that is reported and the
 * look that remains. The view must be in the document with a size, because days are found by the
 * positions of their columns. An hour is 60 pixels high, so pixels downwards in these tests are
 * minutes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { readCalendar, writeCalendar, type Appointment } from '../../contract/index.ts';
import './calendar.css';
import { DayView } from './day-view.ts';
import { indexDays } from './entry-places.ts';
import type { Move } from './page.ts';

/** Opens the week of Monday, 6 May 2024 with one entry, and returns what is needed to drag it. */
function openWeek(start: string, end: string, allDay?: string) {
  const answer = readCalendar(writeCalendar({ entries: [{ title: 'Visit', start, end, allDay }] }), 'dd/MM/yyyy');
  const entry: Appointment = answer.entries[0]!;
  const month = { ...answer, days: indexDays(answer.entries), text: '', answeredAt: 0 };
  const view = new DayView(new Date(2024, 4, 6), 'WEEKLY', {
    calObjName: '',
    dayCount: 1,
    rem: 16,
    highlightedDate: null,
    monthOf: () => month,
    canMove: () => true,
  });
  onTestFinished(() => view.dispose());
  view.element.style.cssText = 'position: static; display: grid; width: 1600px; height: 400px';
  document.body.append(view.element);
  // The width must be known before the entries are drawn. A day gets (1600 - 3.2 * 16) / 7, about
  // 221 pixels, which is more than the 130 that an entry needs to show its time.
  view.fit(1600);
  view.update();
  // With 08:00 at the top, an entry at 09:00 begins 60 pixels below the edge, outside the 48
  // pixels in which a drag scrolls.
  view.scrollTop = 8 * 60;
  const element = view.element.querySelector<HTMLElement>('[data-entry]')!;
  const onMove = vi.fn<(move: Move) => void>();
  // The pressed part decides what the drag does: the lower edge changes the end, the entry itself
  // its start.
  const begin = (part = '') => {
    const { left, top } = element.getBoundingClientRect();
    const target = part ? element.querySelector(part)! : element;
    return view.startDrag(entry, element, { x: left + 5, y: top + 5, target, byMouse: true }, onMove);
  };
  return { view, element, begin, onMove, dayWidth: view.element.querySelector<HTMLElement>('.cal-day')!.offsetWidth };
}
const textOf = ({ start, end }: Move) =>
  [start, end].map((date) => `${date.getDate()}. ${date.toTimeString().slice(0, 5)}`).join(' to ');

// 32 pixels are rounded to 30 minutes and 40 to 45. A move by 99 days stops at Sunday the 12th,
// the last of the week. An entry of 60 minutes can lose 45 at most, as 15 must remain.
test.each([
  ['goes to another day and time, in steps of a quarter', '', 1, 32, '7. 09:30 to 7. 10:30'],
  ['stays in its week and day', '', 99, -9999, '12. 00:00 to 12. 01:00'],
  ['gets longer', '.appt-end', 3, 40, '6. 09:00 to 6. 10:45'],
  ['keeps a quarter of an hour', '.appt-end', 0, -500, '6. 09:00 to 6. 09:15'],
])('a dragged entry %s', (_, part, days, down, expected) => {
  const { element, begin, onMove, dayWidth } = openWeek('06/05/2024 09:00', '06/05/2024 10:00');
  const drag = begin(part);
  const motion = { right: days * dayWidth, down, speed: 0 };
  // No frame passes between moving and dropping, so scrolling at the edge cannot change the
  // expected times.
  drag.move(motion);
  expect(element.querySelector('.cal-time')!.textContent).not.toContain('09:00 – 10:00');
  drag.drop(motion);
  expect(onMove.mock.calls.map(([move]) => textOf(move))).toEqual([expected]);
});

test('an entry of whole days goes to other days only', () => {
  const { begin, onMove, dayWidth } = openWeek('06/05/2024', '07/05/2024', 'Y');
  const motion = { right: 2 * dayWidth, down: 300, speed: 0 };
  const drag = begin();
  drag.move(motion);
  drag.drop(motion);
  // The entry lasts to the end of 7 May, which is midnight of the 8th. Two days later that is the
  // 10th; the 300 pixels downwards count for nothing.
  expect(onMove.mock.calls.map(([move]) => textOf(move))).toEqual(['8. 00:00 to 10. 00:00']);
});

test('an entry at the edge scrolls the hours; cancelled or dropped in its place, it is as it was', async () => {
  const { view, element, begin, onMove } = openWeek('06/05/2024 09:00', '06/05/2024 10:00');
  // These are the four things that a drag changes on the element: label, class, shift and height.
  const look = () => [element.textContent, element.className, element.style.transform, element.style.height];
  const before = look();
  for (const part of ['', '.appt-end']) {
    view.scrollTop = 8 * 60;
    const drag = begin(part);
    drag.move({ right: 0, down: 400, speed: 0 });
    const time = element.querySelector('.cal-time')!.textContent;
    // The pointer rests below the lower edge, so each frame scrolls by 8 pixels. Getting from 480
    // past 540 takes eight frames.
    await vi.waitFor(() => expect(view.scrollTop).toBeGreaterThan(9 * 60));
    expect(element.querySelector('.cal-time')!.textContent).not.toBe(time);
    drag.cancel();
    const { scrollTop } = view;
    // Several frames fit into this wait. Scrolling that went on after the cancelling would show as
    // another position.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect([view.scrollTop, look()]).toEqual([scrollTop, before]);
  }
  const drag = begin();
  // Three pixels round to no day and no quarter of an hour, so the drop counts as a cancelled drag
  // and reports nothing.
  drag.move({ right: 3, down: 3, speed: 0 });
  drag.drop({ right: 3, down: 3, speed: 0 });
  expect([look(), onMove.mock.calls]).toEqual([before, []]);
});
