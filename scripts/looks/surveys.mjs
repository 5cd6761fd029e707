/*
 * Goes through three entries in turn: a survey that is finished too early, the summary of a joint
 * visit, and the tracking list. The later ones are reached by going back, not by opening the menu
 * again.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A survey from the list to its last question, the summary of an assessment, and what is left to be followed up.
export default async function surveys(page, look) {
  await signIn(page);
  const open = (text) => page.getByText(text, { exact: true }).first().click();
  const back = () => page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await openEntry(page, 'Assessments', 'Surveys');
  await page.getByText('Store standards').waitFor();
  await look('survey-list');
  await open('Store standards');
  // `nth` counts from 0, so this waits until the sixtieth row is there and the long survey has
  // been drawn that far.
  await page.locator('.surveyRow').nth(59).waitFor();
  await look('survey');
  await page.getByRole('button', { name: 'Slide' }).first().click();
  await look('survey-slider');
  await page.getByRole('button', { name: 'Finish' }).click();
  await look('survey-missing');
  await back();
  // Makes sure that the list is back before the next step back, which could otherwise hit the
  // button of the screen being left.
  await page.getByText('Joint visit').waitFor();
  await back();
  await open('Assessment Summary');
  await open('Joint visit');
  await page.getByText('Maya', { exact: true }).last().click();
  await page.getByText('What was agreed?').waitFor();
  await page.waitForLoadState('networkidle');
  await look('assessment-summary');
  await back();
  await back();
  await open('Survey Tracking');
  await page.getByText('Mark as done').first().waitFor();
  await look('survey-tracking');
}
