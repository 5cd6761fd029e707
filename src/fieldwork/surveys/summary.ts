/*
 * Lets the user pick a survey and then a person from the list the server gives for it, and shows
 * that person's assessment as a page to fill in. The page is requested as soon as its screen is
 * constructed, and an earlier draft is handed over with the markup. Two stores hold answers: a
 * draft for each survey and person, and one form per object name that goes out with the next page
 * request. The form is removed before persons are listed, and both are removed once the answers
 * are sent.
 */
import { checkNull, openScreen, VeltoConstants } from '../../base/index.ts';
import {
  readPophelpAnswer,
  surveyServlet,
  writeSurveyForm,
  type MenuEntry,
  type SurveyRecord,
} from '../../contract/index.ts';
import { askSuite, tellFailure } from '../../net/index.ts';
import { findEntry, loadObjDetails, ObjDetails } from '../../objects/index.ts';
import { userWork } from '../../storage/index.ts';
import { MVeltoPopHelp, offerOptions } from '../../widgets/index.ts';
import { SurveyDrafts } from './drafts.ts';
import { FilledPage } from './filled-page.ts';
import { SummaryPeriod } from './page/dates.ts';
import { expectSurvey, send } from './requests.ts';
import { SurveyListScreen } from './survey-list.ts';

/** The person whom an assessment is about. */
interface Assessee {
  code: string;
  firstname: string;
}

/**
 * The answers of the summary that the user has left by one of its options. The server builds the next page from them.
 */
const formData = (objName: string) => userWork(`PRV_FORM_DATA-${objName}`);

/** The summary of an assessment for one person, which the user views, completes and sends. */
class CoachingSummary extends FilledPage {
  private readonly drafts: SurveyDrafts;
  /** Key of the stored answers: survey and person. */
  private readonly draftId: string;
  private readonly optionsButton = this.createHeaderButton(
    'Options',
    'doneButtonIcon',
    () => void this.showOptionPopupPanel(),
  );

  constructor(
    objName: string,
    private readonly survey: SurveyRecord,
    private readonly assessee: Assessee,
  ) {
    super(assessee.firstname, objName);
    this.drafts = new SurveyDrafts(objName);
    // Survey COACH and person E7 give "COACH E7", so the drafts of two persons in one survey stay
    // apart.
    this.draftId = `${survey.survey_id} ${assessee.code}`;
    // Without links there is nothing to offer, so the button stays out of the header. This is
    // decided once, at construction.
    if (ObjDetails.of(objName).getLinks(1).length) this.setHeader(this.optionsButton);
    void this.getAssesseeInfo();
  }

  private async getAssesseeInfo(): Promise<void> {
    const { survey, assessee, objName } = this;
    // DETAIL_DOM is the form that showOptionPopupPanel stored, if there is one. The survey's id is
    // trimmed for the request only; the draft key keeps it as it came.
    const parameters = {
      ACTION: 'ASSESSEE_INFO',
      OBJ_NAME: objName,
      SURVEY_ID: survey.survey_id.trim(),
      SURVEY_TYPE: survey.survey_type.trim(),
      TRAN_ID_FORM: survey.tran_id_form.trim(),
      EMP_CODE: VeltoConstants.employeeCode,
      USER_ID: VeltoConstants.userId,
      FORMAT_XSL: 'Coaching_summary.xsl',
      ASSESEE: assessee.firstname,
      ASSESEE_CODE: assessee.code,
      EFF_FROM: survey.templ_eff_from,
      VALID_UPTO: survey.templ_valid_upto,
      DETAIL_DOM: checkNull(await formData(objName).read()),
    };
    const { dateSlider, disableDateSlider, setDateValues, getAssesseeInfo } = new SummaryPeriod(
      () => this.page,
      objName,
    );
    try {
      const question = {
        servlet: surveyServlet,
        parameters,
        isPage: true,
      } as const;
      const markup = expectSurvey(await askSuite(question));
      const draft = await this.drafts.find(this.draftId);
      // A draft that was found counts as unsent changes from the start, even before the user
      // types.
      this.isChanged = draft !== undefined;
      await this.showPage(markup, draft, { dateSlider, disableDateSlider, setDateValues, getAssesseeInfo });
    } catch (error) {
      tellFailure(error);
      this.goBack();
    }
  }

  private get xml(): string {
    return writeSurveyForm({ objName: 'emp_survey_summary', answers: this.page.answers });
  }

  /** Offers the object's links, and stores the answers, because a link leaves the summary. */
  private async showOptionPopupPanel(): Promise<void> {
    const choices = ObjDetails.of(this.objName)
      .getLinks(1)
      .map(({ title, targetObj }) => ({
        title,
        run: async () => openScreen('object', await findEntry(targetObj)),
      }));
    offerOptions(this.optionsButton, choices);
    // The options are already on offer while this save runs. If it fails, the user is told and the
    // options stay.
    await formData(this.objName)
      .save(this.xml)
      .catch((error) => tellFailure(error));
  }

  protected override keepAnswers(): void {
    void this.drafts.keep(this.draftId, this.page.answers);
  }

  protected override async submitSurveyData(): Promise<void> {
    // If this throws, the steps below do not run, so the draft is still there for another try.
    await send({ ACTION: 'SUBMIT_SUMMARY', OBJ_NAME: this.objName, XML_STR: this.xml });
    await this.deleteStoredAnswers();
    this.goBack();
  }

  protected override async deleteStoredAnswers(): Promise<void> {
    await this.drafts.keep(this.draftId, null);
    await formData(this.objName).remove();
  }
}

/** Summaries of the assessments that were answered. */
export class VeltoSurveySummary extends SurveyListScreen {
  constructor({ title, objName }: MenuEntry) {
    super(title, objName);
    // The options of a summary are the object's links, which come with its metadata.
    void loadObjDetails(objName, { quiet: true }).catch(() => {});
  }

  protected override openSurvey(survey: SurveyRecord): void {
    void this.getAssesseeList(survey);
  }

  private async getAssesseeList(survey: SurveyRecord): Promise<void> {
    const { objName } = this;
    const parameters = { ACTION: 'ASSESSEE_LIST', OBJ_NAME: objName, SURVEY_ID: survey.survey_id };
    try {
      // The form's key holds only the object name, so a form left in one person's summary would
      // otherwise go out as DETAIL_DOM for the next person.
      await formData(objName).remove();
      const answer = readPophelpAnswer(await askSuite({ servlet: surveyServlet, parameters }));
      // A choice without a row or a code falls back to an empty code and opens nothing.
      const onChosen = ([{ code = '', firstname = '' } = {}]: Record<string, string>[]) => {
        if (code) new CoachingSummary(objName, survey, { code, firstname }).enter();
      };
      new MVeltoPopHelp(answer, { title: survey.survey_templ_sh_descr, onChosen }).show();
    } catch (error) {
      tellFailure(error, 'getAssesseeListException - ');
    }
  }
}
