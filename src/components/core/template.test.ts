/*
 * Draws templates through `DynamicTemplateComponent` and compares the resulting markup, or the
 * calls that clicks and keys lead to, with what the template and its context ask for. The tests
 * share the two orders below, whose amounts and notes differ so that conditions and bindings turn
 * out differently for each row.
 */
import { show } from './for-tests.ts';
import { expect, test, vi } from 'vitest';
import { exportToWindow } from '../../base/index.ts';
import { DynamicTemplateComponent } from './dynamic-template.ts';
import { QuantityInput } from './page-for-tests.ts';

exportToWindow({ getQVHostURL: () => 'https://suite' });

const orders = [
  { ORDER_NO: 'SO-1', AMOUNT: 120, NOTE: '<b>late</b>' },
  { ORDER_NO: 'SO-2', AMOUNT: 5, NOTE: null },
];

async function draw(template: string, context: unknown, more: object = {}): Promise<HTMLElement> {
  const element = await show(DynamicTemplateComponent, { template, context, ...more });

  // Compiling waits for the sanitiser and the attribute check, so the element can still be empty
  // here. A template that draws no node at all would fail at this poll.
  await expect.poll(() => element.childNodes.length).toBeGreaterThan(0);
  return element;
}

// For the second order, `context.AMOUNT * 2` gives 10 and the null note an empty text. In the loop
// only the first order passes `row.AMOUNT > 100`, and its index 0 shows as 1.
test.each([
  ['names of a record', '<b>{{ORDER_NO}}</b> {{context.AMOUNT * 2}}{{NOTE}}', orders[1], '<b>SO-2</b> 10'],
  ['values as text, not as markup', '<p>{{NOTE}}</p>', orders[0], '<p>&lt;b&gt;late&lt;/b&gt;</p>'],
  [
    'rows, their places and conditions',
    '<ol><li *ngFor="let row of context; let i = index"><i *ngIf="row.AMOUNT > 100">{{i + 1}}</i>{{row.ORDER_NO}}</li></ol>',
    orders,
    '<ol><li><i>1</i>SO-1</li><li>SO-2</li></ol>',
  ],
  [
    'bound attributes and containers',
    `<ng-container *ngFor="let row of context"><b [class.late]="row.NOTE" [style.width.px]="row.AMOUNT" title="{{row.ORDER_NO}}"></b></ng-container>`,
    orders,
    '<b class="late" title="SO-1" style="width: 120px;"></b><b title="SO-2" style="width: 5px;"></b>',
  ],
  ['pictures of the server', '<img src="/tarvex/{{ORDER_NO}}.png"><img src="/a.png">', orders[0], '<img src="https://suite/tarvex/SO-1.png"><img src="https://suite/a.png">'],
  ['the rest of a template that holds something unreadable', '<b>{{1 +}}</b>{{ORDER_NO}}', orders[0], '<b></b>SO-1'],
  [
    'nothing that runs or takes the place of the app',
    `<script>x()</script><a [href]="NOTE" onclick="x()">1</a><b [attr.onclick]="NOTE" [id]="NOTE" style="position:fixed">{{constructor.constructor('x()')()}}</b><form><input></form>`,
    { NOTE: 'javascript:x()' },
    '<a>1</a><b style="" id="user-content-javascript:x()"></b>',
  ],
])('a template shows %s', async (_, template, context, expected) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  expect((await draw(template, context)).innerHTML).toBe(expected);
}); // prettier-ignore

test('a click, also by key, opens the tile behind a column or calls a function that was given', async () => {
  const [onDrillDown, select] = [vi.fn(), vi.fn()];
  const template = `<p *ngFor="let row of context" (click)="onDrillDown('lines', row, 'ORDER_NO')"></p>
    <button type="submit" (click)="select(context.length)">All</button>`;
  const element = await draw(template, orders, { functions: { select }, onDrillDown });
  // The paragraph is no button, so it answers Enter only through the key listener that
  // `listenToClick` adds. Index 1 is the row of SO-2.
  element.querySelectorAll('p')[1]!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  element.querySelector('button')!.click();
  expect(onDrillDown).toHaveBeenCalledExactlyOnceWith({
    linkMetadata: 'lines',
    column: 'ORDER_NO',
    value: 'SO-2',
    rowData: orders[1],
  });
  // The context is the list itself, so `context.length` is 2.
  expect(select).toHaveBeenCalledExactlyOnceWith(2);
});

test('a click in the markup calls a function of the app with the element as the suite wrote it, and no other', async () => {
  const updateApptStatus = vi.fn(({ id }: Element) => id);
  const [removeClass, alert] = [vi.fn(), vi.spyOn(window, 'alert')];
  exportToWindow({ updateApptStatus, removeClass });
  const template = `<img id="{{ORDER_NO}}" src="/a.png" onclick="updateApptStatus(this)">
    <b onclick="removeClass('a','{{NOTE}}'); alert(1)">x</b>`;
  // The quote at the start of this note would end the argument of `removeClass` early. `inQuotes`
  // puts a backslash before it, so the whole note arrives as one argument and `updateApptStatus`
  // runs for the picture alone.
  const element = await draw(template, { ORDER_NO: 'A-7', NOTE: "'); updateApptStatus('" });
  element.querySelector('img')!.click();
  element.querySelector('b')!.click();
  // On the page the id has a prefix. The function gets a copy of the element that carries the id
  // as written, A-7.
  expect(updateApptStatus.mock.results.map(({ value }) => value as string)).toEqual(['A-7']);
  expect(removeClass).toHaveBeenCalledExactlyOnceWith('a', "'); updateApptStatus('");
  expect(alert).not.toHaveBeenCalled();
});

test('registered elements are components, which end with the template', async () => {
  const heard = vi.fn();
  // The parser turns `argKey` into small letters, yet the value must still reach the component's
  // input.
  const template = `Take <qty-input  argKey = 'T:QTY' [start]="AMOUNT" (changed)="heard($event)"></qty-input> of it`;
  const element = await draw(template, orders[1], { elements: { 'qty-input': QuantityInput }, functions: { heard } });
  await expect.poll(() => element.textContent).toBe('Take T:QTY 5 of it');
  element.querySelector('button')!.click();
  // The component starts at 5 and sends 6 when pressed, which the template's call receives as
  // `$event`.
  expect(heard).toHaveBeenCalledExactlyOnceWith(6);
});
