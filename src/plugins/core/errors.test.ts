import { expect, test } from 'vitest';
import { parseServerError } from './errors.ts';

const errors = (type: string, content: string) =>
  `<Root><Errors><error id="E1" type="${type}">${content}</error></Errors></Root>`;

test.each([
  ['a document', '<Document><ID Document_Id="D1"/></Document>', null],
  [
    'a refusal',
    errors('E', '<message>Full</message><description>Ask IT</description>'),
    'E~SEP~Message : Full\nDescription : Ask IT',
  ],
  ['a warning', errors('W', '<message>Is it the right one?</message>'), 'W~SEP~Message : Is it the right one?\n'],
  ['an unreadable error', '<Errors><error id="1">', 'E~SEP~<Errors><error id="1">'],
  [
    'an access that has ended',
    errors('E', '<description><![CDATA[INVALID_ACCESS]]></description>'),
    'E~SEP~Session timeout, can not continue.',
  ],
  ['a document that is none', 'ERR_MSG :INVALID_DOCUMENT', 'E~SEP~'],
])('the server tells of %s', (_, answer, error) => {
  expect(parseServerError(answer, true)).toBe(error);
});
