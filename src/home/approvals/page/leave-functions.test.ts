/*
 * Puts small pieces of markup into a `ServedPage` and clicks their elements, so that inline
 * handlers reach the functions of `createApprovalFunctions`. Stubs stand in for loading the inner
 * part and for closing. Each test attaches its page to the document, since visibility depends on
 * rendering, and disposes of it last.
 */
import { expect, test, vi } from 'vitest';
import { h, ServedPage } from '../../../kit/index.ts';
import { createApprovalFunctions } from './approval-functions.ts';

const markup = `
  <select id="encash_mode" onchange="PeriodCode(this)"><option value="P">Pay Roll</option>
    <option value="V">Voucher</option></select>
  <input id="prd_code__payroll" value="2026-05"><input class="aprvAmt" value="10"><input class="aprvAmt" value="20.7">
  <input class="aprvAmt" value="5"><span id="aprvAmtId"></span>
  <b onclick="calculateTotalInvoiceAmt();SelectEncMode('V');assignValuetxt()">Sum</b>
  <i onclick="return closeScreen()">Close</i>`;

test.each(['style="visibility: hidden"', 'style="display: none"', 'hidden'])(
  'a part that the page has hidden shows when it is asked for: %s',
  async (hidden) => {
    const page = new ServedPage(h('div'));
    document.body.append(page.element);
    // Without a field `lve_date_fr`, the leave version of `innerDivFunction` hands over to the
    // general one, which calls this stub.
    const functions = createApprovalFunctions(page, async () => '<h2>Spent</h2><p>120.00</p>', vi.fn());
    await page.show(`<div id="expanderDiv" ${hidden}></div><b onclick="innerDivFunction('7')">More</b>`, functions);
    page.element.querySelector('b')!.click();
    // `innerText` leaves out hidden text, so this waits for the reveal, not just for the markup.
    await vi.waitFor(() => expect(page.element.innerText).toContain('Spent'));
    expect(page.find('expanderDiv')!.checkVisibility({ checkVisibilityCSS: true })).toBe(true);
    page.dispose();
  },
);

test('a page for the payment of leave works by its own functions', async () => {
  const page = new ServedPage(h('div'));
  document.body.append(page.element);
  const close = vi.fn();
  await page.show(markup, createApprovalFunctions(page, vi.fn(), close));
  page.element.querySelector('i')!.click();
  expect(close).toHaveBeenCalledOnce();
  page.element.querySelector('b')!.click();
  const mode = page.find<HTMLSelectElement>('encash_mode')!;
  const period = page.find('prd_code__payroll')!;
  // `parseInt` cuts 20.7 to 20, so the sum is 10 + 20 + 5 = 35.
  expect([page.find('aprvAmtId')!.textContent, mode.value]).toEqual(['35', 'V']);
  for (const [value, visibility] of [
    ['V', 'hidden'],
    ['P', 'visible'],
  ] as const) {
    mode.value = value;
    // Setting `value` by script fires no change event.
    mode.dispatchEvent(new Event('change', { bubbles: true }));
    expect(period.style.visibility).toBe(visibility);
  }
  page.dispose();
});
