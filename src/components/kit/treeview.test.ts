/*
 * The tests cover how flat rows become a tree, and how checks spread through it. The first calls
 * the tree builder directly, while the others show the component, click or type, and compare the
 * emitted leaf values. What a parent shows follows from its leaves, so the tests look at both the
 * ARIA state and the emitted list.
 */
import { show } from '../core/for-tests.ts';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { QVTreeviewComponent, treeOf, type TreeItem } from './treeview.ts';

/**
 * Maya is her own boss, and Ann and Ben name each other, so both kinds of circle are covered.
 */
const rows = [
  { id: 'Lena', CODE: 'L', BOSS: 'M' },
  { id: 'Maya', CODE: 'M', BOSS: 'M' },
  { id: 'Omar', CODE: 'O', BOSS: 'M' },
  { id: 'Tom', CODE: 'T', BOSS: 'L' },
  { id: 'Ann', CODE: 'A', BOSS: 'B' },
  { id: 'Ben', CODE: 'B', BOSS: 'A' },
];
const layout = { value: 'CODE, BOSS', parent: 'BOSS', template: '<b>{{CODE}}</b>' };

test('rows stand under those that they name, and none is lost', () => {
  const namesOf = (items: TreeItem[] = []): unknown[] =>
    items.map(({ text, children }) => [text, ...namesOf(children)]);
  // The order of the rows decides who stays on top of a circle: Ann comes first and goes under
  // Ben, so Ben can no longer go under her.
  expect(namesOf(treeOf(rows, layout))).toEqual([
    ['Maya', ['Lena', ['Tom']], ['Omar']],
    ['Ben', ['Ann']],
  ]);
});

test('a parent and its children are checked together, and the leaves are told', async () => {
  const onSelect = vi.fn();
  const items = treeOf(rows, layout);
  await show(QVTreeviewComponent, { items, layout, itemTemplate: 'right-expand', selectedValues: ['O'], onSelect });
  const item = (name: string) => page.getByRole('treeitem', { name: new RegExp(`^${name}\\b`) });
  const stateOf = (name: string) => item(name).element().ariaChecked;
  await expect.element(item('T')).toBeVisible();
  // Of Maya's leaves, Tom and Omar, only Omar is checked, hence "mixed". Lena has just Tom below
  // her and is unchecked.
  expect([stateOf('M'), stateOf('O'), stateOf('L')]).toEqual(['mixed', 'true', 'false']);
  await item('L').click();
  // The values come in the order of the tree, not of the clicks: Tom stands under Lena, before
  // Omar.
  expect(onSelect).toHaveBeenLastCalledWith(['T', 'O']);
  await expect.poll(() => stateOf('M')).toBe('true');
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(item('T')).not.toBeInTheDocument();
  // The focus goes from Lena up to Maya. All her leaves are checked by now, so Enter clears them,
  // the hidden Tom included.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect(onSelect).toHaveBeenLastCalledWith([]);
});

test('a parent checks and clears its children beside one that is disabled', async () => {
  const onSelect = vi.fn();
  const children = [
    { text: 'North', value: 'N' },
    { text: 'South', value: 'S', disabled: true },
  ];
  await show(QVTreeviewComponent, { items: [{ text: 'All', children }], onSelect });
  const all = page.getByRole('treeitem', { name: 'All' });
  await all.click();
  await all.click();
  // South never counts. If it did, "All" could not become fully checked and the second click would
  // not clear North.
  expect(onSelect.mock.calls).toEqual([[['N']], [[]]]);
});
