/*
 * Checks that a TransactionReader, which reuses rows kept from the answer before, returns what a
 * full parse by readTransaction does, even after a caller has edited the returned rows.
 */
import { expect, test } from 'vitest';
import { readTransaction, TransactionReader, writeTransaction, type TransactionRow } from './index.ts';

const row = (domId: number, remarks: string): TransactionRow => ({
  formNo: 2,
  domId,
  dbId: '',
  state: { selected: 'N', updateFlag: 'A', status: 'N', pkNames: ['item'] },
  values: { item: `I${domId}`, remarks },
});
/**
 * 200 rows of more than 100 characters each pass the 20,000 below which the reader parses the
 * whole text and keeps no rows.
 */
const lines = (count: number, remarks = '') => Array.from({ length: count }, (_, index) => row(index + 1, remarks));

test.each([
  ['a changed row', [...lines(200), row(201, 'new')]],
  ['rows that are gone, and others in another order', lines(150).toReversed()],
  ['other forms', [{ ...row(1, ''), formNo: 1 }, ...lines(200)]],
  ['markup of rows within texts', [...lines(200), row(201, '</Detail2><Detail2 domID="9">')]],
  ['tax lines of their own', [...lines(200), { ...row(1, ''), formNo: -1 }]],
])('an answer that repeats most of the one before is read as any other: %s', (_, rows) => {
  const reader = new TransactionReader();
  const before = writeTransaction({ editFlag: 'A', rows: lines(200) });
  // Values that the user types into the rows do not change the reader's own rows.
  for (const { values } of reader.read(before).rows) values.remarks = 'typed';
  // The first answer comes again last, so the same reader must also go back to the earlier rows.
  for (const text of [writeTransaction({ editFlag: 'E', rows }), before])
    expect(reader.read(text)).toEqual(readTransaction(text));
});

test('markup in a CDATA section counts as text', () => {
  const text = writeTransaction({ rows: lines(200) }).replace(
    '<remarks></remarks>',
    '<remarks><![CDATA[</Detail2> <Detail3 >]]></remarks>',
  );
  // Without this, a replace that found nothing would let the test pass with no CDATA in the text.
  expect(text).toContain('CDATA');
  expect(new TransactionReader().read(text)).toEqual(readTransaction(text));
});
