/*
 * Checks the editor readers and writers by round trips and fixed answers. Finish answers are built
 * with `writeTransaction`, set among "~" parts and read back, so they depend on writer and reader
 * agreeing. The other tests use plain values and share no state.
 */
import { expect, test } from 'vitest';
import { isNoSummary, readFinishAnswer, readPreference, writeFieldParameters, writeTransaction } from './index.ts';

const saved = (remarks: string) =>
  writeTransaction({ tranId: 'SO-1', rows: [{ formNo: 1, domId: 1, dbId: 'SO-1', values: { remarks } }] });

// The third text begins with an empty Root document, so the "~#~" position has to be tried before
// the start of the text.
test.each([
  ['alone, with the separators in a text', saved('2~#~3~#~a~b~c~d~e'), '2~#~3~#~a~b~c~d~e'],
  ['among other parts', `a~#~b~#~1~2~3~${saved('about ~ 5')}~5`, 'about ~ 5'],
  ['as the last of these parts', `<Root></Root>~#~b~#~1~2~3~${saved('a ~#~ b')}`, 'a ~#~ b'],
  ['before another part', `${saved('a ~ b')}~7`, 'a ~ b'],
  ['as the sixth part', `Success~SO-1~~4~5~${saved('</Root> ~ 5')}~<Root>7</Root>`, '</Root> ~ 5'],
])('a saved transaction comes %s', (_, text, remarks) => {
  expect(readFinishAnswer(text)).toMatchObject({ tranId: 'SO-1', rows: [{ values: { remarks } }] });
});

test('the key of a saved transaction may stand in another part than its data', () => {
  // The sixth part, the data, has no key, so the search through the parts finds it in the third.
  const answer = `1~2~<Root><prv_tran_id>SO-1</prv_tran_id></Root>~4~5~${writeTransaction({ rows: [] })}`;
  expect(readFinishAnswer(answer).tranId).toBe('SO-1');
});

test('a step sends the fields of a row, hidden lists with commas, and marks them as changed', () => {
  const state = { selected: 'N', updateFlag: 'E', status: 'O', pkNames: ['a', 'b'] };
  // The column `status` shares its name with a member of `state`, yet its own value is sent.
  const values = { tags: 'a~~b', 'tags~visible~': '0', status: 'mine', remarks: 'about~~5' };
  const row = { formNo: 1, domId: 1, dbId: '', state, values };
  const sent = new Map(writeFieldParameters(row, (name) => name === 'tags'));
  const texts = ['tags', 'status', 'remarks'].map((name) => sent.get(`Detail1.1.${name}`));
  expect(texts).toEqual(['a,b', 'mine', 'about~~5']);
  expect(sent.get('Detail1.1.ATTRIBUTE_NODE')).toContain('IS_CHANGE="Y"');
  expect([...sent.keys()].join()).not.toContain('~');
});

test.each([
  ["<?xml version='1.0'?>\r\n<Root>\n</Root>", true],
  ['<Root/>', true],
  ['false', true],
  ['<Root><p>Saved</p></Root>', false],
  ['<p>false</p>', false],
])('%j holds no summary: %s', (text, expected) => expect(isNoSummary(text)).toBe(expected));

// An empty list or an empty text reads as off and does not throw.
test.each([
  ['{"TAX":[["TRUE"]]}', true],
  ['{"TAX":[[true]]}', true],
  ['{"TAX":[]}', false],
  ['', false],
])('the preference %j is on: %s', (text, expected) => expect(readPreference(text, 'TAX')).toBe(expected));
