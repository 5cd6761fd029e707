import type { ShownObject } from '../../base/index.ts';
import type { MenuEntry, SurveyRecord } from '../../contract/index.ts';
import { h, TouchWidget, type Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { failureNote, WallToWallPanel } from '../../widgets/index.ts';
import { SurveyDrafts } from './drafts.ts';
import { OpenSurvey } from './open-survey.ts';
import { askSurveys } from './requests.ts';
import './surveys.css';

/** The panel of a survey in a list: its title, the period in which it is open, and a note. */
export function getPanel(survey: SurveyRecord, note: string, open: () => void): Widget {
  const { survey_templ_sh_descr, templ_eff_from, templ_valid_upto } = survey;
  const period = `Effective From : ${templ_eff_from} To : ${templ_valid_upto}`;
  const panel = h(
    'div',
    { class: 'survey-panel' },
    h('div', { class: 'pkFeedStyle' }, survey_templ_sh_descr),
    h('div', { class: 'dispDataStyle' }, period),
    ...(note ? [h('span', { class: 'survey-note' }, note)] : []),
  );
  return new TouchWidget(panel, open);
}

/** A screen that begins with a list of surveys. */
export abstract class SurveyListScreen extends WallToWallPanel {
  constructor(
    title: string,
    protected readonly objName: string,
  ) {
    super(title);
    this.screenKey = 'M_Survey';
  }

  get object(): ShownObject {
    return { objName: this.objName, objType: 'S' };
  }

  protected abstract openSurvey(survey: SurveyRecord): void;

  /** Loads the list again, because surveys may have been begun or finished meanwhile. */
  override enter(): void {
    super.enter();
    void this.load();
  }

  private async load(): Promise<void> {
    try {
      const [surveys, begunIds] = await Promise.all([
        askSurveys(this.objName),
        new SurveyDrafts(this.objName).begunIds,
      ]);
      this.displayOnDemandSurveyList(surveys, begunIds);
    } catch (error) {
      tellFailure(error);
      this.clear();
      this.addToContent(failureNote('The list could not be loaded.', null, () => this.load()));
    }
  }

  private displayOnDemandSurveyList(surveys: SurveyRecord[], begunIds: string[]): void {
    this.clear();
    for (const survey of surveys)
      this.addToContent(
        getPanel(survey, begunIds.includes(survey.survey_id) ? 'Begun' : '', () => this.openSurvey(survey)),
      );
    if (!surveys.length) this.addToContent(h('div', { class: 'survey-empty' }, 'No survey is open to you now.'));
  }
}

/** The surveys that are open to the user. */
export class VeltoSurvey extends SurveyListScreen {
  constructor({ objName }: MenuEntry) {
    // The suite's own spelling.
    super('Assesment', objName);
  }

  protected override openSurvey(survey: SurveyRecord): void {
    new OpenSurvey(this.objName, survey).enter();
  }
}
