import { debugLog, equalsIgnoreCase } from '../../../base/index.ts';
import { openInAppBrowser } from '../../../bridges/index.ts';
import type { PageFunction, ServedPage } from '../../../kit/index.ts';
import { askSuite, suiteAddress, tellFailure } from '../../../net/index.ts';
import { makeAccordion } from './accordion.ts';
import { incompleteNote, isIncomplete } from './incomplete.ts';
import { createLeaveFunctions, reveal } from './leave-functions.ts';

/** Attributes that only the suite's approval pages use. `ServedPage` keeps their values as data attributes. */
export const approvalAttributes = ['table_id', '__exp_col__', '__place_changed__'];

/** Matches calls that only approval pages have. */
export const approvalCall =
  /\b(innerDivFunction|setWorkflowInnerDiv|getSumReport|calculateTotalInvoiceAmt|getDownload|toggleSTPVisibility)\s*\(/;

/** Shows the details of a tour plan if one of its places has changed. */
export function showChangedPlaces(page: ServedPage): void {
  const table = page.findAll<HTMLElement>('table[data-table_id=stp_details_div]')[0];
  const isChanged = page.findAll('input[data-__place_changed__]').some(({ value }) => equalsIgnoreCase(value, 'Y'));
  if (table && isChanged) table.style.display = 'table';
}

const orElse = (text: string | undefined, other: string) => text?.trim() || other;

/**
 * Functions that the approval pages may call. `askInner` loads the part of a page that is shown on request, `close`
 * leaves the page.
 */
export function createApprovalFunctions(
  page: ServedPage,
  askInner: (workflowId: string) => Promise<string>,
  close: () => void,
) {
  const run = (work: Promise<unknown>) => void work.catch((error) => tellFailure(error));

  /**
   * Loads the inner part of the page into an element. The element's id is the last argument, because pages may pass the
   * entry's keys before it.
   */
  async function setWorkflowInnerDiv(workflowId: string, ...keysAndId: string[]): Promise<void> {
    const expander = page.find(orElse(keysAndId.at(-1), 'expanderDiv'));
    if (!expander) return;
    const markup = await askInner(workflowId);
    await page.put(expander, markup);
    const reload = () => run(setWorkflowInnerDiv(workflowId, ...keysAndId));
    if (isIncomplete(markup)) expander.prepend(incompleteNote(reload));
  }

  /** Loads and shows the inner part of the page. The last three arguments are those of `AccordionSettings`. */
  async function innerDivFunction(
    workflowId: string,
    expanderId?: string,
    hiddenId?: string,
    imageId?: string,
    container?: string,
    toggle?: string,
    speed?: string | number,
  ): Promise<void> {
    const expander = orElse(expanderId, 'expanderDiv');
    await setWorkflowInnerDiv(workflowId, expander);
    for (const id of [expander, orElse(hiddenId, 'hideDiv')]) reveal(page.find<HTMLElement>(id));
    // The icon loads the part only once.
    page.find(orElse(imageId, 'calanderIcn'))?.removeAttribute('data-onclick');
    const settings = { container: orElse(container, 'container1'), toggle: orElse(toggle, 'h2') };
    makeAccordion(page, { ...settings, speed: Number(speed) || 400 });
  }

  function calculateTotalInvoiceAmt(): void {
    const amounts = page.findAll('.aprvAmt').map(({ value }) => parseInt(value, 10));
    const total = page.find<HTMLInputElement>('aprvAmtId');
    const sum = String(amounts.reduce((all, amount) => all + amount, 0));
    if (total instanceof HTMLInputElement) total.value = sum;
    else if (total) (total as HTMLElement).textContent = sum;
  }

  function getDownload(evidenceId: string, transactionId: string): void {
    debugLog(`getDownload ${evidenceId} ${transactionId}`);
    const parameters = { refId: evidenceId, docId: evidenceId };
    openInAppBrowser(suiteAddress('webqxt/jsp/DownloadAttachment.jsp', parameters), 'location=no');
  }

  /** Loads the summary of an employee's tour plan. */
  async function getSumReport(employeeCode: string, periodCode: string): Promise<void> {
    const place = page.find('expandyDemoDiv');
    const parameters = { employeeCode, periodCode };
    const servlet = 'webqxt/jsp/StpSummaryReport.jsp';
    const markup = await askSuite({ servlet, method: 'POST', parameters, isRepeatable: true, isPage: true });
    if (place) await page.put(place, markup);
  }

  function toggle_visibility(id: string): void {
    const element = page.find(id);
    if (element) element.style.display = element.style.display === 'block' ? 'none' : 'block';
  }

  /** Shows or hides a part of a tour plan, and changes its icon. */
  function toggleSTPVisibility(selector: string): void {
    const element = page.find(selector.replace(/^#/, ''));
    const [image] = page.findAll<HTMLElement>('img[data-__exp_col__]');
    if (!element) return;
    const isShown = element.style.display === '';
    element.style.display = isShown ? 'none' : '';
    if (!image) return;
    image.className = isShown ? 'expand' : 'collapse';
    const picture = suiteAddress('images/Standard/collapse_img.png');
    image.style.backgroundImage = isShown ? '' : `url("${picture}")`;
  }

  const functions = {
    setWorkflowInnerDiv: (workflowId: string, ...more: string[]) => run(setWorkflowInnerDiv(workflowId, ...more)),
    innerDivFunction: (...values: Parameters<typeof innerDivFunction>) => run(innerDivFunction(...values)),
    calculateTotalInvoiceAmt,
    getDownload,
    getSumReport: (employee: string, period: string) => run(getSumReport(employee, period)),
    toggle_visibility,
    toggleSTPVisibility,
  };
  // The `innerDivFunction` for leave replaces this one. On pages without leave dates it calls this one.
  return { ...functions, ...createLeaveFunctions(page, functions.innerDivFunction, close) } as typeof functions &
    Record<string, PageFunction>;
}
