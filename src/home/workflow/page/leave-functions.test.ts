/*
 * Checks that handlers written into a served page's markup run the functions made by
 * createWorkflowFunctions: first a click that calls three of them in a row, then changes of the
 * mode.
 */
import { expect, test, vi } from 'vitest';
import { h, ServedPage } from '../../../kit/index.ts';
import { createWorkflowFunctions } from './workflow-functions.ts';

const markup = `
  <select id="encash_mode" onchange="PeriodCode(this)"><option value="P">Pay Roll</option>
    <option value="V">Voucher</option></select>
  <input id="prd_code__payroll" value="2026-05"><input class="aprvAmt" value="10"><input class="aprvAmt" value="20.7">
  <input class="aprvAmt" value="5"><span id="aprvAmtId"></span>
  <b onclick="calculateTotalInvoiceAmt();SelectEncMode('V');assignValuetxt()">Sum</b>`;

test('a page for the payment of leave works by its own functions', async () => {
  const page = new ServedPage(h('div'));
  document.body.append(page.element);
  await page.show(markup, createWorkflowFunctions(page, vi.fn()));
  page.element.querySelector('b')!.click();
  const mode = page.find<HTMLSelectElement>('encash_mode')!;
  const period = page.find('prd_code__payroll')!;
  // 10, 20.7 and 5 make 35.7; the fraction is cut off, as rounding would give 36.
  expect([page.find('aprvAmtId')!.textContent, mode.value]).toEqual(['35', 'V']);
  for (const [value, visibility] of [
    ['V', 'hidden'],
    ['P', 'visible'],
  ] as const) {
    mode.value = value;
    // Setting a value by script fires no event, so the change is sent by hand.
    mode.dispatchEvent(new Event('change', { bubbles: true }));
    expect(period.style.visibility).toBe(visibility);
  }
  page.dispose();
});
