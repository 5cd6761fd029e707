import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A planner's month, week and day, with entries and without.
export default async function calendar(page, look) {
  await signIn(page);
  await openEntry(page, 'Planning', 'Visit Planner');
  // A low page has no room for the day's list before a day is tapped.
  await page.locator('.moreDataContainer').waitFor({ state: 'attached' });
  await page.waitForLoadState('networkidle');
  await look('calendar-month');
  await page.getByRole('button', { name: 'Week', exact: true }).click();
  await look('calendar-week');
  await page.getByRole('button', { name: /^(\d )?Days?$/ }).click();
  await look('calendar-day');
  await page.locator('.dateString').click();
  await look('calendar-date');
  await page.keyboard.press('Escape');
  // Nothing is planned so far ahead.
  await page.getByRole('button', { name: 'Month', exact: true }).click();
  for (let months = 0; months < 3; months++) await page.getByRole('button', { name: 'Next', exact: true }).click();
  await page.waitForLoadState('networkidle');
  await look('calendar-empty-month');
  await page.getByRole('button', { name: /^(\d )?Days?$/ }).click();
  await look('calendar-empty-day');
}
