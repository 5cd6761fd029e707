import { getWorkplace, openScreen, plainAlert, writeLog } from '../../../base/index.ts';
import { closeComponentPopups } from '../../../bridges/bundle/index.ts';
import { MenuEntry } from '../../../contract/index.ts';
import { h, prefixedName, VeltoAlertBox } from '../../../kit/index.ts';
import { askSuite, suiteAddress, tellFailure } from '../../../net/index.ts';
import { requestFunctions } from './requests.ts';
import './status.css';

/** The suite's answer to a change of an appointment, or of a patient's family line. */
interface StatusAnswer {
  /** "P" and "W" report a change; all others say nothing to the user. */
  type: string;
  description: string;
  patient_name?: Names;
  doctor_name?: Names;
  member_name?: string | null;
}
/** Names of people: a list, or one of them as a text. */
type Names = string[] | string | null;
const namesOf = (names: Names | undefined): string[] => [names || []].flat();

let hideTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows a message for three seconds: in the popup in front if there is one, because it covers the page. */
function showInBar(message: string): void {
  const bar = document.getElementById('snackbar') ?? h('div', { id: 'snackbar', role: 'status' });
  getWorkplace().append(bar);
  bar.textContent = message;
  bar.className = 'show';
  clearTimeout(hideTimer);
  hideTimer = setTimeout(() => {
    bar.classList.remove('show');
    bar.textContent = '';
  }, 3000);
}

/** Presses the refresh button of the dashboard in front. */
function refreshDashboard(): void {
  const buttons = document.querySelectorAll<HTMLElement>('#qvRefreshIcon');
  const inFront = getWorkplace().querySelectorAll<HTMLElement>('#qvRefreshIcon');
  const button = [...buttons, ...inFront].at(-1);
  if (button) button.click();
  else writeLog('No dashboard shows that could be refreshed.');
}

const imageFolder = 'assets/images/svg';
function turnTickGreen(id: string): void {
  // Ids in markup of the suite have a prefix.
  const image = document.getElementById(id) ?? document.getElementById(prefixedName(id));
  if (image?.getAttribute('src')?.endsWith(`${imageFolder}/white-tick.svg`))
    image.setAttribute('src', image.getAttribute('src')!.replace('white-tick', 'green-tick'));
  const text = document.getElementById('popup_img_content');
  if (text) text.style.color = '#3fa75f';
}

/** Shows a text about the answer in the bar, and refreshes the dashboard. */
const reportInBar = (text: (answer: StatusAnswer) => string) => (answer: StatusAnswer) => {
  showInBar(text(answer));
  refreshDashboard();
};

/** Creates a function that changes a record's status on the server. It gets the tapped element, whose id is the key. */
const statusFunction =
  (path: string, reportChange: (answer: StatusAnswer, id: string) => void, question?: string) =>
  async ({ id }: Element): Promise<void> => {
    if (question && !(await VeltoAlertBox.getInstance().showConfirm(question, 'Confirm'))) return;
    try {
      const servlet = `rest/${path}/${encodeURIComponent(id)}`;
      const answer = JSON.parse(await askSuite({ servlet, isRepeatable: false })) as StatusAnswer;
      if (answer.type === 'P' || answer.type === 'W') reportChange(answer, id);
    } catch (error) {
      tellFailure(error);
    }
  };

const askToDelete = 'Do you want delete?'; // the suite's own words

/** Functions that the markup of dashboards calls: most change an appointment, the others open parts of the app. */
export const statusFunctions = {
  updateApptStatus: statusFunction('appointmentService/updateApptStatus', ({ description, patient_name }, id) => {
    plainAlert(`${description}\nFor ${namesOf(patient_name)[0] ?? ''}`);
    turnTickGreen(id);
  }),
  updateMyApptStatus: statusFunction(
    'appointmentService/updateMyApptStatus',
    reportInBar(({ description, doctor_name }) => `${description} with Dr. ${namesOf(doctor_name)[0] ?? ''}`),
  ),
  updatePatientFamilyStatus: statusFunction(
    'PatientService/updatePatientFamiyStatus', // the suite's own spelling
    reportInBar(({ description, member_name }) => `${member_name ?? ''} ${description}`),
    askToDelete,
  ),
  updateMyApptStatusDelete: statusFunction(
    'appointmentService/updateMyApptStatusDelete',
    reportInBar(({ description, doctor_name }) => `${description} with Dr. ${namesOf(doctor_name).join(',')}`),
    askToDelete,
  ),

  /** Opens an object's transactions: in the page around the app, where there is one, else here. */
  callOpenTransaction(objName: string, isBrowser: boolean): void {
    const { openTransactionsGWT } = window as { openTransactionsGWT?: (objName: string) => void };
    if (isBrowser && openTransactionsGWT) openTransactionsGWT(objName);
    else void requestFunctions.openList(objName);
  },
  openSurveyInApp: (): void =>
    void openScreen('object', MenuEntry.of({ objName: 'emp_survey', objType: 'S', title: 'Survey' }))
      .then(closeComponentPopups)
      .catch((error) => tellFailure(error)),
  openSurveyLINK: (): void => location.assign(suiteAddress('webqxt/jsp/PresentationSurvey.jsp')),
  closeExtractTemplate: (): void => (window as { closePopup?: () => void }).closePopup?.(),

  /** Does nothing, but old markup still calls it. */
  deactivateDevice: (): void => writeLog('The device is not deactivated.'),

  /** Removes a class from all elements, if the page has an element with the id. */
  removeClass(id: string, name: string): void {
    if (document.getElementById(id))
      for (const element of document.querySelectorAll(`.${CSS.escape(name)}`)) element.classList.remove(name);
  },
};
