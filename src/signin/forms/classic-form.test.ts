import { expect, test, vi } from 'vitest';
import { ClassicForm } from './classic-form.ts';

test('a device that keeps nothing offers neither work without a network nor a kept password', () => {
  localStorage.clear();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  const form = new ClassicForm({ userId: '', hostUrl: '', signIn: () => Promise.resolve(), otherButtons: {} });
  const boxes = [...form.element.querySelectorAll<HTMLInputElement>('[type=checkbox]')];
  expect(boxes.map(({ checked, disabled }) => [checked, disabled])).toEqual([
    [false, true],
    [false, true],
  ]);
});
