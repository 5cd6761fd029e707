/*
 * Runs row templates through TitleTemplate and compares the two halves of the title, joined as
 * "name|text". The rows show which separators and labels vanish with a missing value, and how page
 * functions and markup are filled.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TitleTemplate } from './titles.ts';

/**
 * Page functions are looked up among the window's own properties, so asMoney has to be set there
 * to be callable from a template.
 */
const page = window as unknown as Record<string, unknown>;
afterEach(() => {
  delete page.asMoney;
});

const options = (column: string) => (column === 'state' ? new Map([['O', 'Open']]) : null);

// In "one between others", 1 becomes the name. The separators around the missing b are dropped
// because the text has not begun when -3 arrives, and 4 then follows with its own separator,
// giving "1|-3 · 4". Arguments of a call are split at commas before the values go in, so "1,5"
// reaches asMoney whole.
test.each([
  ['both values', '<a> - <b>', { a: '1', b: '2' }, '1|2'],
  ['the first is missing', '<a> - <b> - <c>', { b: '2', c: '3' }, '2|3'],
  ['one between others', '{a} · {b} · {c} · {d}', { a: '1', c: '-3', d: '4' }, '1|-3 · 4'],
  ['two columns of a key', '<a>/<b> - <c>', { a: '1', b: '2', c: '3' }, '1/2|3'],
  ['parted by a mark alone', '{a}/{b}', { a: '1' }, '1|'],
  ['a label goes with its value', '<a> - Qty: <b> pcs - <c>', { a: '1', c: '3' }, '1|3'],
  ['pictures stand before the last mark', '<x>@img<y>@img<a>', { a: '1' }, '1|'],
  ['options show by their text', '<state>', { state: 'O' }, 'Open|'],
  ['no template', '', { chg_date: '1 May', chg_user: 'MAYA' }, '1 May|MAYA'],
  ['a value like a marker', '{a} {b}', { a: '{b}', b: '2' }, '{b} 2|'],
  ['a page function', "{a} - javascript:asMoney({a}, 'EUR - net')", { a: '5' }, '5|5/EUR - net'],
  ['a value with a comma stays one text', 'javascript:asMoney({a})', { a: '1,5' }, '1,5/undefined|'],
  ['a value that looks like a call', '{a}', { a: 'javascript:asMoney(1)' }, 'javascript:asMoney(1)|'],
  ['functions of the browser are none of the page', '{a} - javascript:eval({a})', { a: '1+1' }, '1+1|'],
  [
    'markup around missing values',
    '<html><b>{a}</b> · {b}<br>{c} · <i>{d}</i> · {e}</html>',
    { b: '<img src=x>', d: '4', e: '' },
    '|<html><b></b>&lt;img src=x&gt;<br><i>4</i></html>',
  ],
])('the title of a row: %s', (_, template, values, expected) => {
  // The row with eval throws inside the compiled call, which reports it through debugLog and gives
  // the empty text.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  page.asMoney = (amount: string, currency?: string) => `${amount}/${currency}`;
  const title = new TitleTemplate(template, options).write(values);
  expect(title && `${title.name}|${title.text}`).toBe(expected);
});
