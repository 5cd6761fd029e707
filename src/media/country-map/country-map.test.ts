/*
 * Draws the map in a detached element and reads the outcome from its labels and notes.
 */
import { expect, test } from 'vitest';
import { CountryMap } from './index.ts';

test('states are found by their common other names, and values without a place are listed', async () => {
  const names = ['Orissa', 'Jammu & Kashmir', 'Tamilnadu', 'Chattisgarh', 'A street', ''];
  const place = document.createElement('div');
  await new CountryMap(place).draw({ title: 'Bought in', values: new Map(names.map((name, at) => [name, at + 1])) });
  // The picture has a label too, so the title is among the results.
  const states = [...place.querySelectorAll('[aria-label]')].map((state) => state.ariaLabel);
  expect(states.toSorted()).toEqual([
    'Bought in',
    'Chhattisgarh: 4',
    'Jammu and Kashmir: 2',
    'Odisha: 1',
    'Tamil Nadu: 3',
  ]);
  // Drawing empties the note for a pressed state, so only the unmatched names remain.
  expect(place.textContent).toBe('Not on the map: A street: 5, No state: 6');
});
