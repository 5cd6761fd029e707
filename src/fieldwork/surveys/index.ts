/*
 * Turns a menu entry into the screen that belongs to it: list, summary, tracking, or one survey
 * that waits on the device. For a waiting survey, the id and answers come from its stored forms,
 * and the survey itself is looked up among those the suite currently returns. If it is not among
 * them, no screen opens and the promise rejects with a message for the user.
 */
import type { AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { forgetChanges, type MVeltoOffline } from '../../offline/index.ts';
import type { SurveyStart } from '../screens.ts';
import { OpenSurvey } from './open-survey.ts';
import { askSurveys } from './requests.ts';
import { VeltoSurveySummary } from './summary.ts';
import { VeltoSurvey } from './survey-list.ts';
import { VeltoSurveyTracking } from './tracking.ts';
import { readAnswers } from './waiting.ts';

/**
 * Tells the user that a waiting survey can no longer be changed. Unfinished changes hold it back until he drops them.
 */
async function refuseClosed({ isUnfinished, offlineId }: MVeltoOffline): Promise<never> {
  const news = 'This survey is no longer open.';
  if (isUnfinished) {
    const question = `${news} Do you want to discard your last changes? It can then be sent as it was before them.`;
    // Declining throws before anything is deleted, so the unfinished changes stay.
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, '', 'Discard', 'Keep')))
      throw new Error(`${news} It is not sent before you discard your last changes.`);
    await forgetChanges(offlineId);
  }
  // Reached after a discard too, so the caller gets an error on every path, never a screen.
  throw new Error(`${news} It can still be sent as it is.`);
}

/** The list of surveys, or one that waits on the device. */
export async function openSurveys(entry: MenuEntry, { waiting }: SurveyStart = {}): Promise<AppScreen> {
  if (!waiting) return new VeltoSurvey(entry);
  const { surveyId, values } = readAnswers(waiting.forms);
  const survey = (await askSurveys(entry.objName)).find(({ survey_id }) => survey_id === surveyId);
  if (!survey) return refuseClosed(waiting);
  return new OpenSurvey(entry.objName, survey, { transaction: waiting, values });
}
export const openSummary = (entry: MenuEntry): AppScreen => new VeltoSurveySummary(entry);
export const openTracking = (entry: MenuEntry): AppScreen => new VeltoSurveyTracking(entry);
