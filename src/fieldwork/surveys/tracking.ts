/*
 * Shows the follow-up tasks of one survey object for the user of the session and lets each be
 * reported as done. On entry the panel asks for the list, parses the answer's XML into rows and
 * draws a block for each. If that fails, a note takes the place of the list and can start the load
 * again. A press on a row's button sends that row, and afterwards only the button changes, since
 * the list is not loaded anew.
 */
import { parseXml, VeltoConstants, whileBusy } from '../../base/index.ts';
import { TrackedSpec, writeTrackStatus, type MenuEntry } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import { failureNote, WallToWallPanel } from '../../widgets/index.ts';
import { askList, send } from './requests.ts';
import './surveys.css';

/** The list of tasks from assessments that must still be followed up. */
export class VeltoSurveyTracking extends WallToWallPanel {
  constructor(readonly object: MenuEntry) {
    super(object.title);
    this.screenKey = 'M_Survey';
  }

  override enter(): void {
    super.enter();
    void this.load();
  }

  private async load(): Promise<void> {
    const { objName } = this.object;
    const { userId } = VeltoConstants;
    const parameters = { ACTION: 'GET_SUMMARY', OBJ_NAME: objName, LOGIN_CODE: userId };
    try {
      const text = await askList(`SURVEY_TRACKING_DETAIL_${objName}_${userId}`, parameters);
      this.displayTrackingRows(TrackedSpec.readAll(parseXml(text)));
    } catch (error) {
      tellFailure(error);
      // Rows from an earlier load go too, so the note never stands beneath a list.
      this.clear();
      this.addToContent(failureNote('The list could not be loaded.', null, () => this.load()));
    }
  }

  private displayTrackingRows(rows: TrackedSpec[]): void {
    this.clear();
    for (const row of rows) this.addToContent(this.drawRow(row));
    if (!rows.length) this.addToContent(h('div', { class: 'survey-empty' }, 'Nothing is left to be followed up.'));
  }

  private drawRow(row: TrackedSpec): HTMLElement {
    const { descr, spec_details, assessee, eval_date, remarks, status } = row;
    const isDone = status === 'Y';
    // The click handler refers to the button it belongs to. That works because it runs only after
    // h() has returned and the constant is set.
    const done = h(
      'button',
      { type: 'button', class: 'survey-done', disabled: isDone, onclick: () => void this.submitTrackStatus(row, done) },
      isDone ? 'Done' : 'Mark as done',
    );
    // Blank facts are dropped before joining, so no separator is left dangling: 'Ann', '' and
    // 'late' become 'Ann · late'.
    const facts = [assessee, eval_date, remarks].filter(Boolean).join(' · ');
    return h(
      'div',
      { class: 'survey-panel survey-tracked' },
      h('div', { class: 'pkFeedStyle' }, descr),
      h('div', { class: 'dispDataStyle' }, spec_details),
      h('div', { class: 'dispDataStyle' }, facts),
      done,
    );
  }

  private async submitTrackStatus(row: TrackedSpec, button: HTMLButtonElement): Promise<void> {
    if (isOffline()) return VeltoAlertBox.getInstance().showAlert('Poor Network');
    try {
      const XML_STR = writeTrackStatus(row);
      await whileBusy(() => send({ ACTION: 'SUBMIT_TRACK_STATUS', OBJ_NAME: this.object.objName, XML_STR }));
      // This is reached only if sending did not throw. After a failure the button stays enabled,
      // so the user can press it again.
      button.disabled = true;
      button.textContent = 'Done';
    } catch (error) {
      tellFailure(error, 'submitSurveyData :: ');
    }
  }
}
