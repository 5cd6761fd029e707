/*
 * These browser tests drive the time picker as a user would, by its clock, its dial and its two
 * text fields, and compare the times that it emits. Each test opens a fresh picker through a
 * shared helper, which hands back a reader for the emitted times. The clock's own state reaches
 * the fields only with "OK", so the tests read the result after that press. The last test also
 * covers faulty input, which must raise an alert and emit nothing.
 */
import { show } from '../core/for-tests.ts';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { QVTimePickerComponent, type TimeSelection } from './time-picker.ts';

/**
 * The returned function reads the calls at the moment it is used, so a test can call it repeatedly
 * and sees each emitted time so far, in order.
 */
async function open(qvValue = '') {
  const onTimeSelection = vi.fn<(time: TimeSelection) => void>();
  await show(QVTimePickerComponent, { qvValue, onTimeSelection });
  return () =>
    onTimeSelection.mock.calls.map(([{ hhTime, mmTime, amPmTimePopUp }]) => `${hhTime}:${mmTime} ${amPmTimePopUp}`);
}
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

// Columns: value at the start, hour on the clock, half of the day to press, result. For "00:05"
// the clock shows 0 % 12 || 12 = 12, and PM then gives 12 % 12 + 12 = 12, which is noon.
test.each([
  ['15:05', '3', 'PM', '15:05 PM'],
  ['00:05', '12', 'PM', '12:05 PM'],
  ['12:05', '12', 'AM', '00:05 AM'],
  ['', '12', 'AM', '00:00 AM'],
])('the clock opens for "%s" at %s; with %s it gives %s', async (value, hour, half, result) => {
  const chosen = await open(value);
  await press('Time, clock');
  await expect.element(page.getByRole('button', { name: `${hour} hours`, exact: true })).toBeVisible();
  await press(half);
  await press('OK');
  expect(chosen()).toEqual([result]);
});

test('a finger turns the dial: first the hour, then the minute', async () => {
  const chosen = await open('09:00');
  await press('Time, clock');
  const dial = page.getByRole('slider').element();
  // Taps at a part of a full turn, clockwise from the top, at 0.8 of the radius: 4 / 12 is the
  // place of four o'clock.
  const tapAt = (turn: number) => {
    const { left, top, width } = dial.getBoundingClientRect();
    const [x, y] = [Math.sin(turn * 2 * Math.PI), -Math.cos(turn * 2 * Math.PI)];
    const at = {
      clientX: left + (width / 2) * (1 + 0.8 * x),
      clientY: top + (width / 2) * (1 + 0.8 * y),
      pointerId: 1,
    };
    // A browser throws when it is to capture a pointer that is not active, and a made-up event has
    // no active pointer.
    vi.spyOn(dial as HTMLElement, 'setPointerCapture').mockImplementation(() => {});
    for (const type of ['pointerdown', 'pointerup']) dial.dispatchEvent(new PointerEvent(type, at));
  };
  tapAt(4 / 12);
  // The first tap must have switched the dial to minutes. These events carry no pointer type
  // "touch", so 43 is not rounded to 45.
  tapAt(43 / 60);
  await press('OK');
  expect(chosen()).toEqual(['04:43 AM']);
});

test('the fields take digits, steps and whole times, and no time that no clock has', async () => {
  const chosen = await open();
  const [hours, minutes] = ['hours', 'minutes'].map((name) => page.getByRole('textbox', { name: `Time, ${name}` }));
  await hours!.click();
  // The "x" is held back, which leaves 23. The step up from 59 gives (59 + 1 + 60) % 60 = 0, and
  // reports 23:00 at once.
  await userEvent.keyboard('2x3{Tab}59{ArrowUp}');
  await expect.element(minutes!).toHaveValue('00');
  await minutes!.fill('7:45');
  // The hour is padded to "07" only when the focus leaves both fields, after the two tabs.
  await expect.element(hours!).toHaveValue('7');
  await userEvent.keyboard('{Tab}{Tab}');
  expect(chosen()).toEqual(['23:00 PM', '07:45 AM']);
  await hours!.fill('27');
  // A blur without a next element counts as leaving the group, and so starts the check.
  (hours!.element() as HTMLElement).blur();
  await expect.element(page.getByRole('alert')).toHaveTextContent('There is no 27:45.');
  expect(chosen()).toHaveLength(2);
});
