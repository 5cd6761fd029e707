/*
 * Checks how `FormDataMap` keeps the rows of several forms while the user edits them and the
 * server answers. Rows are found by form number and `domId`, and fields by ids such as
 * "Detail2.3.qty". The update flag tells a new row ("A"), an edited one ("E") and a removed one
 * ("D") from an untouched one. The later tests let an answer arrive after further typing, and
 * expect entries that the server has not seen to survive it.
 */
import { expect, test } from 'vitest';
import { readTransaction, writeTransaction, type TransactionRow } from '../contract/index.ts';
import { FormDataMap } from './index.ts';

const row = (formNo: number, domId: number, updateFlag: string, values = {}, selected?: 'Y' | 'N'): TransactionRow => ({
  formNo,
  domId,
  dbId: '',
  ...(selected && { selected }),
  state: { selected: 'N', updateFlag, status: 'O', pkNames: ['a', 'b'] },
  values,
});
/**
 * The rows may belong to other forms than the 1 that is passed: each is found under its own
 * `formNo`.
 */
const mapOf = (...rows: TransactionRow[]) => {
  const map = new FormDataMap();
  map.load(1, rows);
  return map;
};

test('rows come back as they were written, whatever stands in them', () => {
  const rows = [row(1, 3, 'E', { note: 'a ]]> <b> & "c"', status: 'mine', empty: '' }), row(10, 1, 'A', { x: '~~' })];
  expect(readTransaction(writeTransaction({ rows })).rows).toEqual(rows);
  // Form 10 must not turn up among the rows of form 1.
  expect(mapOf(...rows).getRows(1)).toEqual(rows.slice(0, 1));
});

test('a widget finds its value by its field id', () => {
  const map = mapOf(row(2, 3, 'E', { qty: '5', status: 'mine' }));
  // Leading zeros and the ":7" after the row number do not matter.
  expect(map.getValue('Detail002.003:7.qty')).toBe('5');
  // A column wins over the row state's property of the same name: "mine", not "O". `updateFlag` is
  // no column here, so it comes from the state.
  expect(map.getValue('Detail2.3.status')).toBe('mine');
  expect(map.getValue('Detail2.3.updateFlag')).toBe('E');
  expect(map.getValue('Detail2.4.qty')).toBeNull();
  map.setValue('Detail2.3.qty', '6');
  expect(map.getRow(2, 3)?.values.qty).toBe('6');
});

test('a row counts as edited from its first change on', () => {
  const map = mapOf(row(1, 1, '', { note: 'a' }), row(1, 2, 'A', { note: 'a' }));
  // Setting the value that is already there is no edit.
  map.setValue('Detail1.1.note', 'a');
  expect(map.getRow(1, 1)?.state?.updateFlag).toBe('');
  for (const domId of [1, 2]) map.setValue(`Detail1.${domId}.note`, 'b');
  expect(map.getRows(1).map(({ state }) => state?.updateFlag)).toEqual(['E', 'A']);
});

test('rows of a sub-form change under their own parent only', () => {
  const map = mapOf(row(3, 1, '', { item: 'A' }), row(3, 2, '', { item: 'B' }));
  const answer = [row(3, 4, 'A', { item: 'B' })];
  expect(map.loadSubRows(3, 'item', 'B', answer).map(({ domId }) => domId)).toEqual([4]);
  expect(map.getSubRows(3, 'item', 'A')).toHaveLength(1);
});

test('what is saved holds removed rows that the database knows, under numbers that no new row gets', () => {
  const offered = row(3, 1, '', {}, 'N');
  const map = mapOf(
    row(1, 1, 'A'),
    { ...row(2, 1, ''), dbId: 'a' },
    // Some servers leave the key of a saved row empty.
    row(2, 2, ''),
    row(2, 3, 'A'),
    offered,
  );
  for (const domId of [2, 3]) map.removeRow(map.getRow(2, domId)!);
  // The new row 3 vanishes without a trace, and the row of form 3 that is offered but not selected
  // is not saved.
  expect(map.getSavedRows().map(({ formNo, domId, state }) => [formNo, domId, state!.updateFlag])).toEqual([
    [1, 1, 'A'],
    [2, 1, ''],
    [2, 2, 'D'],
  ]);
  // The removed row 2 still holds its number, so the next one is 3, which the discarded new row
  // has freed.
  expect([map.getNextDomId(2), map.getNextDomId(4)]).toEqual([3, 1]);
});

test('an item change brings what the server worked out and leaves what was typed since', () => {
  const map = mapOf(row(1, 1, 'E', { total: '10' }), row(2, 1, 'E', { qty: '3', rate: '10', note: '' }));
  // The copy holds the values as they were sent, so that later typing shows as a difference from
  // it.
  const sent = structuredClone(map.getRows(2));
  map.setValue('Detail2.1.note', 'typed meanwhile');
  const answer = [row(1, 1, 'E', { total: '27' }), row(2, 1, 'E', { qty: '3', rate: '9', note: '', amount: '27' })];
  // Only fields that change are named: `qty` came back the same, and the answer's empty `note`
  // gives way to the typed one.
  expect(map.applyItemChange(answer, sent)).toEqual(['Detail1.1.total', 'Detail2.1.rate', 'Detail2.1.amount']);
  expect(map.getRow(2, 1)?.values).toEqual({ qty: '3', rate: '9', note: 'typed meanwhile', amount: '27' });
});

test('an item change brings the tax lines, unless the user has changed them since', () => {
  const map = mapOf({ ...row(2, 1, 'E'), taxes: 'sent' }, { ...row(2, 2, 'E'), taxes: 'sent' });
  const sent = structuredClone(map.getRows(2));
  map.getRow(2, 2)!.taxes = 'changed';
  map.applyItemChange(
    [1, 2].map((domId) => ({ ...row(2, domId, 'E'), taxes: 'answered' })),
    sent,
  );
  expect(map.getRows(2).map(({ taxes }) => taxes)).toEqual(['answered', 'changed']);
});

test('an answer keeps what it cannot have yet: entries and new rows that were not sent', () => {
  const map = mapOf(row(2, 1, '', { qty: '1', amount: '5' }), row(2, 2, '', { qty: '2', amount: '6' }));
  map.setValue('Detail2.1.qty', '7');
  map.setValue('Detail2.2.qty', '8');
  map.addRow(row(2, 3, 'A', { qty: '9' }));
  // The answer lists row 2 before row 1, yet the rows are expected in the order 1, 2, 3.
  const answer = () => [2, 1].map((domId) => row(2, domId, '', { qty: String(domId), amount: '0' }));
  const rows = () => map.getRows(2).map(({ domId, state, values }) => [domId, values.qty, state?.updateFlag]);

  // Only row 2 is marked as sent, so the answer replaces its 8 with 2 and clears its flag. Row 1
  // keeps the typed 7, but takes the new amount.
  const takeBack = map.markSent([map.getRow(2, 2)!]);
  map.load(2, answer());
  expect([rows(), map.getValue('Detail2.1.amount')]).toEqual([
    [
      [1, '7', 'E'],
      [2, '2', ''],
      [3, '9', 'A'],
    ],
    '0',
  ]);

  map.setValue('Detail2.2.qty', '8');
  // With the mark taken back, the same answer leaves the 8 and its "E" alone.
  takeBack();
  map.load(2, answer());
  expect(rows()[1]).toEqual([2, '8', 'E']);
  map.removeRow(map.getRow(2, 3)!);
  map.load(2, answer());
  expect(rows()).toHaveLength(2);
});
