/*
 * Checks how sign-in answers are read: date formats from several XML shapes, null for other
 * servers, and credentials whose password comes out as a digest.
 */
import { expect, test } from 'vitest';
import { passwordDigest, readServerInfo, readVerifiedUser } from './signin.ts';

const format = '<APPL_DATE_FORMAT><![CDATA[MM/dd/yyyy]]></APPL_DATE_FORMAT>';
const noFormats = { dateFormat: '', dateTimeFormat: '' };

test.each([
  ['an element with attributes', `<SERVER_INFO release="11">${format}</SERVER_INFO>`, 'MM/dd/yyyy'],
  ['an element in another one', `<Root>\r\n<SERVER_INFO/>${format}</Root>`, 'MM/dd/yyyy'],
  ['formats as attributes', '<SERVER_INFO APPL_DATE_FORMAT="MM/dd/yyyy"></SERVER_INFO>', 'MM/dd/yyyy'],
  ['no formats', '<SERVER_INFO/>', ''],
])('a server of the suite answers with %s', (_, text, dateFormat) => {
  // No text here holds a dateTimeFormat, so it is expected empty.
  expect(readServerInfo(text)).toEqual({ ...noFormats, dateFormat });
});

// At most the name stands in a link or in text; without the element the result is null.
test.each(['<html><a href="?action=GET_SERVER_INFO">SERVER_INFO</a></html>', '<p>GET_SERVER_INFO', 'SERVER_INFO', ''])(
  'other servers answer %j',
  (text) => expect(readServerInfo(text)).toBeNull(),
);

test.each([
  ['the digest', passwordDigest('fresh pass')],
  ['the password itself', 'fresh pass'],
])('a verified user never keeps his password in clear: %s', (_, password) => {
  // "fresh pass" is not 64 hexadecimal digits, so it is hashed, while a digest is kept.
  const text = `<Root/>~SEP~MAYA~SEPE~${password}`;
  expect(readVerifiedUser(text)).toEqual({ answer: '<Root/>', userId: 'MAYA', digest: passwordDigest('fresh pass') });
});
