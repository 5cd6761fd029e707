/*
 * Drives the form builder in a real browser, by typing and pressing as a user does, and checks
 * what it submits, which faults it shows and when it forgets its entries. `show` mounts the
 * component with its inputs and output handlers. Where a test has to change an input later, it
 * passes a signal and sets it.
 */
import { show } from '../../core/for-tests.ts';
import { signal } from '@angular/core';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { DynamicFormBuilderComponent } from './dynamic-form.ts';
import type { FormField } from './form-field.ts';

/**
 * Builds new objects at each call, so two lists are equal in content but not identical. The
 * default 'x' is no key of the options, which shows that the first option is taken whatever
 * `defaultVal` says.
 */
const fields = (): FormField[] => [
  { name: 'name', type: 'text', label: 'Name' },
  { name: 'born', type: 'date', label: 'Born' },
  { name: 'kind', type: 'dropdown', defaultVal: 'x', options: [{ key: 'S', label: 'Son' }, { key: 'D' }] },
  {
    name: 'news',
    type: 'checkbox',
    options: [
      { key: 'A', value: true },
      { key: 'B', value: false },
    ],
  },
];
/** Presses as slowly as a hand does. A button that moves away meanwhile gets no click. */
const press = () => page.getByRole('button', { name: 'Submit' }).click({ delay: 150 });
/**
 * A locator searches anew at each use, so it can be made before a form is on the page.
 */
const name = page.getByRole('textbox', { name: 'Name' });
const faults = () => [...document.querySelectorAll('[role=alert]')].map((one) => one.textContent);

test('a form is told when all but its boxes is filled in', async () => {
  const onSubmit = vi.fn();
  await show(DynamicFormBuilderComponent, { fields: fields(), onSubmit });
  await page.getByRole('textbox', { name: 'Born' }).fill('31/02/2020');
  await press();
  // Born has two alerts: the date input complains about the text, and the field about its control,
  // which got no value from it. The drop-down has none, because its first option is already
  // chosen.
  await expect.poll(faults).toEqual(['Please fill in Name.', '"31/02/2020" is not a date.', 'Please fill in Born.']);
  // The refused form focuses its first invalid box, so the typing that follows needs no click.
  await expect.element(name).toHaveFocus();
  await userEvent.keyboard('Ann');
  await page.getByRole('textbox', { name: 'Born' }).fill('1/2/2020');
  await press();
  // The date arrives with two-digit day and month, although "1/2/2020" was typed.
  const entered = { name: 'Ann', born: '01/02/2020', kind: 'S', news: { A: true, B: false } };
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith(entered);
});

test('a value that its field finds wrong is not sent, and its fault shows', async () => {
  const onSubmit = vi.fn();
  const findFault = (text: string) => (text === 'Ann' ? undefined : `${text} is unknown.`);
  await show(DynamicFormBuilderComponent, { fields: [{ ...fields()[0]!, findFault }], onSubmit });
  await name.fill('Bob');
  await press();
  // The field's own text replaces the general "Please fill in" message.
  await expect.poll(faults).toEqual(['Bob is unknown.']);
  await name.fill('Ann');
  await press();
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith({ name: 'Ann' });
});

test('the browser itself moves the focus when a finger presses a button', async () => {
  await show(DynamicFormBuilderComponent, { fields: fields() });
  await name.fill('Ann');
  const button = page.getByRole('button', { name: 'Submit' }).element();
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerType: 'touch' }));
  // `dispatchEvent` returns false when a handler has prevented the default. That is possible only
  // for a cancelable event; without the flag this check would pass in any case.
  const isLeftToBrowser = button.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
  expect(isLeftToBrowser).toBe(true);
});

test('what was entered stays with an equal list and after a refusal, and goes when that is cleared', async () => {
  const [list, errorFlag] = [signal(fields()), signal(false)];
  await show(DynamicFormBuilderComponent, { fields: list, errorFlag });
  await name.fill('Ann');
  const stays = async () => {
    // Waits for a frame, so that the changed inputs can take effect. Otherwise the check could
    // pass on the form as it was before the change.
    await new Promise((resolve) => requestAnimationFrame(resolve));
    await expect.element(name).toHaveValue('Ann');
  };
  list.set(fields());
  await stays();
  // The flag is set before the list shrinks to one field, so the old form stays with all its
  // fields, including the drop-down. Clearing the flag then builds the form from the short list.
  errorFlag.set(true);
  list.set(fields().slice(0, 1));
  await stays();
  await expect.element(page.getByRole('combobox')).toBeInTheDocument();
  errorFlag.set(false);
  await expect.element(name).toHaveValue('');
  await expect.element(page.getByRole('combobox')).not.toBeInTheDocument();
});

test('a form that begins anew has no files', async () => {
  // Begins set, because clearing it starts the form anew even though the list of fields stays the
  // same.
  const errorFlag = signal(true);
  await show(DynamicFormBuilderComponent, { fields: [{ name: 'proof', type: 'file' }], errorFlag });
  await userEvent.upload(page.getByLabelText('browse'), new File(['x'], 'licence.txt'));
  await expect.element(page.getByText('licence.txt')).toBeVisible();
  errorFlag.set(false);
  await expect.element(page.getByText('licence.txt')).not.toBeInTheDocument();
});
