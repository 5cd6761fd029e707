/*
 * Checks the look-up contract by sending values through its writers and readers. Definitions
 * travel as attributes of a POPUP element and, for answers, as XML under METADATA. Records come
 * back from the XML answer or from JSON, and both end as rows of texts with the same columns.
 */
import { describe, expect, test } from 'vitest';
import { parseXml } from '../base/index.ts';
import { PophelpMetadata, readPophelpAnswer, writePophelpAnswer } from './pophelp.ts';

const read = (definition: Partial<PophelpMetadata>) =>
  PophelpMetadata.read(parseXml(PophelpMetadata.write(definition)).documentElement);

describe('the definition of a lookup', () => {
  test('comes back from its POPUP element, with the empty text for what is not told', () => {
    const definition = read({ fieldName: 'cust_code', sqlStr: "a < 'b' & c" });
    // The reader goes through its own list of fields, not the element's attributes, so a
    // definition with two texts still has all 39 members.
    expect(Object.keys(definition)).toHaveLength(39);
    expect(definition).toMatchObject({ fieldName: 'cust_code', sqlStr: "a < 'b' & c", dataModelName: '' });
  });

  test('is readable XML whatever its texts hold, with the bracket that readers expect', () => {
    const definition = read({ msgTitle: 'Cash & Carry <1>', sqlStr: 'x ]]> y', multiOpt: '1' });
    const root = parseXml(PophelpMetadata.toXml(definition, 'a&b'));
    const textOf = (name: string) => root.querySelector(`DOCUMENTROOT > METADATA > ${name}`)?.textContent;
    // FIELD_NAME comes from the second argument of `toXml`, as the definition's own name is empty
    // here. The "]]>" inside the query must not end its CDATA section early.
    expect(['FIELD_NAME', 'MSG_TITLE', 'SQL_STR', 'MULTIPLE_OPT', 'LAYOUT'].map(textOf)).toEqual([
      'a&b',
      'Cash & Carry <1>',
      '[x ]]> y',
      '1',
      '',
    ]);
  });

  test.each([
    ['2', 2],
    ['', 3],
    ['abc', 3],
  ])('a search length of "%s" is %i', (autoMinLen, length) => {
    // Only digits count as a length. Without that check, the empty text would become 0 instead of
    // 3.
    expect(PophelpMetadata.searchLength(read({ autoMinLen }))).toBe(length);
  });
});

describe('the records of a lookup', () => {
  const rows = [{ cust_code: 'C1', cust_name: 'A <b> & "c" ]]>' }];

  test('come back from the server as they were', () => {
    const answer = readPophelpAnswer(writePophelpAnswer({ rows, multiple: true, defaultCol: 2 }));
    expect(answer).toMatchObject({ rows, multiple: true, defaultCol: 2 });
  });

  // `id` and `value` are dropped only where another column repeats them in every row: `size`
  // equals `id` in the first row (7) but not in the second (9 and 8), so `id` stays. The longest
  // row sets the column order, which puts `city` before `name`.
  test.each([
    ['a data model', { DETAILS: [{ id: 'C1', value: rows[0]!.cust_name, ...rows[0] }] }, rows],
    ['a bare list of options', [{ id: 'C1', value: 'A' }], [{ id: 'C1', value: 'A' }]],
    [
      'a list whose key column is called "id"',
      [
        { id: 7, descr: 'North', size: 7 },
        { id: 8, descr: 'South', size: 9 },
      ],
      [
        { id: '7', descr: 'North', size: '7' },
        { id: '8', descr: 'South', size: '9' },
      ],
    ],
    [
      'a list that leaves out empty columns',
      [
        { code: 'C1', name: 'A' },
        { code: 'C2', city: 'Bergen', name: 'B' },
      ],
      [
        { code: 'C1', city: '', name: 'A' },
        { code: 'C2', city: 'Bergen', name: 'B' },
      ],
    ],
  ])('are found in %s', (_, json, expected) => {
    expect(readPophelpAnswer(JSON.stringify(json)).rows).toEqual(expected);
  });

  test.each(['{"a": 1}', '<broken', ''])('are not read out of %s', (text) => {
    expect(() => readPophelpAnswer(text)).toThrow();
  });
});
