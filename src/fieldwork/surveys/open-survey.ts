import { getRandomNumber, markWorkClosed, markWorkOpen, VeltoConstants } from '../../base/index.ts';
import { surveyServlet, writeSurveyForm, type SurveyRecord } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { isOffline, SuiteFailure, tellFailure } from '../../net/index.ts';
import { askCached } from '../../objects/index.ts';
import {
  closeOffline,
  dropUnfinished,
  keepUnfinished,
  MVeltoOffline,
  saveAndSend,
  writeOfflineDataToFile,
} from '../../offline/index.ts';
import { userCopy } from '../../storage/index.ts';
import { SurveyDrafts } from './drafts.ts';
import { FilledPage } from './filled-page.ts';
import { expectSurvey, send } from './requests.ts';

/** Name under which the unfinished answers contain the id of their transaction. */
const offlineIdName = 'OFFLINE_ID';
/** Number under which a survey's transaction keeps the answers. */
const answersForm = '3.1';
const waitingText = 'Your answers wait on this device. They are sent as soon as there is a network.';

/** A survey that the user answers and finishes. */
export class OpenSurvey extends FilledPage {
  /** Stores unfinished answers; null for a survey that waits on the device, which keeps them with its transaction. */
  private drafts: SurveyDrafts | null;
  private transaction: MVeltoOffline;

  /** `waiting` is given for a survey that waits on the device: its transaction and its answers. */
  constructor(
    objName: string,
    private readonly survey: SurveyRecord,
    waiting?: { transaction: MVeltoOffline; values: Map<string, string> },
  ) {
    super(survey.survey_templ_sh_descr, objName);
    this.drafts = waiting ? null : new SurveyDrafts(objName);
    this.transaction = waiting?.transaction ?? this.createTransaction();
    if (this.transaction.isUnfinished) markWorkOpen(this.transaction.editorId);
    this.onDispose(() => {
      // Answers that the user has neither sent nor given up stay on the device.
      markWorkClosed(this.transaction.editorId);
      closeOffline(this.transaction);
    });
    void this.getOnDemandSurveyDtl(waiting?.values);
  }

  /**
   * Creates the survey's transaction. By its id the suite accepts the answers only once, even if they arrive both
   * directly and by a sync. `offlineId` is the id of stored answers: the app may have ended while it sent them.
   */
  private createTransaction(offlineId?: string): MVeltoOffline {
    const earlier = offlineId ? { offlineId } : undefined;
    return new MVeltoOffline(this.objName, VeltoConstants.userId + getRandomNumber(), earlier);
  }

  private async getOnDemandSurveyDtl(values?: Map<string, string>): Promise<void> {
    const { survey_id, survey_type, tran_id_form, format_xsl } = this.survey;
    const parameters = {
      ACTION: 'GETSURVEY',
      OBJ_NAME: this.objName,
      SURVEY_ID: survey_id,
      SURVEY_TYPE: survey_type,
      // This request spells the name in this way. When the answers are sent, it is TRAN_ID_FORM.
      TRAN_ID_FROM: tran_id_form,
      EMP_CODE: VeltoConstants.employeeCode,
      USER_ID: VeltoConstants.userId,
      FORMAT_XSL: format_xsl,
    };
    // The suite may send the survey as a whole web page.
    const question = { servlet: surveyServlet, parameters, isPage: true };
    const isUsable = (text: string) => expectSurvey(text) !== '';
    try {
      const name = `SURVEY_DATA_${survey_id}`;
      const markup = await askCached({ ...question, name, isUsable });
      const draft = await this.drafts?.find(survey_id);
      // "Cancel" would delete the answers of an earlier visit, too.
      this.isChanged = draft !== undefined || this.transaction.isUnfinished;
      if (draft) this.transaction = this.createTransaction(draft.get(offlineIdName));
      await this.showPage(markup, values ?? draft);
    } catch (error) {
      tellFailure(error, isOffline() ? 'This survey is not on the device yet. ' : '');
      this.goBack();
    }
  }

  protected override keepAnswers(): void {
    const { drafts, objName, page, survey, title, transaction } = this;
    const offlineId = { name: offlineIdName, value: transaction.offlineId };
    if (drafts) return void drafts.keep(survey.survey_id, [...page.answers, offlineId]);
    const copy = new MVeltoOffline(objName, transaction.editorId, transaction);
    copy.setForm(answersForm, this.writeAnswers());
    void keepUnfinished(copy, { objType: 'S', title, key: '' });
  }

  private writeAnswers(): string {
    return writeSurveyForm({ objName: 'emp_survey', answers: this.page.answers, withId: true });
  }

  protected override async submitSurveyData(): Promise<void> {
    const { survey, transaction, objName } = this;
    const xml = this.writeAnswers();
    transaction.setForm(answersForm, xml);
    await userCopy(`SURVEY_RESULT_${survey.survey_id}`).keep(xml);
    // A survey that already waits is sent as a waiting transaction, so that the device knows when it has arrived.
    if (transaction.isStored) await saveAndSend(transaction, this.title, () => false);
    else if (isOffline()) return this.keepForLater();
    else
      try {
        const { employeeCode, userId } = VeltoConstants;
        await send({
          ACTION: 'SUBMIT',
          ACCESSE_CODE: employeeCode,
          EMP_CODE: employeeCode,
          USER_ID: userId,
          SURVEY_ID: survey.survey_id,
          SURVEY_TYPE: survey.survey_type,
          TRAN_ID_FORM: survey.tran_id_form,
          OBJ_NAME: objName,
          OFFLINE_ID: transaction.offlineId,
          XML_STR: xml,
        });
      } catch (error) {
        if (error instanceof SuiteFailure && error.reason === 'network') return this.keepForLater();
        throw error;
      }
    await this.deleteStoredAnswers();
    void this.offerAnother();
  }

  private async keepForLater(): Promise<void> {
    await writeOfflineDataToFile(this.transaction, this.title, this.survey.offline_id || null);
    await this.deleteStoredAnswers();
    void VeltoAlertBox.getInstance()
      .showAlert(waitingText)
      .then(() => this.goBack());
  }

  private async offerAnother(): Promise<void> {
    const question = 'Message : Do you want to stay on this Page for further assessment?';
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, 'Finished', 'Stay', 'Leave'))) return this.goBack();
    closeOffline(this.transaction);
    this.transaction = this.createTransaction();
    this.drafts ??= new SurveyDrafts(this.objName);
    await this.getOnDemandSurveyDtl();
    this.content.element.scrollTop = 0;
  }

  /** Leaves without a question if the answers are stored: the user finds them when he opens the survey again. */
  override onBack(): void {
    if (this.drafts) this.goBack();
    else super.onBack();
  }

  protected override async deleteStoredAnswers(): Promise<void> {
    if (this.drafts) await this.drafts.keep(this.survey.survey_id, null);
    else dropUnfinished(this.transaction.editorId);
  }
}
