import type { AppScreen } from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import type { SurveyStart } from '../screens.ts';
import { OpenSurvey } from './open-survey.ts';
import { askSurveys } from './requests.ts';
import { VeltoSurveySummary } from './summary.ts';
import { VeltoSurvey } from './survey-list.ts';
import { VeltoSurveyTracking } from './tracking.ts';
import { readAnswers } from './waiting.ts';

/** The list of surveys, or one that waits on the device. */
export async function openSurveys(entry: MenuEntry, { waiting }: SurveyStart = {}): Promise<AppScreen> {
  if (!waiting) return new VeltoSurvey(entry);
  const { surveyId, values } = readAnswers(waiting.forms);
  const survey = (await askSurveys(entry.objName)).find(({ survey_id }) => survey_id === surveyId);
  if (!survey) throw new Error('This survey is no longer open. It can still be sent as it is.');
  return new OpenSurvey(entry.objName, survey, { transaction: waiting, values });
}
export const openSummary = (entry: MenuEntry): AppScreen => new VeltoSurveySummary(entry);
export const openTracking = (entry: MenuEntry): AppScreen => new VeltoSurveyTracking(entry);
