import type { ShownObject } from '../../base/index.ts';
import type { MenuEntry, SurveyRecord } from '../../contract/index.ts';
import { h, TouchWidget, type Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { offlineNews } from '../../offline/index.ts';
import { failureNote, WallToWallPanel } from '../../widgets/index.ts';
import { SurveyDrafts } from './drafts.ts';
import { OpenSurvey } from './open-survey.ts';
import { askSurveys } from './requests.ts';
import { findWaitingMarks } from './waiting.ts';
import './surveys.css';

/** The panel of a survey in a list: its title, the period in which it is open, and a note of one or more lines. */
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
  private surveys: SurveyRecord[] | null = null;

  constructor(
    title: string,
    protected readonly objName: string,
  ) {
    super(title);
    this.screenKey = 'M_Survey';
    const redraw = (transaction: { objName: string }) => {
      if (transaction.objName === objName) this.displayOnDemandSurveyList().catch(tellFailure);
    };
    this.onDispose(offlineNews.on('changed', redraw));
    this.onDispose(offlineNews.on('gone', redraw));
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
      this.surveys = await askSurveys(this.objName);
      await this.displayOnDemandSurveyList();
    } catch (error) {
      tellFailure(error);
      this.surveys = null;
      this.clear();
      this.addToContent(failureNote('The list could not be loaded.', null, () => this.load()));
    }
  }

  /** Draws the loaded surveys, with marks for those that are begun or wait on the device. */
  private async displayOnDemandSurveyList(): Promise<void> {
    const { objName } = this;
    const [begunIds, waitingMarks] = await Promise.all([new SurveyDrafts(objName).begunIds, findWaitingMarks(objName)]);
    const { surveys } = this;
    if (!surveys) return;
    this.clear();
    for (const survey of surveys) {
      const { survey_id: id } = survey;
      const notes = [waitingMarks.get(id), begunIds.includes(id) && 'Begun'].filter(Boolean);
      this.addToContent(getPanel(survey, notes.join('\n'), () => this.openSurvey(survey)));
    }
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
