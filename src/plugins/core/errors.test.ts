/*
 * Runs literal server answers through the error parser and compares the exact text returned,
 * covering refusals, warnings, incomplete XML and user text that merely looks like an error.
 */
import { expect, test } from 'vitest';
import { parseServerError } from './errors.ts';

/**
 * The content goes in unescaped, so rows can pass nested tags or CDATA.
 */
const errors = (type: string, content: string) =>
  `<Root><Errors><error id="E1" type="${type}">${content}</error></Errors></Root>`;

// A message keeps its trailing line break even without a description, and a missing type becomes
// "E", as the cut error shows.
test.each([
  ['a document', '<Document><ID Document_Id="D1"/></Document>', null],
  [
    'a refusal',
    errors('E', '<message>Full</message><description>Ask IT</description>'),
    'E~SEP~Message : Full\nDescription : Ask IT',
  ],
  ['a warning', errors('W', '<message>Is it the right one?</message>'), 'W~SEP~Message : Is it the right one?\n'],
  ['a cut error', '<Errors><error id="1"><message>Fu', 'E~SEP~Message : Fu\n'],
  ['a typed text', '<Document><carrier><![CDATA[Road <Errors> ERR_MSG :INVALID_DOCUMENT]]></carrier></Document>', null],
  [
    'an access that has ended',
    errors('E', '<description><![CDATA[INVALID_ACCESS]]></description>'),
    'E~SEP~Session timeout, can not continue.',
  ],
  ['a document that is none', 'ERR_MSG :INVALID_DOCUMENT', 'E~SEP~'],
  ['a document that is none, and why', 'ERR_MSG :INVALID_DOCUMENT Not yours', 'E~SEP~Message : Not yours\n'],
])('the server tells of %s', (_, answer, error) => {
  expect(parseServerError(answer, true)).toBe(error);
});
