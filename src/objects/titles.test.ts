import { afterEach, expect, test } from 'vitest';
import { fillAngles, fillBraces } from './titles.ts';

const page = window as unknown as Record<string, unknown>;
afterEach(() => {
  delete page.asMoney;
});

const options = (column: string) => (column === 'state' ? new Map([['O', 'Open']]) : null);

test.each([
  ['both values', '<a> - <b>', { a: '1', b: '2' }, '1 - 2'],
  ['the first is missing', '<a> - <b>', { a: '', b: '2' }, 'No value for a - 2'],
  ['a later one takes its literal along', '<a> - <b>', { a: '1', b: '' }, '1'],
  ['pictures stand before the last mark', '<x>@img<y>@img<a>', { a: '1' }, '1'],
  ['options show by their text', '<state>', { state: 'O' }, 'Open'],
  ['no template', null, { chg_date: '1 May', chg_user: 'MAYA' }, '1 May - MAYA'],
  ['no row', '<a>', {}, 'No value for defined fields <a>'],
])('angle markers: %s', (_, template, values, title) => expect(fillAngles(values, template, options)).toBe(title));

test.each([
  ['a missing value', '{a}/{b}', { a: '1' }, '1/'],
  [
    'a value like a tag, in markup',
    '<html><b>{a}</b></html>',
    { a: '<img src=x>' },
    '<html><b>&lt;img src=x&gt;</b></html>',
  ],
  ['a value like a marker', '{a} {b}', { a: '{b}', b: '2' }, '{b} 2'],
  ['a page function', "{a}: javascript:asMoney({a}, 'EUR')!", { a: '5' }, '5: 5|EUR!'],
  ['a value with a comma stays one text', 'javascript:asMoney({a})', { a: '1,5' }, '1,5|undefined'],
  ['a value that looks like a call', '{a}', { a: 'javascript:asMoney(1)' }, 'javascript:asMoney(1)'],
  ['functions of the browser are none of the page', 'javascript:eval({a})', { a: '1+1' }, 'javascript:eval(1+1)'],
  [
    'a call that fails leaves the later ones',
    'javascript:gone() javascript:asMoney(1)',
    { a: '1' },
    'javascript:gone() javascript:asMoney(1)',
  ],
])('brace markers: %s', (_, template, values, title) => {
  page.asMoney = (amount: string, currency?: string) => `${amount}|${currency}`;
  expect(fillBraces(values, template)).toBe(title);
});
