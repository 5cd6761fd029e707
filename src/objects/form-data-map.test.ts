import { expect, test } from 'vitest';
import { readTransaction, writeTransaction, type TransactionRow } from '../contract/index.ts';
import { FormDataMap, writeBlankForm, type EditorKind } from './index.ts';

const row = (formNo: number, domId: number, updateFlag: string, values = {}, selected?: 'Y' | 'N'): TransactionRow => ({
  formNo,
  domId,
  dbId: '',
  ...(selected && { selected }),
  state: { selected: 'N', updateFlag, status: 'O', pkNames: ['a', 'b'] },
  values,
});
const mapOf = (...rows: TransactionRow[]) => {
  const map = new FormDataMap();
  map.saveAllFormDataMap(writeTransaction({ rows }), 12);
  return map;
};

test('rows come back as they were written, whatever stands in them', () => {
  const rows = [row(1, 3, 'E', { note: 'a ]]> <b> & "c"', status: 'mine', empty: '' }), row(10, 1, 'A', { x: '~~' })];
  expect(readTransaction(writeTransaction({ rows })).rows).toEqual(rows);
  expect(mapOf(...rows).getRows(1)).toEqual(rows.slice(0, 1));
});

test('a widget finds its value by its field id', () => {
  const map = mapOf(row(2, 3, 'E', { qty: '5', status: 'mine' }));
  expect(map.getValue('Detail002.003:7.qty')).toBe('5');
  expect(map.getValue('Detail2.3.status')).toBe('mine');
  expect(map.getValue('Detail2.3.updateFlag')).toBe('E');
  expect(map.getValue('Detail2.4.qty')).toBeNull();
  map.setValue('Detail2.3.qty', '6');
  expect(map.getRow(2, 3)?.values.qty).toBe('6');
});

test('a row counts as edited from its first change on', () => {
  const map = mapOf(row(1, 1, '', { note: 'a' }), row(1, 2, 'A', { note: 'a' }));
  map.setValue('Detail1.1.note', 'a');
  expect(map.getRow(1, 1)?.state?.updateFlag).toBe('');
  for (const domId of [1, 2]) map.setValue(`Detail1.${domId}.note`, 'b');
  expect(map.getRows(1).map(({ state }) => state?.updateFlag)).toEqual(['E', 'A']);
});

test('rows of a sub-form change under their own parent only', () => {
  const map = mapOf(row(3, 1, '', { item: 'A' }), row(3, 2, '', { item: 'B' }));
  const answer = writeTransaction({ rows: [row(3, 4, 'A', { item: 'B' })] });
  expect(map.loadSubRows(3, 'item', 'B', answer).map(({ domId }) => domId)).toEqual([4]);
  expect(map.getSubRows(3, 'item', 'A')).toHaveLength(1);
});

test('a step sends the fields of its form, lists with commas, and marks them as changed', () => {
  const map = mapOf(
    row(1, 1, 'E', { tags: 'a~~b', 'tags~visible~': '1', status: 'mine' }),
    row(10, 1, 'E', { other: '1' }),
  );
  const sent = new URLSearchParams(map.getFieldParameters());
  expect(sent.get('Detail1.1.tags')).toBe('a,b');
  expect(sent.get('Detail1.1.status')).toBe('mine');
  expect(sent.get('Detail1.1.ATTRIBUTE_NODE')).toContain('IS_CHANGE="Y"');
  expect([...sent.keys()].filter((key) => /~|Detail10/.test(key))).toEqual([]);
});

test.each<[EditorKind, number[]]>([
  ['trans', [1, 2]],
  ['wizard', [1, 3, 4]],
])('a finished %s editor hands over its rows', (kind, expected) => {
  const map = mapOf(row(1, 1, 'A'), row(1, 2, 'E', {}, 'N'), row(1, 3, 'D'), row(1, 4, '', {}, 'Y'));
  const rows = readTransaction(map.generateAllFormXML(kind)).rows;
  expect(rows.map(({ domId }) => domId)).toEqual(expected);
});

test('deleted rows do not count, but keep their numbers', () => {
  const map = mapOf(row(2, 1, ''), row(2, 2, ''), row(2, 5, 'D'));
  expect([map.countRows(2), map.getNextDomId(2), map.getNextDomId(3)]).toEqual([2, 6, 1]);
});

test('an item change brings what the server worked out and leaves what was typed since', () => {
  const map = mapOf(row(1, 1, 'E', { total: '10' }), row(2, 1, 'E', { qty: '3', rate: '10', note: '' }));
  for (const name of ['amount', 'Detail2.1.rate', 'rate', 'note']) map.mandatory.set(name, '');
  const sent = map.getFormXml(2);
  map.setValue('Detail2.1.note', 'typed meanwhile');
  const answer = [row(1, 1, 'E', { total: '27' }), row(2, 1, 'E', { qty: '3', rate: '9', note: '', amount: '27' })];
  expect(map.applyItemChange(writeTransaction({ rows: answer }), sent, 'qty')).toEqual([
    'Detail1.1.total',
    'Detail2.1.rate',
    'Detail2.1.amount',
  ]);
  expect(map.getRow(2, 1)?.values).toEqual({ qty: '3', rate: '9', note: 'typed meanwhile', amount: '27' });
  map.removeItmChangeMandatoryFieldsFromMandatoryMap('qty');
  expect([...map.mandatory.keys()]).toEqual(['note']);
});

test('a transaction can begin without the server', () => {
  const blank = writeBlankForm("o'brien", { fields: [], groupBoxes: [], keyFields: [] });
  expect(blank).toContain("<Detail1 objName='o&#39;brien' objContext='1' dbID='' domID='1'><attribute selected='N'");
  const map = new FormDataMap();
  expect(map.load(1, blank)).toMatchObject([{ domId: 1, state: { updateFlag: 'A', status: 'N' } }]);
});
