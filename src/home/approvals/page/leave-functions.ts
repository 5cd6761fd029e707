import { exportToWindow } from '../../../base/index.ts';
import { openInAppBrowser } from '../../../bridges/index.ts';
import { expectContent } from '../../../contract/index.ts';
import type { PageFunction, ServedPage } from '../../../kit/index.ts';
import { askSuite, suiteAddress, tellFailure } from '../../../net/index.ts';
import { makeAccordion } from './accordion.ts';

const accordion = { container: 'container1', toggle: 'h2', speed: 400 };
/** Options of the field for the payment of leave, by their codes. */
const encashModes: Partial<Record<string, string>> = { P: 'Pay Roll', V: 'Voucher' };

/** Shows an element that the suite's page has hidden, by its visibility, its display or its attribute. */
export function reveal(element: HTMLElement | null): void {
  if (!element) return;
  element.hidden = false;
  element.style.visibility = 'visible';
  element.style.display = '';
  // A class of the page may hide it as well.
  if (getComputedStyle(element).display === 'none') element.style.display = 'block';
}

/**
 * Functions that the suite's pages about leave and its payment may call. Pages without leave dates use `showInnerPart`;
 * `close` leaves the page.
 */
export function createLeaveFunctions(
  page: ServedPage,
  showInnerPart: (workflowId: string) => void,
  close: () => void,
): Record<string, PageFunction> {
  const field = (id: string) => page.find<HTMLInputElement>(id);
  const valueOf = (id: string) => field(id)?.value ?? '';
  const getLeaveParameters = () => ({
    tranid: valueOf('tran_id'),
    toDate: valueOf('lve_date_to'),
    frmDate: valueOf('lve_date_fr'),
    empName: valueOf('employee_emp_name'),
    empCode: valueOf('emp_code'),
  });

  async function viewLeaveDetailDiv(): Promise<void> {
    const place = page.find('expandyDemoDiv');
    const parameters = getLeaveParameters();
    const markup = await askSuite({ servlet: 'webqxt/jsp/LeaveCal.jsp', parameters, isPage: true });
    if (place) await page.put(place, expectContent(markup));
  }
  const showDetail = () => void viewLeaveDetailDiv().catch((error) => tellFailure(error));
  const initExpandy = () => makeAccordion(page, accordion);

  /** Id of the field that gets the value from the open lookup page. */
  let lookupFieldId = '';
  const assignValue = (value: string) => {
    const input = field(lookupFieldId);
    if (!input) return;
    input.value = value;
    input.focus();
  };
  const assignValuetxt = (value?: string) => value !== undefined && value !== null && assignValue(value);

  function SelectEncMode(mode?: string): void {
    const list = page.find<HTMLSelectElement>('encash_mode');
    if (!list || mode === undefined) return;
    const option = [...list.options].find(({ text }) => text === (encashModes[mode] ?? mode));
    if (option) option.selected = true;
  }

  return {
    viewLeaveDetail: () =>
      openInAppBrowser(suiteAddress('webqxt/jsp/LeaveCalendarView.jsp', getLeaveParameters()), 'location=no'),
    viewLeaveDetailDiv: showDetail,
    initExpandy,
    innerDivFunction(workflowId: string) {
      if (!field('lve_date_fr')) return showInnerPart(workflowId);
      const show = () => {
        for (const id of ['expandyDemoDiv', 'hideDiv']) reveal(page.find<HTMLElement>(id));
        // The icon loads the details once. After a failure it can be pressed again.
        page.find('calanderIcn')?.removeAttribute('data-onclick');
        initExpandy();
      };
      void viewLeaveDetailDiv().then(show).catch(tellFailure);
    },
    /** Opens the suite's lookup page for a field. */
    viewPopHelp(objName: string, fieldName: string, fieldId: string) {
      lookupFieldId = fieldId;
      // The lookup page returns the chosen value through these functions.
      exportToWindow({ assignValue, assignValuetxt });
      const parameters = {
        OBJ_NAME: objName,
        FIELDNAME: fieldName,
        KEYSTRING: ':as_emp_code,:as_emp_code',
        as_emp_code: valueOf('emp_code'),
      };
      // KEYSTRING names the employee's code twice, so the address contains it twice.
      const address = `${suiteAddress('webqxt/jsp/PopUp.jsp', parameters)}&as_emp_code=${encodeURIComponent(parameters.as_emp_code)}`;
      window.open(address, '_blank', 'left=250,top=0,status=yes');
    },
    assignValue,
    assignValuetxt,
    SelectEncMode,
    closeScreen() {
      close();
      return true;
    },
    setEncashMode: () => SelectEncMode(page.find<HTMLSelectElement>('encash_mode')?.value.trim()),
    /** Shows the payroll period only if the leave is paid with the payroll (P), not by voucher (V). */
    PeriodCode({ value }: HTMLSelectElement) {
      const period = page.find('prd_code__payroll');
      if (period && ['P', 'V'].includes(value)) period.style.visibility = value === 'P' ? 'visible' : 'hidden';
    },
  } as Record<string, PageFunction>;
}
