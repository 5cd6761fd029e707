/*
 * Checks through the real popup that the draft of a meeting that starts now is restored by its
 * length, not by its old end time. The clock is set by hand, and the invitation is opened twice on
 * different days.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { DialogPopup } from '../../kit/index.ts';
import { offerMeetings } from './meeting.ts';

afterEach(() => void vi.useRealTimers());

const inputs = () => [...document.querySelectorAll<HTMLInputElement>('.meeting-popup input')];
const startMeeting = async () => {
  offerMeetings('G1', document.body);
  // The options and the popup appear asynchronously, so both are waited for.
  const option = await vi.waitFor(() => {
    const found = [...document.querySelectorAll<HTMLElement>('button')].find((one) => one.textContent === 'Start Now');
    expect(found).toBeDefined();
    return found!;
  });
  option.click();
  // Two boxes, description and end: the start has no field when the meeting begins at once.
  await vi.waitFor(() => expect(inputs()).toHaveLength(2));
};

test('a meeting that starts now keeps its length when its invitation is opened again the next day', async () => {
  startSession('MAYA');
  // Only Date is replaced; timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 4, 20, 0) });
  await startMeeting();
  const [description, end] = inputs();
  // Setting a value fires no event. The popup saves its draft on an input event that bubbles up to
  // it.
  Object.assign(description!, { value: 'Prices' }).dispatchEvent(new Event('input', { bubbles: true }));
  Object.assign(end!, { value: '20:30' }).dispatchEvent(new Event('input', { bubbles: true }));
  DialogPopup.hideAll();
  vi.setSystemTime(new Date(2027, 0, 5, 10, 0));
  await startMeeting();
  expect(inputs().map(({ value }) => value)).toEqual(['Prices', '10:30']);
});
