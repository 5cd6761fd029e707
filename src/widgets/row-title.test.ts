/*
 * Draws row titles from a stubbed form and compares their HTML, for templates that can be filled,
 * for the fallbacks when they cannot, and for markup.
 */
import { beforeAll, expect, test } from 'vitest';
import { loadPurifier, type Purify } from '../kit/index.ts';
import { ObjDetails } from '../objects/index.ts';
import { compileRowTitle } from './index.ts';

/**
 * With a loaded purifier the markup is final at once. The default one would first show plain text.
 */
let purify: Purify;
beforeAll(async () => {
  purify = await loadPurifier();
});

const details = ObjDetails.of('visit');
/**
 * `note` is hidden, so the fallback skips its value "x" and takes `kind`. `qty` is not of type
 * char, so its label precedes the value.
 */
const layout = ['note', 'kind', 'qty'].map((name) => ({
  name,
  visible: name !== 'note',
  label: name.toUpperCase(),
  dataType: name === 'qty' ? 'number' : 'char',
}));
details.getLayout = () => ({ fields: layout }) as unknown as ReturnType<ObjDetails['getLayout']>;
// A stored code shows as its option's text: SRV becomes Complaint.
details.getOptions = (_, column) => (column === 'kind' ? new Map([['SRV', 'Complaint']]) : null);

test.each([
  ['its template', '<who> - <kind>', { who: 'Bay Trading', kind: 'SRV' }, '<b>Bay Trading</b> <span class="row-title-more">Complaint</span>'], // prettier-ignore
  ['its first value that shows', '<who>', { note: 'x', kind: 'SRV', qty: '3' }, '<b>Complaint</b>'],
  ['an amount with its label', '<who>', { qty: '3' }, '<b>QTY 3</b>'],
  ['that it is new', '<who>', { who: '', note: 'x' }, '<b>New entry</b>'],
  ['markup without what runs', '<html><b>{who}</b><img src=x onerror=alert(1)></html>', { who: '<i>' }, '<b>&lt;i&gt;</b><img src="x">'], // prettier-ignore
])('a row is named by %s', (_, template, values, expected) => {
  expect(compileRowTitle(details, 1, purify, template)(values).element.innerHTML).toBe(expected);
});
