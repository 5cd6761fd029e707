import { isWebPage, parseXml, VeltoConstants, webPageMessage, whileBusy } from '../../base/index.ts';
import { expectContent, hasSurveyFields, SuiteFailure, surveyServlet, SurveyRecord } from '../../contract/index.ts';
import { askForChange, type Parameters } from '../../net/index.ts';
import { askNewest } from '../../objects/index.ts';

/** Asks for a list. Without a network, the last answer counts. */
export const askList = (name: string, parameters: Parameters): Promise<string> =>
  whileBusy(() => askNewest({ servlet: surveyServlet, parameters, name, quiet: true }));

export async function askSurveys(objName: string): Promise<SurveyRecord[]> {
  const parameters = { ACTION: 'SURVEY_LIST', OBJ_NAME: objName, USER_ID: VeltoConstants.userId };
  return SurveyRecord.readAll(parseXml(await askList(`SURVEY_LIST_${objName}`, parameters)));
}

/** Returns a survey's markup. Throws if a foreign web page came in its place. */
export function expectSurvey(markup: string): string {
  if (isWebPage(markup) && !hasSurveyFields(markup)) throw new SuiteFailure('answer', { words: webPageMessage });
  return expectContent(markup);
}

/** Returns markup that is only read. Throws for a whole page with a field: a network's own sign-in has one. */
export function expectPlainPage(markup: string): string {
  const hasField = () => new DOMParser().parseFromString(markup, 'text/html').querySelector('form, input') !== null;
  if (isWebPage(markup) && hasField()) throw new SuiteFailure('answer', { words: webPageMessage });
  return markup;
}

/** Sends a filled form. Throws if the server refuses it. */
export async function send(parameters: Parameters): Promise<void> {
  await askForChange({ servlet: surveyServlet, method: 'POST', parameters, isRepeatable: true, quiet: true }, 'repeat');
}
